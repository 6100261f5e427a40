/*
 * Exposes the sales reads and writes as one object and puts the same permission check in front of
 * each. Services that need just a context and their own arguments go through forViewers. Refund,
 * void and photo download need the whole environment, so each has a function that makes its
 * context from it. For refund and void the order matters: permission, form check, then the work
 * inside a claim on the sale's id.
 */
import { read, write } from '../app/door'
import { type AppEnv, requireServiceContext } from '../app/environment'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { refundSaleFromFunds } from '../dues/cashbook/sale-returns'
import { postClaimRelease, withRecordClaim } from '../sync/claims'
import { loadRefundForm, loadVoidForm, previewRefund } from './answers/correction-forms'
import { loadSaleDetail } from './answers/sale-detail'
import { loadSalesList } from './answers/sales-list'
import { checkRefundForm, checkVoidForm } from './corrections/form-checks'
import type { RefundRequest } from './corrections/refund'
import { type VoidRequest, voidSale } from './corrections/void'
import { requestVoidApproval } from './corrections/void-requests'
import { downloadProofPhoto } from './proofs/payment-proofs'
import { attachSalePaymentProof, deletePaymentProof, requirePaymentProof } from './proofs/sale-proofs'

/** Taking money isn't enough for any of this: a collector must not read the payments of other blocks. */
function viewer(context: ServiceContext): ServiceContext {
  requirePermission(context, 'sales.view')
  return context
}

/**
 * Permission is checked at each call, not when the object below is built. The other arguments pass
 * through as they are, so a service keeps its own signature.
 */
const forViewers =
  <Args extends unknown[], Result>(service: (context: ServiceContext, ...args: Args) => Result) =>
  (context: ServiceContext, ...args: Args) =>
    service(viewer(context), ...args)

function runRefundWithClaim(env: AppEnv, form: RefundRequest) {
  const context = viewer(requireServiceContext(env))
  // A form that fails its check ends here, before a claim on the sale is asked for.
  checkRefundForm(context, form)
  return withRecordClaim(env, form.saleId, () => refundSaleFromFunds(context, form))
}

async function runVoidWithClaim(env: AppEnv, form: VoidRequest): Promise<void> {
  const context = viewer(requireServiceContext(env))
  checkVoidForm(context, form)
  const { voucherIds } = await withRecordClaim(env, form.saleId, () => voidSale(context, form))
  // The ids are known only once the void has returned, so the releases follow it, one after
  // another.
  for (const id of voucherIds) await postClaimRelease(env.syncService, `voucher:${id}`)
}

async function fetchProofPhotoFromCloud(env: AppEnv, proofId: string): Promise<string> {
  const { db } = viewer(requireServiceContext(env))
  const path = await downloadProofPhoto(env, requirePaymentProof(db, proofId))
  // Told after the download has finished, so that whoever reads anew finds its result.
  env.tellChanged()
  return path
}

export const sales = {
  list: read(forViewers(loadSalesList)),
  detail: read(forViewers(loadSaleDetail)),

  refundForm: read(forViewers(loadRefundForm)),
  previewRefund: read(forViewers(previewRefund)),
  refund: write.open(runRefundWithClaim),

  voidForm: read(forViewers(loadVoidForm)),
  void: write.open(runVoidWithClaim),
  requestVoid: write(forViewers(requestVoidApproval)),

  attachProof: write(forViewers(attachSalePaymentProof)),
  deleteProof: write(forViewers(deletePaymentProof)),
  fetchProof: write.open(fetchProofPhotoFromCloud),
}
