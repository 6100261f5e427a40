/*
 * Edits the store's profile as one form: the stored row is turned into form values, changed on the
 * screen, and sent as a whole by the button at the bottom. The listing tile and the invite footer
 * switch stand among the fields but take nothing from this form. Unlike the payment settings,
 * nothing typed here is stored before the button is tapped.
 */
import { ListingStatusTile } from '../../listing/screens/listing-tile'
import { useAction, useAnswer } from '../../page/door'
import { SwitchRow } from '../../page/fields/choice-rows'
import { useForm } from '../../page/fields/form'
import { PercentField } from '../../page/fields/percent-field'
import { SelectField } from '../../page/fields/select-field'
import { PhoneField, TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import type { Close } from '../../page/stack/stack'
import { InviteFooterSwitch } from '../../printing/screens/invite-footer-switch'
import { AppIdentity } from '../../shared/identity'

/**
 * The select field works with texts while the form holds a number, so the value is converted both
 * ways: 500 is shown as '500', and choosing '1000' puts 1000 into the form. The field's own
 * `value` and `onChange` come after the spread of `field('roundingUnit')`, because the later
 * property wins.
 */
const roundings = [
  { value: '0', label: 'Tidak dibulatkan' },
  { value: '100', label: 'Rp100' },
  { value: '500', label: 'Rp500' },
  { value: '1000', label: 'Rp1.000' },
]

/** What the group says of itself on receipts, and its rules for taxes and discounts. */
export function StoreProfileScreen({ close }: { close: Close<void> }) {
  const profile = useAnswer('group', 'profile')
  const save = useAction('group', 'saveProfile', { done: 'Profil disimpan', then: () => close() })
  // Absent texts become '' and the 0/1 columns become booleans. A tax rate of 0 becomes null, so
  // that the field is empty and its hint "kosong = tanpa pajak" applies. A discount limit of 0
  // stays a visible 0, since it is a real limit; its cast only lets the form hold null once the
  // field is emptied.
  const initial = {
    name: profile.name,
    address: profile.address ?? '',
    phone: profile.phone ?? '',
    receiptFooter: profile.receipt_footer ?? '',
    taxRateBps: profile.tax_rate_bps || null,
    taxInclusive: profile.tax_inclusive === 1,
    roundingUnit: profile.rounding_unit,
    allowNegativeStock: profile.allow_negative_stock === 1,
    maxCashierDiscountBps: profile.max_cashier_discount_bps as number | null,
  }
  const { form, change, field } = useForm(initial, 'profile')
  const { taxRateBps, maxCashierDiscountBps } = form
  // An emptied percentage is sent as 0. For the tax that means none, and it shows as empty again
  // next time; for the discount it means a limit of 0, not the absence of a limit.
  const submit = () =>
    save({ ...form, taxRateBps: taxRateBps ?? 0, maxCashierDiscountBps: maxCashierDiscountBps ?? 0 })
  return (
    <PageFrame
      title="Profil toko & pajak"
      maxWidth={760}
      bottom={
        <MainAction busy={save.busy} onClick={submit} testId="profile-save">
          Simpan
        </MainAction>
      }
    >
      <ListingStatusTile />
      <TextField {...field('name')} label={AppIdentity.current.businessNameLabel} capitalize="words" />
      <TextField {...field('address')} label="Alamat" lines={2} />
      <PhoneField {...field('phone')} label="No. HP / WhatsApp toko" />
      <TextField {...field('receiptFooter')} label="Tulisan di bawah nota" lines={2} />
      <InviteFooterSwitch />
      <PercentField {...field('taxRateBps')} label="Pajak (%)" hint="kosong = tanpa pajak" />
      <SwitchRow {...field('taxInclusive')} label="Harga sudah termasuk pajak" />
      <SelectField
        {...field('roundingUnit')}
        label="Pembulatan tunai"
        options={roundings}
        value={String(form.roundingUnit)}
        onChange={unit => change({ roundingUnit: Number(unit) })}
      />
      <SwitchRow
        {...field('allowNegativeStock')}
        label="Barang boleh dijual walau stok habis"
        detail="Stok jadi minus dan bisa dikoreksi nanti. Matikan agar penjualan ditolak saat stok tidak cukup."
      />
      <PercentField
        {...field('maxCashierDiscountBps')}
        label="Batas diskon kasir (%)"
        help="Di atas batas ini kasir butuh username & PIN supervisor"
        testId="profile-max-discount"
      />
    </PageFrame>
  )
}
