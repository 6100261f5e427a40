import JoinIcon from 'icon:person_add'
import VillageIcon from '@mui/icons-material/HolidayVillageOutlined'
import StorefrontIcon from '@mui/icons-material/StorefrontOutlined'
import Box from '@mui/material/Box'
import { styled } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import { lazy } from 'react'
import { Button } from '../../page/buttons/button'
import { useAnswer } from '../../page/door'
import { MainAction } from '../../page/frame/bottom-areas'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'
import { AppIdentity } from '../../shared/identity'
import { CreateStoreWizard } from './create-store-wizard'
import { otherBeginnings } from './other-beginnings'

const JoinStoreScreen = lazy(async () => ({
  default: (await import('../../sync/screens/join-store-screen')).JoinStoreScreen,
}))

/** What a phone shows that holds no group yet. */
export function WelcomeScreen() {
  const { displayName, tagline } = AppIdentity.current
  const { joining } = useAnswer('sync', 'joinProgress')
  if (joining) return <JoinStoreScreen />
  return (
    <Scroller>
      <Columns>
        <Brand>
          <VillageIcon color="primary" sx={{ fontSize: 72 }} />
          <Typography variant="h4" component="h1" tabIndex={-1} sx={{ outline: 'none' }}>
            {displayName}
          </Typography>
          <Typography color="textSecondary">{tagline}</Typography>
        </Brand>
        <Box sx={{ display: 'flex', flexDirection: 'column', gap: 1.5 }}>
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
          <RowGroup>
            {otherBeginnings.map(({ Screen, ...row }) => (
              <ListRow key={row.title} {...row} wholeDetail onClick={() => push(() => <Screen />)} />
            ))}
          </RowGroup>
        </Box>
      </Columns>
    </Scroller>
  )
}

const Scroller = styled('div')(({ theme }) => ({
  height: '100%',
  overflowY: 'auto',
  backgroundColor: theme.vars!.palette.background.default,
  color: theme.vars!.palette.text.primary,
}))

/** The brand above what can be done; beside it on a phone held sideways. */
const Columns = styled('div')({
  display: 'grid',
  gridTemplateRows: '1fr auto',
  gap: 32,
  boxSizing: 'border-box',
  minHeight: '100%',
  maxWidth: 520,
  margin: '0 auto',
  padding:
    'max(24px, env(safe-area-inset-top)) max(24px, env(safe-area-inset-right)) max(24px, env(safe-area-inset-bottom)) max(24px, env(safe-area-inset-left))',
  '@media (max-height: 519px) and (orientation: landscape)': {
    grid: 'auto / 1fr 1fr',
    alignItems: 'center',
    maxWidth: 960,
  },
})

const Brand = styled('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 8,
  textAlign: 'center',
  textWrap: 'balance',
})
