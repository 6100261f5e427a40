import { queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'

/** A module is on unless the group, or its type of business, switched it off. */
export function isModuleEnabled({ db }: Pick<ServiceContext, 'db'>, key: string): boolean {
  const flag = queryOne<{ enabled: number }>(db, 'SELECT enabled FROM module_flags WHERE key = ?', [key])
  return flag === undefined || flag.enabled === 1
}
