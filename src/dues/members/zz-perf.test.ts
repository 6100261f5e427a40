/*
 * Prints to the console how long the heavier steps of the dues module take on a large group, in
 * milliseconds to one decimal. It asserts nothing, so it fails only when a call throws or its
 * timeout of ten minutes runs out. The steps share one database and build on each other: houses
 * and pasted members first, then bills, then the pages that read them.
 */
import { test } from 'vitest'
import { aGroup, moveClock } from '/work/main/src/testing/group'
import { runVivovSetup } from '/work/main/src/dues/group/first-setup'
import { loadMembersTab } from '/work/main/src/dues/members/members-tab'
import { loadMemberDetail } from '/work/main/src/dues/members/member-detail'
import { loadVivovMembers } from '/work/main/src/dues/members/members'
import { generateDueDuesInvoices } from '/work/main/src/billing/schedule-runs'
import { saveMembersFromPaste } from '/work/main/src/dues/members/paste-members'
import { applyFeeChangeToMembers } from '/work/main/src/dues/members/fees'
/**
 * Does not await f: of an async function only the time until it hands back its promise would be
 * measured.
 */
const time = (name: string, f: () => unknown) => { const t = performance.now(); const r = f(); console.log(name, Math.round((performance.now() - t)*10)/10); return r }
test('perf', async () => {
  const { context, db } = await aGroup()
  time('setup', () => runVivovSetup(context, { address: '', area: '', fees: [{ code: 'keamanan', prices: { DIHUNI: 50000 } }, { code: 'sampah', prices: { DIHUNI: 50000 } }], houses: [{block:'A',first:1,last:200}], startMonth: '2025-02' }))
  time('setup2', () => runVivovSetup(context, { address: '', area: '', fees: [], houses: [{block:'B',first:1,last:200}], startMonth: '2025-02' }))
  time('paste 1000 phones', () => saveMembersFromPaste(context, Array.from({length:1000},(_,i)=>({line:i,code:`D-${i+1}`,name:`N ${i}`,phone:`08123456${String(i).padStart(4,'0')}`,occupancy:null,problems:[]}))))
  moveClock('2025-02-01')
  time('generate', () => generateDueDuesInvoices(context))
  // The same call on a database that the first run has already filled.
  time('generate again', () => generateDueDuesInvoices(context))
  for (let i=0;i<3;i++) time('tab', () => loadMembersTab(context, {}))
  for (let i=0;i<3;i++) time('search', () => loadMembersTab(context, {search:'a'}))
  const [m] = loadVivovMembers(db)
  for (let i=0;i<3;i++) time('detail', () => loadMemberDetail(context, m.id))
  time('apply', () => applyFeeChangeToMembers(context, '2025-03'))
}, 600000)
