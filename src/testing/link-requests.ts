import type { NewRow } from '../core/schema/rows'

type RequestRow = NewRow<'vivov_link_requests'>

/** A transfer proof as the server writes it; with `kind` a donation. */
export const aLinkRequest = (id: string, payload: object, columns: Partial<RequestRow> = {}): RequestRow => {
  const at = columns.at ?? '2025-01-10T01:00:00.000Z'
  const stamps = { at, created_at: at, updated_at: at }
  return { id, kind: 'BUKTI', payload_json: JSON.stringify(payload), ...stamps, ...columns }
}
