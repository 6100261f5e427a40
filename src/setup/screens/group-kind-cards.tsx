import CasinoIcon from '@mui/icons-material/CasinoOutlined'
import GroupsIcon from '@mui/icons-material/GroupsOutlined'
import VillageIcon from '@mui/icons-material/HolidayVillageOutlined'
import MosqueIcon from '@mui/icons-material/MosqueOutlined'
import Radio from '@mui/material/Radio'
import { styled } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { useId } from 'react'
import { RowBadge } from '../../page/rows/list-row'
import type { GroupKind } from '../../shared/group-kinds'
import { AppIdentity } from '../../shared/identity'

interface GroupKindCardsProps {
  value: GroupKind
  onChange: (kind: GroupKind) => void
}

/** The kinds of group to choose from, for somebody who has never seen the program. */
export function GroupKindCards({ value, onChange }: GroupKindCardsProps) {
  const group = useId()
  const { question, options } = AppIdentity.current.groupKindPicker
  return (
    <Cards role="radiogroup" aria-label={question}>
      {options.map(option => (
        <Card key={option.value} data-testid={`group-kind-${option.value}`}>
          <RowBadge>{groupKindIcons[option.value]}</RowBadge>
          <span>
            {option.label}
            <Description>{option.description}</Description>
          </span>
          <Radio name={group} checked={option.value === value} onChange={() => onChange(option.value)} />
        </Card>
      ))}
    </Cards>
  )
}

const Cards = styled('div')({
  display: 'grid',
  gridTemplateColumns: 'repeat(auto-fill, minmax(min(100%, 256px), 1fr))',
  gap: 8,
})

const Card = styled('label')(({ theme }) => ({
  ...theme.typography.body1,
  display: 'flex',
  alignItems: 'center',
  gap: 12,
  minHeight: 88,
  padding: '8px 4px 8px 16px',
  border: `1px solid ${theme.vars!.palette.outline}`,
  borderRadius: 16,
  backgroundColor: theme.vars!.palette.background.paper,
  cursor: 'pointer',
  '& > span:nth-of-type(2)': { flex: 1, minWidth: 0 },
  '&:has(:checked)': {
    borderColor: theme.vars!.palette.primary.main,
    boxShadow: `inset 0 0 0 1px ${theme.vars!.palette.primary.main}`,
  },
}))

const Description = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'block',
  color: theme.vars!.palette.text.secondary,
}))

export const groupKindIcons: Readonly<Record<GroupKind, ReactElement>> = {
  LINGKUNGAN: <VillageIcon />,
  KOMUNITAS: <GroupsIcon />,
  ARISAN: <CasinoIcon />,
  IBADAH: <MosqueIcon />,
}
