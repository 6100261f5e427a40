/*
 * Offers a button that opens a small dialog for a name and a house, creates a collection from them
 * and then opens its page. The dialog is pushed as a question: the push resolves with the id that
 * the dialog closes with.
 */
import HelpingHandIcon from 'icon:volunteer_activism'
import { useState } from 'react'
import { Button } from '../../../../page/buttons/button'
import { DialogFrame } from '../../../../page/dialogs/dialog-frame'
import { useAction } from '../../../../page/door'
import { TextField } from '../../../../page/fields/text-field'
import { type Close, push } from '../../../../page/stack/stack'
import { openCampaign } from '../../campaigns/screens/campaign-detail-screen'

/**
 * Cancelling leaves campaignId empty, so the officer simply stays on the announcement.
 */
async function startCondolence() {
  const campaignId = await push<string>(close => <CondolenceDialog close={close} />)
  if (campaignId) openCampaign(campaignId)
}

/** Below a death notice: from here to a collection for the family. */
export const CondolenceButton = () => (
  <Button icon={<HelpingHandIcon />} onClick={startCondolence} testId="ack-duka">
    Buat santunan duka
  </Button>
)

/**
 * Both fields are passed on as typed, and the house may be empty. On success the action hands the
 * new campaign's id to close, which is what the waiting push returns.
 */
function CondolenceDialog({ close }: { close: Close<string> }) {
  const [name, setName] = useState('')
  const [house, setHouse] = useState('')
  const create = useAction('announcements', 'createCondolence', {
    done: 'Vivov khusus santunan dibuat. Ajak warga lewat WA.',
    then: close,
  })
  return (
    <DialogFrame
      title="Buat santunan duka"
      confirmLabel="Buat"
      confirmTestId="duka-ok"
      busy={create.busy}
      onConfirm={() => create(name, house)}
      onCancel={close}
    >
      <TextField
        label="Nama almarhum/almarhumah"
        value={name}
        onChange={setName}
        capitalize="words"
        autoFocus
        testId="duka-name"
      />
      <TextField
        label="Rumah (boleh kosong)"
        value={house}
        onChange={setHouse}
        capitalize="characters"
        testId="duka-house"
      />
    </DialogFrame>
  )
}
