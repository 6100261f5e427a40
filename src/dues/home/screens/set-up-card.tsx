/*
 * Invites a new group to set itself up and starts the wizard for it. An `ARISAN` group gets a card
 * of its own with a quick way and the full one; other kinds get the full one only. Without the
 * right to manage, the card stays visible but its buttons are disabled. `HomeCardProps` is
 * imported as a type only, which keeps `home-cards`, which draws this card, from becoming a
 * circular import at run time.
 */
import ArisanIcon from 'icon:casino'
import PlayIcon from 'icon:play_arrow'
import { Button } from '../../../page/buttons/button'
import { Card } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { push } from '../../../page/stack/stack'
import { GroupSetupWizard } from '../../../setup/screens/group-setup-wizard'
import { groupKindEntry } from '../../../shared/group-kinds'
import { ArisanDetailScreen } from '../../arisan/screens/arisan-detail-screen'
import { QuickArisanWizard } from '../../arisan/screens/quick-arisan-wizard'
import type { HomeCardProps } from './home-cards'

/**
 * Shared by both cards, so the full set-up starts the same way from either.
 */
const openWizard = () => push<void>(close => <GroupSetupWizard close={close} />)

/** The first thing that a new group sees. */
export function SetUpCard(props: HomeCardProps) {
  const { home } = props
  if (home.kind === 'ARISAN') return <SetUpArisanCard {...props} />
  // Fills the gap in the sentence below: groups whose member kind is `RUMAH` read of houses per
  // block, all others of members.
  const members = groupKindEntry(home.kind).memberKind === 'RUMAH' ? 'rumah per blok' : 'anggota'
  return (
    <Card title="Atur kelompok" testId="home-setup">
      <Text>
        Isi alamat, jenis vivov dan tarifnya, lalu {members}. Sekitar 5 menit. Semua tersimpan di HP ini dan
        tetap jalan tanpa internet.
      </Text>
      <Button
        variant="filled"
        icon={<PlayIcon />}
        disabled={!home.canManage}
        onClick={openWizard}
        testId="home-setup-go"
      >
        Mulai atur
      </Button>
    </Card>
  )
}

function SetUpArisanCard({ home: { title, canManage }, figures }: HomeCardProps) {
  // Closes only the full set-up; the quick one remains open to such a group.
  const isBesideMainGroup = figures.arisanGroup.leadsBack
  const setUpQuickly = async () => {
    // Waits until the wizard is closed and takes the id that it hands over.
    const id = await push<string>(close => <QuickArisanWizard name={title} close={close} />)
    // Without an id there is no arisan to show, so the officer simply stays on the home.
    if (id) push(() => <ArisanDetailScreen arisanId={id} />)
  }
  return (
    <Card title="Atur arisan" testId="home-setup">
      <Text>
        Arisan saja: nama arisan, setoran, jadwal, giliran, lalu tempel peserta dari WA. Sekitar 3 menit,
        tetap jalan tanpa internet.
      </Text>
      <Button
        variant="filled"
        icon={<ArisanIcon />}
        disabled={!canManage}
        onClick={setUpQuickly}
        testId="home-arisan-quick"
      >
        Arisan saja
      </Button>
      <Button
        variant="text"
        disabled={!canManage || isBesideMainGroup}
        onClick={openWizard}
        testId="home-setup-go"
      >
        Atur lengkap
      </Button>
    </Card>
  )
}
