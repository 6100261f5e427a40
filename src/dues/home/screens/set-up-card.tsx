import PlayIcon from '@mui/icons-material/PlayArrow'
import Button from '@mui/material/Button'
import Card from '@mui/material/Card'
import CardContent from '@mui/material/CardContent'
import Typography from '@mui/material/Typography'
import { push } from '../../../page/stack/stack'
import { GroupSetupWizard } from '../../../setup/screens/group-setup-wizard'
import { groupKindEntry } from '../../../shared/group-kinds'
import type { Home } from './home-cards'

/** The first thing that a new group sees. */
export function SetUpCard({ home: { kind, canManage } }: { home: Home }) {
  const members = groupKindEntry(kind).memberKind === 'RUMAH' ? 'rumah per blok' : 'anggota'
  return (
    <Card data-testid="home-setup">
      <CardContent sx={{ display: 'flex', flexDirection: 'column', gap: 1.5 }}>
        <Typography variant="h6" component="h2">
          {kind === 'ARISAN' ? 'Atur arisan' : 'Atur kelompok'}
        </Typography>
        <Typography>
          Isi alamat, jenis vivov dan tarifnya, lalu {members}. Sekitar 5 menit. Semua tersimpan di HP ini dan
          tetap jalan tanpa internet.
        </Typography>
        <Button
          variant="contained"
          startIcon={<PlayIcon />}
          disabled={!canManage}
          onClick={() => push<void>(close => <GroupSetupWizard close={close} />)}
          data-testid="home-setup-go"
        >
          Mulai atur
        </Button>
      </CardContent>
    </Card>
  )
}
