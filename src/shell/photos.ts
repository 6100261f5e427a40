import { hasPermission, type ServiceContext } from '../core/service-context'
import { bookPhotos } from '../group/photo-cloud'
import { canSeeFinance, isCollectorUser } from '../group/rights'
import { proofs } from '../sales/proofs/payment-proofs'
import { newForbiddenError } from '../shared/errors'

/** Who may see the pictures of a folder: those whose lists show them. Other pictures are for every officer. */
const viewers: Record<string, (context: ServiceContext) => boolean> = {
  [bookPhotos.folder]: canSeeFinance,
  [proofs.folder]: context =>
    canSeeFinance(context) ||
    hasPermission(context, 'sales.view') ||
    (hasPermission(context, 'sales.checkout') && !isCollectorUser(context)),
}

/** The bytes of a stored photo or picture; a path's content never changes. */
export function loadPhoto(context: ServiceContext, path: string): Uint8Array | undefined {
  for (const [folder, maySee] of Object.entries(viewers))
    if (path.startsWith(folder) && !maySee(context)) throw newForbiddenError()
  return context.files.get(path)
}
