/*
 * Holds the rules of the rooms to small samples, each a path and a piece of source. Neither needs
 * to exist, because the check reads only the text it is given.
 */
import { expect, test } from 'vitest'
import { breachesOf } from './rooms.mjs'

// Each row breaks one rule, and its last column is a fragment of the advice expected. Whoever
// rewords the advice must keep these fragments or change them here.
test.each([
  ['core/ids.ts', "import { a } from '../billing/invoices'", 'those before it'],
  ['dues/ledger/funds.ts', "import type {\n  A,\n} from '../members/fees'", 'those before it'],
  ['dues/bills/reminders.ts', "import { a } from './answers/bill-detail'", 'no service imports them'],
  ['shell/jobs.ts', "export * from '../cash/door'", 'no service imports them'],
  ['cash/shifts.ts', "import { useState } from 'react'", 'knows nothing of the page'],
  ['cash/door.ts', "import { a } from './screens/open-shift'", 'knows nothing of the page'],
  ['cash/shifts.ts', "import { aGroup } from '../testing/group'", 'for tests'],
  ['cash/screens/a.tsx', "import { a } from '../shifts'", 'asks through the door'],
  ['cash/screens/a.tsx', "export { a } from '../shifts'", 'asks through the door'],
  ['cash/screens/a.tsx', "const a = await import('../shifts')", 'asks through the door'],
  ['page/line.ts', "import { a } from '../core/database'", 'asks through the door'],
  ['page/line.ts', "import '../platform/storage'", 'asks through the door'],
  ['page/line.ts', "import { a } from '../cash/screens/open-shift'", 'knows no feature'],
  ['cash/screens/a.tsx', "import Box from 'some-toolkit/Box'", 'data and kit'],
  ['cash/screens/a.tsx', "import styles from '../../page/rows/list-row.module.css'", 'no styles'],
  ['cash/screens/a.tsx', '<div style={{ gap: 8 }} />', 'no styles'],
  ['cash/screens/a.tsx', '<button type="button" />', 'no styles'],
  ['cash/screens/a.tsx', '<Button onClick={() => save()} data-testid="a" />', 'take testId'],
  ['garden/roses.ts', '', 'no place in the order'],
  ['dues/garden/roses.ts', '', 'no place in the order'],
])('%s with "%s" is refused', (file, source, advice) => {
  // The list must have exactly one entry, so a second breach from the same line fails too.
  expect(breachesOf(file, source)).toEqual([expect.stringContaining(advice)])
})

// The exceptions: a door reaches a later room's answers, a screen imports types, a screen with its
// own stylesheet has a bare button, and a test imports what it likes.
test.each([
  ['cash/door.ts', "import { a } from '../dues/home/answers/home'"],
  ['cash/screens/a.tsx', "import type { A } from '../shifts'"],
  [
    'cash/screens/a.tsx',
    "import styles from './a.module.css'\n<button className={styles.a} data-testid='a' />",
  ],
  ['cash/shifts.test.ts', "import { a } from '../dues/bills/door'"],
])('%s with "%s" is in order', (file, source) => {
  expect(breachesOf(file, source)).toEqual([])
})
