/*
 * Draws the settings page of a group from a single answer that holds both the current values and
 * the rights of whoever is signed in. Each choice goes straight to its action; nothing is kept
 * here and no save step follows. The kind of group stays readable but disabled without the right
 * to change it, while the other controls are left out altogether. Rows leading to further pages
 * come from two entry lists, sifted against that same answer.
 */
import { OwnerAccountCard } from '../../../access/owner-account/screens/account-card'
import { useAction, useAnswer } from '../../../page/door'
import { RadioRows, SwitchRow } from '../../../page/fields/choice-rows'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { offeredEntries } from '../../../page/stack/menu-entries'
import { builtInGroupKinds } from '../../../shared/group-kinds'
import { worshipWords } from '../../../shared/labels/group'
import { settingsEntries, upperSettingsEntries } from './settings-entries'

/** Everything that a group sets for itself. Who may not change a thing doesn't see its entry. */
export function GroupSettingsHub() {
  const settings = useAnswer('home', 'settings')
  // `fixedKind` is a condition and a text at once: when defined it disables every kind below, and
  // the note prints it instead of the usual explanation.
  const { kind, worship, canManage, canChangeSettings, fixedKind, isOwner, hasServer } = settings
  const changeKind = useAction('setup', 'changeKind')
  const setWorshipKind = useAction('group', 'setWorshipKind')
  const setCollectorEmergency = useAction('announcements', 'setCollectorEmergency')
  const rowsOf = (entries: typeof settingsEntries) => {
    // `label` is taken out because `ListRow` calls it `title`; everything else on an offered entry
    // is spread into the row as it is.
    const rows = offeredEntries(entries, settings).map(({ label, ...row }) => (
      <ListRow key={row.testId} title={label} {...row} />
    ))
    // With no entry offered this is `false`, which React draws as nothing, so no empty group is
    // left on the page.
    return rows.length > 0 && <RowGroup>{rows}</RowGroup>
  }
  return (
    <PageFrame title="Pengaturan" testId="settings">
      <SectionHeader title="Jenis kelompok" />
      <RadioRows
        label="Jenis kelompok"
        options={builtInGroupKinds.map(({ code, label, subtitle }) => ({
          value: code,
          label,
          detail: subtitle,
          disabled: !canChangeSettings || fixedKind !== undefined,
        }))}
        value={kind}
        onChange={changeKind}
        testId="vivov-kind"
      />
      <Note>
        {fixedKind ??
          'Jenis kelompok bisa diganti kapan saja. Data tidak berubah, hanya kata di layar dan menu yang menyesuaikan.'}
        {!fixedKind && !canChangeSettings && ' Hanya pemilik atau admin yang bisa menggantinya.'}
      </Note>
      {rowsOf(upperSettingsEntries)}
      {canManage && canChangeSettings && (
        <RowGroup>
          <SwitchRow
            label="Penagih boleh kirim DARURAT"
            detail="Info dan Penting tetap hanya pengurus"
            value={settings.collectorEmergency}
            onChange={setCollectorEmergency.everyTime}
            testId="settings-collector-emergency"
          />
        </RowGroup>
      )}
      {kind === 'IBADAH' && canManage && canChangeSettings && (
        <RadioRows
          label="Rumah ibadah"
          options={worshipWords.map(({ code, label, gift, day }) => ({
            value: code,
            label,
            detail: `${gift} · ${day}`,
          }))}
          value={worship}
          onChange={setWorshipKind}
          testId="settings-worship"
        />
      )}
      {rowsOf(settingsEntries)}
      {isOwner && hasServer && <OwnerAccountCard />}
    </PageFrame>
  )
}
