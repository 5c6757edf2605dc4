/** The customer of an outlet who stands for everybody without an account. */
const WALK_IN_NAMES = ['walk-in customer', 'walk-in', 'walk-in / unassigned', 'unknown customer'];

export function isWalkInCustomerName(name: unknown): boolean {
  return typeof name === 'string' && WALK_IN_NAMES.includes(name.trim().toLowerCase());
}

export function isWalkInCustomer(customer: { is_default?: unknown; name?: unknown } | null | undefined): boolean {
  if (!customer) return false;
  return customer.is_default === true || Number(customer.is_default) === 1 || isWalkInCustomerName(customer.name);
}
