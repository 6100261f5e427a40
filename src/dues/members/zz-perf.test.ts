import { test } from 'vitest'
import { aGroup, moveClock } from '/work/main/src/testing/group'
import { runVivovSetup } from '/work/main/src/dues/group/first-setup'
import { loadMembersTab } from '/work/main/src/dues/members/members-tab'
import { loadMemberDetail } from '/work/main/src/dues/members/member-detail'
import { loadVivovMembers } from '/work/main/src/dues/members/members'
import { generateDueDuesInvoices } from '/work/main/src/billing/schedule-runs'
import { saveMembersFromPaste } from '/work/main/src/dues/members/paste-members'
import { applyFeeChangeToMembers } from '/work/main/src/dues/members/fees'
const time = (name: string, f: () => unknown) => { const t = performance.now(); const r = f(); console.log(name, Math.round((performance.now() - t)*10)/10); return r }
test('perf', async () => {
  const { context, db } = await aGroup()
  time('setup', () => runVivovSetup(context, { address: '', area: '', fees: [{ code: 'keamanan', prices: { DIHUNI: 50000 } }, { code: 'sampah', prices: { DIHUNI: 50000 } }], houses: [{block:'A',first:1,last:200}], startMonth: '2025-02' }))
  time('setup2', () => runVivovSetup(context, { address: '', area: '', fees: [], houses: [{block:'B',first:1,last:200}], startMonth: '2025-02' }))
  const insp = await import('node:inspector'); const ses = new insp.Session(); ses.connect(); const post=(m:string,a?:any)=>new Promise<any>(r=>ses.post(m as any,a,(e:any,x:any)=>r(x)));
  await post('Profiler.enable'); await post('Profiler.start')
  const stop = async (n: string) => { const { profile } = await post('Profiler.stop'); const self: any = {}; const dt = profile.timeDeltas; const by = new Map(profile.nodes.map((x: any) => [x.id, x])); profile.samples.forEach((id: number, i: number) => { const f = (by.get(id) as any).callFrame; const k = f.functionName + ' ' + f.url.split('/').pop() + ':' + f.lineNumber; self[k] = (self[k] ?? 0) + dt[i] }); console.log(n + ' PROFILE'); for (const [k, v] of Object.entries(self).sort((a: any, b: any) => b[1] - a[1]).slice(0, 14)) console.log('  p ' + Math.round((v as number) / 1000) + ' ' + k); await post('Profiler.start') }
  time('paste 1000 phones', () => saveMembersFromPaste(context, Array.from({length:1000},(_,i)=>({line:i,code:`D-${i+1}`,name:`N ${i}`,phone:`08123456${String(i).padStart(4,'0')}`,occupancy:null,problems:[]}))))
  await stop('paste')
  moveClock('2025-02-01')
  time('generate', () => generateDueDuesInvoices(context))
  time('generate again', () => generateDueDuesInvoices(context))
  await stop('gen')
  for (let i=0;i<3;i++) time('tab', () => loadMembersTab(context, {}))
  for (let i=0;i<3;i++) time('search', () => loadMembersTab(context, {search:'a'}))
  await stop('tab')
  const [m] = loadVivovMembers(db)
  for (let i=0;i<3;i++) time('detail', () => loadMemberDetail(context, m.id))
  time('apply', () => applyFeeChangeToMembers(context, '2025-03'))
}, 600000)
