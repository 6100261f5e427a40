/*
 * Builds the houses of a sample neighbourhood from four lists of names. A name's place in its
 * block gives the house code, and the code then decides class, occupancy and who pays, through the
 * short lists of special houses. The officers live among the residents under names taken from the
 * edition's configuration, so `sampleOfficers` has to exist before the lists are written.
 */
import { editionConfig } from '../../core/config'
import { padTwo } from '../../shared/dates'

export const sampleGroupConfig = editionConfig.sampleGroup
const { treasurer, chair, collector } = sampleGroupConfig

export const sampleOfficers = {
  treasurer: { name: `Bu ${treasurer}`, username: treasurer.toLowerCase() },
  chair: { name: `Pak ${chair}`, username: chair.toLowerCase() },
  collector: { name: `Pak ${collector}`, username: collector.toLowerCase() },
}

/** By block, from number 1 on. Like many estates, this one has no number 13. */
const residentsByBlock = {
  A: `Pak Gunawan, Bu Lina, ${sampleOfficers.chair.name}, Pak Slamet, Bu Ratna, Pak Agus, Pak Teguh, Bu Dewi,
      Pak Rudi, Pak Wayan, Bu Endang, Pak Yusuf`,
  B: `${sampleOfficers.treasurer.name}, Pak Darto, Mas Fajar, Bu Wulan, Pak Bambang, Pak Hasan, Bu Yuli, Pak Anton,
      Pak Dedi, Mbah Karsih, Bu Nining, Pak Iwan`,
  C: `Bu Siti, Bu Rina, Bu Tuti, Bu Maya, Bu Lestari, Bu Ani, Pak Eko, Pak Made, Mbak Putri, Pak Ridwan, Pak Udin,
      Pak Budi, Bu Indah, Bu Marni`,
  D: `Pak Tono, ${sampleOfficers.collector.name}, Bu Fitri, Pak Andi, Pak Sigit, Bu Kartika, Pak Haris, Bu Novi`,
}

const shops = ['A-1', 'A-2']
const emptyHouses = ['A-7', 'C-5', 'D-7', 'D-8']
const rentedHouses = ['B-3', 'C-9']
const EMPTY_PLOT = 'D-7'

/**
 * D-7 stands in `emptyHouses` as well, so the plot is tested first; the other way round it would
 * come out as KOSONG.
 */
function classOf(code: string): string {
  if (shops.includes(code)) return 'RUKO'
  if (code === EMPTY_PLOT) return 'KAVLING'
  return emptyHouses.includes(code) ? 'KOSONG' : 'DIHUNI'
}

function occupancyOf(code: string): string {
  if (emptyHouses.includes(code)) return 'KOSONG'
  return rentedHouses.includes(code) ? 'DIKONTRAKKAN' : 'DIHUNI'
}

/** No operator gives out numbers that begin so: a reminder that somebody tries out reaches no stranger. */
export const samplePhone = (index: number): string => `0800000000${padTwo(index)}`

/**
 * Names part at a comma and the white space after it, line breaks included. Place 11 gives number
 * 12 and place 12 gives 14, so Bu Indah gets C-14. The index for the phone runs on across the
 * blocks: A-1 has 0 and B-1 has 12.
 */
export const sampleHouses = Object.entries(residentsByBlock)
  .flatMap(([block, names]) =>
    names.split(/,\s+/).map((name, at) => ({ code: `${block}-${at < 12 ? at + 1 : at + 2}`, name })),
  )
  .map(({ code, name }, index) => ({
    code,
    name,
    phone: samplePhone(index),
    classCode: classOf(code),
    occupancy: occupancyOf(code),
    billTo: rentedHouses.includes(code) ? 'PENYEWA' : 'PEMILIK',
    note: code === 'B-10' ? 'Lansia, tinggal sendiri. Vivov diantar ke rumah.' : null,
  }))
