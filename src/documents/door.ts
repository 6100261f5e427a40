/*
 * Offers the full export as a write: it adds an audit entry.
 */
import { write } from '../app/door'
import { exportAllData } from './export/export-all'

export const documents = {
  exportAll: write(exportAllData),
}
