/*
 * Takes a problem report from the first word to the confirmation. `reportProblem` pushes the form
 * and waits for its result, then pushes a sheet that tells whether the report was sent or just
 * stored, and opens the ticket if asked to. The form keeps its fields in local state and hands
 * them over in one `submit`, whose result closes it. Where a barrier stands in the way, the same
 * page shows the information as text to copy.
 */
import SentIcon from 'icon:check_circle'
import CopyIcon from 'icon:content_copy'
import ClockIcon from 'icon:schedule'
import SendIcon from 'icon:send'
import { useState } from 'react'
import { Button, ButtonRow } from '../../page/buttons/button'
import { copyText } from '../../page/clipboard'
import { SheetFrame } from '../../page/dialogs/sheet-frame'
import { useAction, useAnswer } from '../../page/door'
import { RadioRows } from '../../page/fields/choice-rows'
import { PhoneField, TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Emblem, Stack } from '../../page/layout/stacks'
import { Text } from '../../page/layout/text'
import type { PhotoBytes } from '../../page/photos/photo-url'
import { BarrierNotice } from '../../page/rows/barrier-notice'
import { SaveHint } from '../../page/rows/notice-card'
import { SectionHeader } from '../../page/rows/section-header'
import { type Close, push } from '../../page/stack/stack'
import type { Barrier } from '../../shared/barriers'
import { AppError } from '../../shared/errors'
import { ticketCategories, ticketLimits } from '../../shared/labels/support'
import type { TicketSubmission } from '../tickets/writing'
import { DiagnosticsCard, ReportPictures } from './report-extras'
import {
  CANT_REPORT,
  COPY_REPORT,
  REPORT_INVITATION,
  SupportChatButton,
  SupportTeamHoursNote,
} from './support-parts'
import { openTicket } from './support-ticket-screen'

/** Where the form was opened; the team sees it among the technical information. */
type Source = 'help' | 'support_list' | 'support_ticket' | 'error'

/** Opens the form, and afterwards the report if its writer wants to see it. With a message, the error bar's. */
export async function reportProblem(source: Source, message?: string): Promise<void> {
  // Resolves when the form closes: with the submission after sending, with nothing after "Batal".
  // In the second case neither the sheet nor the ticket follows.
  const sent = await push<TicketSubmission>(close => (
    <ProblemReportFormScreen source={source} message={message} close={close} />
  ))
  if (!sent) return
  const wantsToSee = await push<boolean>(close => <ReportSentSheet number={sent.number} close={close} />)
  // A report that is still waiting has no number yet, so its client id serves as the key;
  // `openTicket` takes either.
  if (wantsToSee) openTicket(sent.number ?? sent.clientId)
}

/**
 * The radio rows want `value` where the categories have `code`. The list is fixed, so it is built
 * once at load.
 */
const categories = ticketCategories.map(({ code, label }) => ({ value: code, label }))

interface FormProps {
  source: Source
  message?: string
  close: Close<TicketSubmission>
}

/**
 * `message` only fills the first state of the fields: the writer can change both category and text
 * afterwards, and a later render doesn't put them back.
 */
