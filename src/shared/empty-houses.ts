import type { MemberStatus, Occupancy } from './labels/members'

interface House {
  status: MemberStatus
  occupancy: Occupancy | null
}

export const standsEmpty = ({ status, occupancy }: House): boolean =>
  status !== 'AKTIF' || occupancy === 'KOSONG'

/** The officer chose so for a house that stood empty. Older rows and forms have nothing in place of "Dihuni". */
export const isLivedInAgain = (house: House, chosen: Occupancy | null | undefined): boolean =>
  standsEmpty(house) && (chosen ?? 'DIHUNI') !== (house.occupancy ?? 'DIHUNI') && chosen !== 'KOSONG'

/**
 * Whoever lives in an empty house again pays as others do, be it the owner or somebody new. Under a name that stays, it keeps
 * its class until another is chosen; so does an ended one whose people come back without a name.
 */
export const paysAsLivedIn = (
  house: House & { name: string },
  typed: { name: string; occupancy?: Occupancy | null },
): boolean =>
  isLivedInAgain(house, typed.occupancy) &&
  (typed.name !== house.name || (house.name === '' && house.status === 'AKTIF'))
