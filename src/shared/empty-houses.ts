import type { MemberStatus, Occupancy } from './labels/members'

interface House {
  status: MemberStatus
  occupancy: Occupancy | null
}

export const standsEmpty = ({ status, occupancy }: House): boolean =>
  status !== 'AKTIF' || occupancy === 'KOSONG'

/** The officer chose so for a house that stood empty. */
export const isLivedInAgain = (house: House, chosen: Occupancy | null | undefined): boolean =>
  standsEmpty(house) && chosen !== house.occupancy && chosen !== 'KOSONG'
