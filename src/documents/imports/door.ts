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

export const imports = {
  offered: read(loadOfferedImports),
  migrationSteps: read(loadMigrationSteps),
  template: read(buildImportTemplate),

  open: read(takingFile(openImportFile)),
  rememberMapping: write(takingFile(rememberImportMapping)),
  preview: read(takingFile(previewImport)),
  wrongRows: read(takingFile(wrongRowsFile)),
  save: write(takingFile(saveImport)),
}
