import { formatMilliQty } from './numbers'

/** A quantity in thousandths as people here write it: 1500 gives "1,5". */
export const formatQtyMilli = (milli: number): string => formatMilliQty(milli).replace('.', ',')

/** The unit in which a line was sold, and the one in which its article is counted. */
export interface SoldUnit {
  uom_code: string | null
  uom_factor_milli: number | null
  unit_code: string | null
}

/** In the unit that was sold, as long as it is whole ones of it: "2 dus", but "13 pcs". */
export function formatRefundQty(
  { uom_code, uom_factor_milli: factor, unit_code }: SoldUnit,
  milli: number,
): string {
  if (uom_code && factor && factor > 0 && milli % factor === 0)
    return `${formatQtyMilli((milli / factor) * 1000)} ${uom_code}`
  return `${formatQtyMilli(milli)} ${unit_code ?? ''}`.trim()
}
