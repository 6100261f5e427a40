/*
 * Shows one proof photo on a page of its own, with buttons to delete or replace it for those who
 * may edit. The photo comes from the path already known, or else from the server, fetched when the
 * page opens. The hook for picking and attaching a photo is shared with the payment rows, which
 * use it for a first proof. After a replacement or a deletion the page closes, because the proof
 * it was opened with is gone.
 */
import AddPhotoIcon from 'icon:add_a_photo'
import DeleteIcon from 'icon:delete'
import NoImageIcon from 'icon:hide_image'
import { useEffect, useState } from 'react'
import { Button, ButtonRow, Spinner } from '../../page/buttons/button'
import { confirmDialog } from '../../page/dialogs/dialogs'
import { useAction } from '../../page/door'
import { PageFrame } from '../../page/frame/frame'
import { Stack } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { PagePhoto } from '../../page/photos/photo'
import { pickPhoto } from '../../page/photos/pick-photo'
import { EmptyState } from '../../page/rows/empty-state'
import { AppError } from '../../shared/errors'
import type { SaleDetail } from './sale-detail-screen'

/**
 * Derived from the sale's answer, so that a change to the proof there reaches these screens
 * through the compiler.
 */
export type ShownProof = NonNullable<SaleDetail['payments'][number]['proof']>

interface Payment {
  saleId: string
  paymentId: string
}

/** Asks for a photo and makes it the payment's proof. */
export function useProofPicker({ saleId, paymentId }: Payment, done: string, then?: () => void) {
  // The callback is optional: a first proof leaves the user where they are, while a replacement
  // closes the view.
  const attach = useAction('sales', 'attachProof', { done, then })
  async function pick() {
    const picked = await pickPhoto()
    // Nothing is sent when no photo was picked, so the existing proof stays.
    if (picked) await attach({ saleId, paymentId, photo: picked.bytes, source: picked.source })
  }
  return { pick, busy: attach.busy }
}

interface PaymentProofViewProps extends Payment {
  proof: ShownProof
  canEdit: boolean
  close: () => void
}

export function PaymentProofView({ proof, canEdit, close, ...payment }: PaymentProofViewProps) {
  // The wrapper keeps the action's result from being handed to close, which takes no argument.
  const replace = useProofPicker(payment, 'Foto bukti diganti', () => close())
  const remove = useAction('sales', 'deleteProof', { done: 'Foto bukti dihapus', then: () => close() })
  async function deleteProofPhotoAction() {
    // The warning names the server just when a copy is there, so the user knows how far the
    // deletion reaches.
    const body = proof.isOnServer ? 'Foto dihapus dari HP ini dan dari server.' : 'Foto dihapus dari HP ini.'
    const options = { body, destructive: true, confirmTestId: 'proof-delete-ok' }
    if (await confirmDialog('Hapus foto bukti?', 'Hapus', options)) await remove(proof.id)
  }
  return (
    <PageFrame
      title="Foto bukti bayar"
      testId="proof-view"
      bottom={
        <>
          <Note>
            Disimpan sampai {proof.keptUntil}, lalu dihapus otomatis. {proof.storage}.
          </Note>
          {canEdit && (
            <ButtonRow>
              <Button
                icon={<DeleteIcon />}
                destructive
                busy={remove.busy}
                onClick={deleteProofPhotoAction}
                testId="proof-view-delete"
              >
                Hapus
              </Button>
              <Button
                icon={<AddPhotoIcon />}
                busy={replace.busy}
                onClick={replace.pick}
                testId="proof-view-replace"
              >
                Ganti
              </Button>
            </ButtonRow>
          )}
        </>
      }
    >
      <ProofPhoto proof={proof} />
    </PageFrame>
  )
}

function ProofPhoto({ proof }: { proof: ShownProof }) {
  // Starts with the local path; a finished download fills it in through setPath and the photo
  // appears.
  const [path, setPath] = useState(proof.path)
  const [failure, setFailure] = useState<string>()
  const download = useAction('sales', 'fetchProof', {
    then: setPath,
    failed(error) {
      setFailure(
        error instanceof AppError
          ? error.message
          : 'Foto belum bisa diunduh. Periksa internet lalu coba lagi.',
      )
      return true
    },
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the page opens
  useEffect(() => {
    // A photo that is neither here nor on the server starts no download and falls through to the
    // empty state.
    if (!proof.path && proof.isOnServer) void download(proof.id)
  }, [])

  if (path) return <PagePhoto photo={path} label="Foto bukti bayar" alone testId="proof-photo" />
  // On the first render the download hasn't begun and there is no failure, so this shows the
  // spinner instead of a flash of the empty state. During a retry the old failure is still set,
  // and busy brings the spinner back.
  if (proof.isOnServer && (download.busy || !failure))
    return (
      <Stack centered>
        <Spinner />
      </Stack>
    )
  return (
    <EmptyState icon={<NoImageIcon />} text={failure ?? 'Foto ada di HP lain'}>
      {proof.isOnServer && <Button onClick={() => download(proof.id)}>Coba lagi</Button>}
    </EmptyState>
  )
}
