/*
 * Reads an outlet's tax columns from its stores row and tax_configuration from its settings row,
 * and has resolveStoreTaxConfig make one config of them.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { resolveStoreTaxConfig, type StoreTaxConfig, type StoreTaxSettings } from '@/lib/tax';

export const STORE_TAX_TABLES = ['stores', 'store_settings'] as const;

/** How the outlet taxes. With `db` it is read in the caller's transaction. */
export async function loadStoreTaxConfig(storeId: string, db?: ReadDb): Promise<StoreTaxConfig> {
  if (!db) return withLocalDb((own) => loadStoreTaxConfig(storeId, own));
  // The LEFT JOIN keeps an outlet without a settings row; its tax_configuration is null then.
  const settings = await db.getFirstAsync<StoreTaxSettings>(
    `SELECT s.tax_rate, s.tax_included, s.country_code, s.store_code, s.currency_code, ss.tax_configuration
     FROM stores s LEFT JOIN store_settings ss ON ss.store_id = s.id WHERE s.id = ?`,
    [storeId],
  );
  return resolveStoreTaxConfig(settings ?? {});
}
