import { withLocalDb } from '@/db';

/** What the outlet's settings add to its own row for `resolveStoreTaxConfig`. */
export function readOutletTaxSettings(storeId: string) {
  return withLocalDb((db) =>
    db.getFirstAsync<{ tax_configuration: string | null }>(
      'SELECT tax_configuration FROM store_settings WHERE store_id = ?',
      [storeId],
    ),
  );
}
