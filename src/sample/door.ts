/*
 * Offers the sample to the screens; entering is a long write because it reports its progress.
 */
import { read, write } from '../app/door'
import { demoModeActive, enterDemoMode, leaveDemoMode } from './demo-mode'
import { sampleGroupConfig } from './seed/residents'

export const sample = {
  isOpen: read.open(demoModeActive),
  groupName: read.open(() => sampleGroupConfig.name),
  enter: write.long(enterDemoMode),
  leave: write.open(leaveDemoMode),
}
