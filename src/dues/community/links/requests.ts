import type { Row } from '../../../core/schema/rows'
import { asJsonObject, parseJsonList, parseJsonObject } from '../../../shared/json'

/*
 * From their own pages residents send transfer proofs and donations. The server writes the rows, and what stands in
 * them comes from outside: a value of the wrong shape counts as missing, so that the request can still be rejected.
 */

export type LinkRequestKind = 'BUKTI' | 'SUMBANG'

export type LinkRequestRow = Pick<
  Row<'vivov_link_requests'>,
  'id' | 'kind' | 'member_id' | 'typed_name' | 'at' | 'payload_json' | 'file_ids_json'
>

export interface LinkRequest {
  id: string
  kind: LinkRequestKind
  memberId?: string
  typedName: string
  /** When it was sent, as the server wrote it. */
  at: string
  /** What the resident wrote, which is not always what arrived. */
  amount: number
  /** The bills of a proof. */
  invoiceIds: string[]
  campaignId?: string
  /** As the resident's page showed it. */
  campaignName?: string
  anonymous: boolean
  note?: string
  /** The pictures stay on the server. */
  fileIds: string[]
  /** "ACCEPTED" or "REJECTED", once an officer has decided. */
  decision: unknown
}

export function readPayload({ payload_json }: LinkRequestRow): Record<string, unknown> {
  return asJsonObject(parseJsonObject(payload_json))
}

export function readLinkRequest(row: LinkRequestRow): LinkRequest {
  const { amount, invoiceIds, campaignId, campaignName, anonymous, note, decision } = readPayload(row)
  return {
    id: row.id,
    kind: row.kind as LinkRequestKind,
    memberId: text(row.member_id),
    typedName: text(row.typed_name) ?? '',
    at: row.at,
    amount: wholeAmount(amount),
    invoiceIds: Array.isArray(invoiceIds) ? [...new Set(invoiceIds.flatMap(id => text(id) ?? []))] : [],
    campaignId: text(campaignId),
    campaignName: text(campaignName),
    anonymous: anonymous === true,
    note: text(note),
    fileIds: [...new Set(parseJsonList(row.file_ids_json))],
    decision: decision ?? undefined,
  }
}

const text = (value: unknown): string | undefined => (typeof value === 'string' && value) || undefined

const wholeAmount = (value: unknown): number =>
  typeof value === 'number' && value > 0 && value <= Number.MAX_SAFE_INTEGER ? Math.trunc(value) : 0
