/** The customer of an outlet who stands for everybody without an account. */
const WALK_IN_NAMES = ['walk-in customer', 'walk-in', 'walk-in / unassigned', 'unknown customer'];

export function isWalkInCustomerName(name: unknown): boolean {
  return typeof name === 'string' && WALK_IN_NAMES.includes(name.trim().toLowerCase());
}

export function isWalkInCustomer(customer: { is_default?: unknown; name?: unknown } | null | undefined): boolean {
  if (!customer) return false;
  return customer.is_default === true || Number(customer.is_default) === 1 || isWalkInCustomerName(customer.name);
}

/** The one name that an outlet's own walk-in customer bears. */
export const DEFAULT_CUSTOMER_NAME = 'Walk-in Customer';

interface WalkInCandidate {
  id: string;
  is_default: number | null;
  is_active: number | null;
  deleted_at: string | null;
  created_at: string | null;
}

/** The one to keep comes first. Only what every till knows alike decides, so that two tills keep the same one. */
export function rankDefaultCustomers<Row extends WalkInCandidate>(rows: readonly Row[]): Row[] {
  const standing = (row: Row) => (row.deleted_at ? 4 : 0) + (row.is_default ? 0 : 2) + (row.is_active ? 0 : 1);
  const born = (row: Row) => Date.parse(row.created_at ?? '') || 0;
  return [...rows].sort((a, b) => standing(a) - standing(b) || born(a) - born(b) || (a.id < b.id ? -1 : 1));
}
