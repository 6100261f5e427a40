/*
 * Shows the payment settings from one answer and hands each section its part: method switches, the
 * verification switch, the QRIS picture, transfer accounts and the cashiers' discount limit. The
 * switches store on a tap, while the limit waits for its own button. `mayChange` disables the
 * controls throughout, and `arisanName` switches the screen to the arisan's view, which has no
 * picture and explains that its accounts are separate.
 */
import { useAction, useAnswer } from '../../page/door'
import { SwitchRow } from '../../page/fields/choice-rows'
import { PageFrame } from '../../page/frame/frame'
import { Note } from '../../page/layout/text'
import { NoticeCard } from '../../page/rows/notice-card'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { DiscountCap } from './discount-cap'
import { QrisPicture } from './qris-picture'
import { TransferAccounts } from './transfer-accounts'

/**
 * Cash isn't listed, as normalizePaymentMethods keeps it enabled whatever is sent; the screen
 * draws it as a fixed row. `as const` keeps each code a literal type, so a code that is no payment
 * method fails to compile.
 */
const methods = [
  { code: 'TRANSFER', label: 'Transfer bank' },
  {
    code: 'QRIS_STATIC',
    label: 'QRIS (statis)',
    detail: 'Pembeli memindai gambar QRIS toko, kasir mengecek dana masuk',
  },
] as const

/** How people may pay the group. Each change is stored at once. */
export function PaymentSettingsScreen() {
  // The switches read their values straight from this answer and keep no draft that could drift
  // from what is stored.
  const settings = useAnswer('group', 'payments')
  // Serves the verification switch alone and sends just that field. In savePaymentSettings a field
  // left out keeps its stored value, so the methods and accounts aren't touched.
  const save = useAction('group', 'savePayments')
  const { enabledMethods, requireVerification, mayChange, arisanName } = settings
  return (
    <PageFrame title="Pembayaran">
      {!mayChange && <NoticeCard tone="info">Hanya pemilik / admin yang bisa mengubah.</NoticeCard>}

      <SectionHeader title="Metode bayar di HP ini" />
      <RowGroup>
        <SwitchRow label="Tunai" detail="Selalu aktif" value onChange={() => {}} disabled />
        {methods.map(method => (
          <MethodSwitch
            key={method.code}
            method={method}
            value={enabledMethods.includes(method.code)}
            disabled={!mayChange}
          />
        ))}
        <SwitchRow
          label="Non-tunai dicek nanti (bawaan)"
          detail={'Transfer dan QRIS yang dicatat ditandai "perlu cek" di Transaksi.'}
          value={requireVerification}
          onChange={value => save({ requireVerification: value })}
          disabled={!mayChange}
          testId="pay-verification"
        />
      </RowGroup>

      {/* It stands on the residents' pages, which are the main group's. */}
      {!arisanName && (
        <>
          <SectionHeader title="Gambar QRIS toko" />
          <QrisPicture path={settings.qrisImagePath} isHere={settings.hasQrisImage} mayChange={mayChange} />
        </>
      )}

      <SectionHeader title="Rekening transfer" />
      {arisanName && (
        <Note>
          Khusus {arisanName}, tidak tercampur dengan rekening kelompok utama. Bila kosong, tagihannya tidak
          menyebut rekening.
        </Note>
      )}
      <TransferAccounts accounts={settings.transferAccounts} mayChange={mayChange} />

      <SectionHeader title="Batas diskon kasir (seluruh toko)" />
      <DiscountCap stored={settings.maxCashierDiscountBps} mayChange={mayChange} />
    </PageFrame>
  )
}

interface MethodSwitchProps {
  method: (typeof methods)[number]
  /**
   * `value` and `disabled` are passed on to the row as they are, so a property added here reaches
   * SwitchRow as well.
   */
  value: boolean
  disabled: boolean
}

/** Has an action of its own: with a shared one, a tap on the next switch is lost while this one is being stored. */
function MethodSwitch({ method: { code, ...texts }, ...state }: MethodSwitchProps) {
  // Sends one code and its wished state, not the whole list. Two quick taps on different methods
  // therefore can't overwrite each other with a list read before the first was stored.
  const setMethod = useAction('group', 'setPaymentMethod')
  return (
    <SwitchRow
      {...texts}
      {...state}
      onChange={enabled => setMethod(code, enabled)}
      testId={`pay-method-${code}`}
    />
  )
}
