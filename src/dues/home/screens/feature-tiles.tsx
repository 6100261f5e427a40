import type { ReactElement } from 'react'
import { SectionHeader } from '../../../page/rows/section-header'
import styles from './feature-tiles.module.css'

export interface FeatureTile {
  icon: ReactElement
  label: string
  onClick: () => void
  testId: string
  /** What has to do with money stands out from the group's daily work. */
  category: 'operational' | 'money'
}

/** The ways from the home into everything that a group can do. */
export function FeatureTiles({ title, tiles }: { title: string; tiles: readonly FeatureTile[] }) {
  return (
    <>
      <SectionHeader title={title} />
      <div className={styles.area}>
        <div className={styles.tiles}>
          {tiles.map(({ icon, label, onClick, testId, category }) => (
            <button key={testId} type="button" onClick={onClick} data-testid={testId}>
              <span data-tone={category === 'money' ? 'success' : 'info'}>{icon}</span>
              {label}
            </button>
          ))}
        </div>
      </div>
    </>
  )
}
