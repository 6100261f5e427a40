/*
 * Draws one card per kind of group as a radio button with icon, label and description, taking the
 * texts from the current identity. The choice is held by the caller: a click only reports the kind
 * through onChange.
 */
import CasinoIcon from 'icon:casino'
import GroupsIcon from 'icon:groups'
import VillageIcon from 'icon:holiday_village'
import MosqueIcon from 'icon:mosque'
import type { ReactElement } from 'react'
import { useId } from 'react'
import { Note } from '../../page/layout/text'
import { RowBadge } from '../../page/rows/list-row'
import type { GroupKind } from '../../shared/group-kinds'
import { AppIdentity } from '../../shared/identity'
import styles from './group-kind-cards.module.css'

interface GroupKindCardsProps {
  value: GroupKind
  onChange: (kind: GroupKind) => void
}

/** The kinds of group to choose from, for somebody who has never seen the program. */
export function GroupKindCards({ value, onChange }: GroupKindCardsProps) {
  // Gives the radio buttons a shared name of their own, so that two sets of cards on one page
  // don't clear each other's choice.
  const group = useId()
  const { question, options } = AppIdentity.current.groupKindPicker
  return (
    <div className={styles.cards} role="radiogroup" aria-label={question}>
      {options.map(option => (
        <label key={option.value} data-testid={`group-kind-${option.value}`}>
          <RowBadge>{kindIcons[option.value]}</RowBadge>
          <div>
            {option.label}
            <Note>{option.description}</Note>
          </div>
          <input
            type="radio"
            name={group}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
        </label>
      ))}
    </div>
  )
}

/**
 * Set after the component but read only when it renders, once the module has loaded. The group
 * set-up page uses these icons too.
 */
export const kindIcons: Readonly<Record<GroupKind, ReactElement>> = {
  LINGKUNGAN: <VillageIcon />,
  KOMUNITAS: <GroupsIcon />,
  ARISAN: <CasinoIcon />,
  IBADAH: <MosqueIcon />,
}
