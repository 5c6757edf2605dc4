/*
 * Holds the rules and the wording for clearing an outlet's products: the role it takes, the typed
 * name that confirms it, and what is said of outlets that share the catalog.
 */
import { type GateRole, isCatalogWriterRole } from '@/lib/permissions/roles';

/** Who may clear an outlet's products. */
export const canResetOutletProducts = (role: GateRole): boolean => isCatalogWriterRole(role);

const plain = (name: string) => name.trim().replaceAll(/\s+/g, ' ').toLowerCase();

/**
 * A blank text never confirms, even if the outlet's own name is blank. Case and runs of spaces
 * don't count: ' main   SHOP ' confirms 'Main Shop'.
 */
export const outletNameConfirmed = (typed: string, outletName: string): boolean =>
  plain(typed) !== '' && plain(typed) === plain(outletName);

export const RESET_MODE_LABELS = {
  unlist_all: 'Turn off everything at this outlet (keep the catalog)',
  new_catalog: 'Move this outlet to a new empty catalog',
} as const;

export function sharingOutletsLine(others: readonly { name: string }[]): string {
  if (others.length === 0) return 'No other outlet uses this catalog.';
  const names = others.map(({ name }) => name).join(', ');
  const who = others.length === 1 ? '1 other outlet shares' : `${others.length} other outlets share`;
  return `${who} this catalog (${names}). They are not changed.`;
}

export const productCountLabel = (count: number): string => `${count} ${count === 1 ? 'product' : 'products'}`;
