/*
 * Offers the ways to begin on a phone without a group: create one, join one, or take one of the
 * other beginnings. While a join is in progress the join screen replaces all of this, so no second
 * beginning is offered beside it. A notice above the buttons warns when the app runs inside
 * another app or in a tab that may lose its records.
 */
import VillageIcon from 'icon:holiday_village'
import JoinIcon from 'icon:person_add'
import StorefrontIcon from 'icon:storefront'
import { lazy } from 'react'
import { OpenInBrowserNotice } from '../../maintenance/backup/screens/open-in-browser-notice'
import { Button } from '../../page/buttons/button'
import { isForgetfulTab, isInsideOtherApp } from '../../page/device'
import { useAnswer } from '../../page/door'
import { MainAction } from '../../page/frame/bottom-areas'
import { Emblem, Stack } from '../../page/layout/stacks'
import { Heading, Text } from '../../page/layout/text'
import { MessagePlace } from '../../page/messages/message-bar'
import { NoticeCard } from '../../page/rows/notice-card'
import { push } from '../../page/stack/stack'
import { AppIdentity } from '../../shared/identity'
import { CreateStoreWizard } from './create-store-wizard'
import { OtherBeginnings } from './other-beginnings'
import styles from './welcome-screen.module.css'

/**
 * Fetched when first rendered; the named export is mapped to the default that lazy expects.
 */
const JoinStoreScreen = lazy(async () => ({
  default: (await import('../../sync/screens/join-store-screen')).JoinStoreScreen,
}))

/** What a phone shows that holds no group yet. */
export function WelcomeScreen() {
  // Read while rendering, not at import, so the identity that is current by then is shown.
  const { displayName, tagline } = AppIdentity.current
  const { joining } = useAnswer('sync', 'joinProgress')
  // Rendered in place of the page, so there is no close to pass. The button below pushes the same
  // screen on the stack and does give it one.
  if (joining) return <JoinStoreScreen />
  return (
    <div className={styles.page} data-page="">
      <div className={styles.halves}>
        <Stack gap="small" centered>
          <Emblem icon={<VillageIcon />} />
          <Heading size="large" level={1}>
            {displayName}
          </Heading>
          <Text tone="muted">{tagline}</Text>
        </Stack>
        <Stack>
          <PlaceNotice />
          <MainAction
            icon={<StorefrontIcon />}
            onClick={() => push(() => <CreateStoreWizard />)}
            testId="welcome-create"
          >
            Buat toko baru
          </MainAction>
          <Button
            icon={<JoinIcon />}
            onClick={() => push<void>(close => <JoinStoreScreen close={close} />)}
            testId="welcome-join"
          >
            Gabung ke toko yang sudah ada
          </Button>
          <OtherBeginnings />
        </Stack>
      </div>
      <MessagePlace />
    </div>
  )
}

/** Books that begin in the wrong place are lost, or can't leave it. */
function PlaceNotice() {
  // Comes first, so that inside another app the advice to open a browser wins, whatever the check
  // for a forgetful tab would say.
  if (isInsideOtherApp()) return <OpenInBrowserNotice />
  // Elsewhere no warning is needed. What remains is a tab whose records may be erased after a week
  // unopened, as the text below tells the user.
  if (!isForgetfulTab()) return null
  return (
    <NoticeCard tone="warning" title="Pasang dulu di layar utama" testId="welcome-install">
      Kalau dibuka di tab, iPhone bisa menghapus catatan yang seminggu tidak dibuka. Ketuk Bagikan, pilih
      "Tambah ke Layar Utama", lalu buka dari ikonnya.
    </NoticeCard>
  )
}