function ProblemReportFormScreen({ source, message, close }: FormProps) {
  // Used twice: to ask for the diagnostics shown on the page and, on sending, to name what they
  // are made of. Both must get the same value, or the writer would see something else than what
  // goes out. "id-ID" becomes "id_ID".
  const place = { lastScreen: source, locale: navigator.language.replace('-', '_') }
  const { barrier, asksForWhatsApp, diagnostics } = useAnswer('support', 'reportForm', place)
  // Opened from an error, the form starts with a category; otherwise none is chosen and the writer
  // has to pick.
  const [category, setCategory] = useState<string | undefined>(message && 'APP_ERROR')
  const [text, setText] = useState(message ? `Muncul pesan: ${message}` : '')
  const [whatsapp, setWhatsapp] = useState('')
  const [pictures, setPictures] = useState<readonly PhotoBytes[]>([])
  const [withDiagnostics, setWithDiagnostics] = useState(true)
  const [refusal, setRefusal] = useState<string>()
  const submit = useAction('support', 'submit', {
    then: close,
    // An `AppError` carries a message for the reader, which the form shows above its buttons. The
    // return value tells the action whether the form has dealt with the error; for other errors it
    // is false.
    failed(error) {
      if (error instanceof AppError) setRefusal(error.message)
      return error instanceof AppError
    },
  })
  const send = () => {
    // Takes away the refusal of the last try, so that one shown afterwards belongs to this try.
    setRefusal(undefined)
    // With the switch off no place is passed at all, rather than a place with a mark on it.
    submit({ category, text, whatsapp, pictures, diagnosticsOf: withDiagnostics ? place : undefined })
  }
  // Stands after the hooks, since React needs them to run in the same order on each render, and
  // the barrier may come or go while the page is open. The report to copy puts the error message
  // on the first line and leaves it out when there was none.
  if (barrier)
    return <ReportToCopy barrier={barrier} report={[message, diagnostics].filter(Boolean).join('\n')} />
  return (
    <PageFrame
      title="Lapor kendala"
      maxWidth={760}
      testId="support-form"
      bottom={
        <>
          {refusal && (
            <SaveHint tone="error" testId="support-error">
              {refusal}
            </SaveHint>
          )}
          <ButtonRow>
            <Button disabled={submit.busy} onClick={() => close()}>
              Batal
            </Button>
            <MainAction icon={<SendIcon />} busy={submit.busy} onClick={send} testId="support-send">
              {submit.busy ? 'Mengirim…' : 'Kirim'}
            </MainAction>
          </ButtonRow>
        </>
      }
    >
      <Text>{REPORT_INVITATION}</Text>
      <SectionHeader title="Jenis kendala" />
      <RadioRows<string>
        label="Jenis kendala"
        options={categories}
        value={category ?? null}
        onChange={chosen => {
          setCategory(chosen)
          // The refusal may have been about the category, so a new choice clears it.
          setRefusal(undefined)
        }}
        testId="support-cat"
      />
      <TextField
        label="Apa yang terjadi?"
        hint="Contoh: saat cetak struk, aplikasi tertutup sendiri."
        value={text}
        onChange={setText}
        lines={4}
        maxLength={ticketLimits.letters}
        testId="support-story"
      />
      {asksForWhatsApp && (
        <PhoneField
          label="Nomor WhatsApp Anda"
          help="Tim Lumeka menghubungi nomor ini bila perlu."
          value={whatsapp}
          onChange={setWhatsapp}
          testId="support-whatsapp"
        />
      )}
      <ReportPictures pictures={pictures} onChange={setPictures} />
      <DiagnosticsCard text={diagnostics} included={withDiagnostics} onChange={setWithDiagnostics} />
    </PageFrame>
  )
}

/** What the team would have got: whoever needs help can hand it over. */
const ReportToCopy = ({ barrier, report }: { barrier: Barrier; report: string }) => (
  <PageFrame
    title="Info teknis"
    maxWidth={760}
    testId="support-form"
    bottom={
      <MainAction
        icon={<CopyIcon />}
        onClick={() => copyText(report, 'Info teknis disalin.')}
        testId="support-copy"
      >
        Salin
      </MainAction>
    }
  >
    <BarrierNotice barrier={barrier} title={CANT_REPORT} />
    <Text>{COPY_REPORT}</Text>
    <SupportChatButton />
    <Text size="code" testId="support-diag-text">
      {report}
    </Text>
  </PageFrame>
)

/**
 * Without a number the report is stored on the phone and not sent yet: the sheet then shows the
 * clock, promises sending later and offers no number to copy. "Lihat laporan" closes with true,
 * which is what `reportProblem` waits for.
 */
const ReportSentSheet = ({ number, close }: { number: string | undefined; close: Close<boolean> }) => (
  <SheetFrame
    title="Lapor kendala"
    onClose={close}
    bottom={
      <MainAction onClick={() => close(true)} testId="support-done-view">
        Lihat laporan
      </MainAction>
    }
  >
    <Stack centered>
      <Emblem icon={number ? <SentIcon /> : <ClockIcon />} />
      <Text centered strong testId="support-done-text">
        {number
          ? `Laporan terkirim. Nomor tiket ${number}.`
          : 'Tersimpan, akan terkirim otomatis saat internet tersambung.'}
      </Text>
      <SupportTeamHoursNote />
      {number && (
        <Button onClick={() => copyText(number, 'Nomor tiket disalin.')} testId="support-done-copy">
          Salin nomor
        </Button>
      )}
    </Stack>
  </SheetFrame>
)
