/*
 * Takes the money held at the start twice, once by account and once by fund, and allows saving
 * only when both sums agree. Stored amounts and amounts typed here are kept apart and merged at
 * each render; the fields, the sums and the save all use the merged result. A line above the
 * button shows how the two sides compare.
 */
import { useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import type { Close } from '../../../page/stack/stack'
import { formatRupiah } from '../../../shared/money'
import { totalOf } from '../../../shared/numbers'

/**
 * Amounts in rupiah by the id of an account or fund.
 */
type Amounts = Readonly<Record<string, number>>

/** What the group holds before its first day with the program, and for what. */
export function OpeningBalancesScreen({ close }: { close: Close<void> }) {
  const before = useAnswer('cashbook', 'openingBalances')
  // Only what is typed here: another phone may enter the rest meanwhile.
  const [typedAccounts, setAccounts] = useState<Amounts>({})
  const [typedFunds, setFunds] = useState<Amounts>({})
  // Typed amounts lie over the stored ones. Stored A 100 and B 50 with 70 typed for B give A 100
  // and B 70. A typed 0 counts too, because its id is present.
  const accounts = { ...amountsById(before.accounts), ...typedAccounts }
  const funds = { ...amountsById(before.funds), ...typedFunds }
  const save = useAction('cashbook', 'saveOpeningBalances', {
    done: 'Saldo awal disimpan',
    then: () => close(),
  })
  // Sums over all places, typed or not, so a newer stored amount can also tip the balance.
  const onAccounts = totalOf(Object.values(accounts))
  const inFunds = totalOf(Object.values(funds))
  // Must match to the rupiah. Nothing filled in on either side is 0 against 0 and counts as even.
  const isEven = onAccounts === inFunds
  // The line about today adds what changed since the start: 500.000 on the accounts with a change
  // of -120.000 shows 380.000. Saving sends the full merged amounts, not just the typed ones.
  return (
    <PageFrame
      title="Saldo awal"
      testId="opening-balances"
      bottom={
        <>
          <SaveHint tone={isEven ? 'success' : 'error'} testId="open-check">
            {isEven
              ? `Jumlah sama: ${formatRupiah(onAccounts)}`
              : `Akun kas ${formatRupiah(onAccounts)}, pos dana ${formatRupiah(inFunds)}. Samakan dulu.`}
            {/* Whoever typed what lies there today sees that it is too much. */}
            {isEven && before.change !== 0 && (
              <div>Saldo kas hari ini jadi {formatRupiah(onAccounts + before.change)}</div>
            )}
          </SaveHint>
          <MainAction
            busy={save.busy}
            disabled={!isEven}
            onClick={() => save(accounts, funds)}
            testId="open-save"
          >
            Simpan saldo awal
          </MainAction>
        </>
      }
    >
      <Text tone="muted">
        Isi uang kelompok sebelum memakai aplikasi: di tangan Bendahara, di rekening, dan bagiannya per pos
        dana. Jumlah keduanya harus sama.
        {before.hasOldBook && ' Uang dari buku kas lama sudah termasuk.'}
      </Text>
      <SectionHeader title="Akun kas" />
      {before.accounts.map(({ id, name }) => (
        <RupiahAmountField
          key={id}
          label={name}
          value={accounts[id] ?? 0}
          onChange={amount => setAccounts({ ...typedAccounts, [id]: amount })}
          testId={`open-acct-${id}`}
        />
      ))}
      <SectionHeader title="Pos dana" />
      {before.funds.map(({ id, name }) => (
        <RupiahAmountField
          key={id}
          label={name}
          value={funds[id] ?? 0}
          onChange={amount => setFunds({ ...typedFunds, [id]: amount })}
          testId={`open-fund-${id}`}
        />
      ))}
    </PageFrame>
  )
}

/**
 * Turns the list into a lookup by id. Should an id occur twice, the later amount stays.
 */
const amountsById = (places: readonly { id: string; amount: number }[]): Amounts =>
  Object.fromEntries(places.map(({ id, amount }) => [id, amount]))
