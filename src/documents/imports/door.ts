/*
 * Gathers the import answers under the names by which callers ask for them, split into reads and
 * writes. Those that work on a handed-in file go through takingFile with the "settings.manage"
 * right.
 */
import { read, write } from '../../app/door'
import { takingFile } from '../named-file'
import {
  openImportFile,
  previewImport,
  rememberImportMapping,
  saveImport,
  wrongRowsFile,
} from './answers/import-steps'
import { buildImportTemplate, loadMigrationSteps, loadOfferedImports } from './answers/offered-imports'

/**
 * Previewing is a read, so it can be repeated before saving; remembering a mapping is a write of
 * its own.
 */
export const imports = {
  offered: read(loadOfferedImports),
  migrationSteps: read(loadMigrationSteps),
  template: read(buildImportTemplate),

  open: read(takingFile('settings.manage', openImportFile)),
  rememberMapping: write(takingFile('settings.manage', rememberImportMapping)),
  preview: read(takingFile('settings.manage', previewImport)),
  wrongRows: read(takingFile('settings.manage', wrongRowsFile)),
  save: write(takingFile('settings.manage', saveImport)),
}
