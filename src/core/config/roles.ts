import { allPermissions, type Permission, type SystemRole } from '../../shared/labels/access'

/** A role as set-up creates it; afterwards the group may change all but the owner's. */
export interface RolePreset {
  readonly label: string
  readonly permissions: readonly Permission[]
}

const supervisor: readonly Permission[] = [
  'catalog.view',
  'inventory.view',
  'inventory.adjust',
  'sales.checkout',
  'sales.discount',
  'sales.discount.unlimited',
  'sales.view',
  'sales.void',
  'shift.manage',
  'reports.view',
  'customers.view',
  'customers.manage',
  'customers.contact',
  'customers.sensitive',
  'purchasing.view',
  'finance.view',
  'fnb.operate',
  'fnb.manage',
  'fnb.serve',
  'kitchen.view',
  'services.operate',
  'services.manage',
  'appointments.manage',
  'commissions.manage',
  'production.manage',
  'crm.manage',
  'accounting.view',
  'payments.verify',
]

const cashier: readonly Permission[] = [
  'catalog.view',
  'inventory.view',
  'sales.checkout',
  'sales.discount',
  'sales.view',
  'shift.manage',
  'customers.view',
  'customers.manage',
  'customers.contact',
  'fnb.operate',
  'fnb.serve',
  'kitchen.view',
  'services.operate',
  'appointments.manage',
]

const warehouse: readonly Permission[] = [
  'catalog.view',
  'inventory.view',
  'inventory.adjust',
  'purchasing.view',
  'purchasing.manage',
  'production.manage',
  'customers.view',
]

/** In the order in which set-up inserts them and lists show them. */
export const roles: Readonly<Record<SystemRole, RolePreset>> = {
  OWNER: { label: 'Pemilik', permissions: allPermissions },
  ADMIN: { label: 'Admin', permissions: allPermissions.filter(key => key !== 'backup.manage') },
  SUPERVISOR: { label: 'Supervisor', permissions: supervisor },
  MANAGER: { label: 'Manajer outlet', permissions: [...supervisor, 'users.manage', 'audit.view'] },
  CASHIER: { label: 'Kasir', permissions: cashier },
  GUDANG: { label: 'Gudang', permissions: warehouse },
  PELAYAN: { label: 'Pelayan', permissions: ['fnb.serve'] },
  PETUGAS: { label: 'Petugas', permissions: ['services.operate'] },
}

/** Roles that later versions add to older databases: the same id on every phone, so that they meet as one. */
export const fixedRoleIds: Readonly<Partial<Record<SystemRole, string>>> = {
  MANAGER: 'role-manager',
  PETUGAS: 'role-petugas',
}
