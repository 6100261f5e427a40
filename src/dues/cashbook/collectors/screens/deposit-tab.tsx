import LockIcon from 'icon:lock'
import OutboxIcon from 'icon:outbox'
import type { ComponentProps } from 'react'
import { useAction, useAnswer } from '../../../../page/door'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Text } from '../../../../page/layout/text'
import { FigureCard } from '../../../../page/rows/figure-card'
import { SectionHeader } from '../../../../page/rows/section-header'
import { push } from '../../../../page/stack/stack'
import { largestSum } from '../../../../shared/cash-count'
import { formatShortDateTime } from '../../../../shared/dates'
import { formatRupiah } from '../../../../shared/money'
import type { CollectorCash } from '../collector-cash'
import { HandoverDialog } from './handover-dialog'

/** How much of the group's cash the collector carries, and the way to give it to the treasurer. */
export const DepositTab = () => (
  <Deposit
    header={null}
    whenEmpty="Belum ada tunai yang dipegang. Uang yang diterima di tab Tagih masuk ke sini."
  />
)

/** For an officer whose role keeps no shifts, but who carries cash all the same. */
export const DepositScreen = () => <Deposit title="Setor tunai" whenEmpty="Semua tunai sudah disetor." />

/** After a part was handed over, the payments come to more than he holds. */
const whereFrom = ({ paymentCount, openedAt, givenOut }: CollectorCash) =>
  [
    `${paymentCount} pembayaran sejak ${formatShortDateTime(openedAt)}`,
    ...(givenOut > 0 ? [`sudah diserahkan ${formatRupiah(givenOut)}`] : []),
  ].join(' · ')

interface DepositProps extends Pick<ComponentProps<typeof PageFrame>, 'header' | 'title'> {
  whenEmpty: string
}

function Deposit({ whenEmpty, ...frame }: DepositProps) {
  const { holder, cash, opensByItself } = useAnswer('cashbook', 'ownCash')
  const amount = cash?.amountIdr ?? 0
  return (
    <PageFrame
      {...frame}
      bottom={
        cash && amount === 0 && !opensByItself ? (
          <CloseEmptyShift />
        ) : (
          <MainAction
            icon={<OutboxIcon />}
            disabled={!cash || largestSum(cash.booked) <= 0}
            onClick={() => push<void>(close => <HandoverDialog cash={cash!} close={close} />)}
            testId="my-cash-handover"
          >
            Setor ke bendahara
          </MainAction>
        )
      }
      testId="my-cash"
    >
      <SectionHeader title={`Kas saya · ${holder}`} />
      <FigureCard
        label="Tunai di tangan"
        figure={formatRupiah(amount)}
        detail={cash && whereFrom(cash)}
        testId="my-cash-amount"
      />
      <Text tone="muted">
        {amount > 0
          ? 'Serahkan uang ke bendahara, hitung bersama, lalu tekan Setor. Boleh sebagian dulu: sisanya tetap tercatat di sini.'
          : whenEmpty}
      </Text>
    </PageFrame>
  )
}

/** Nobody has to count: small change that the collector brought along is his own. */
function CloseEmptyShift() {
  const handOver = useAction('cashbook', 'handOver', { done: 'Shift ditutup' })
  return (
    <MainAction icon={<LockIcon />} busy={handOver.busy} onClick={() => handOver(0)} testId="my-cash-close">
      Tutup shift
    </MainAction>
  )
}
