/*
 * Gives each kind of group an outlined Material icon as a ready-made element.
 */
import CasinoIcon from '@mui/icons-material/CasinoOutlined'
import GroupsIcon from '@mui/icons-material/GroupsOutlined'
import VillageIcon from '@mui/icons-material/HolidayVillageOutlined'
import MosqueIcon from '@mui/icons-material/MosqueOutlined'
import type { ReactElement } from 'react'
import type { GroupKind } from '../../shared/group-kinds'

/**
 * The Record type demands an icon for every GroupKind, so a new kind won't compile without one.
 */
export const groupKindIcons: Readonly<Record<GroupKind, ReactElement>> = {
  LINGKUNGAN: <VillageIcon />,
  KOMUNITAS: <GroupsIcon />,
  ARISAN: <CasinoIcon />,
  IBADAH: <MosqueIcon />,
}
