/*
 * Tells from what the device holds which fiscal mode and seller an outlet has, whether Ghana's
 * e-VAT is on for it, and whether live invoicing is hidden in this installation. Database reads go
 * through one helper that turns a failure into null, so a lookup moves on to its next source. A
 * mode found in the database is also put in memory and in secure storage, to be used when the
 * database has none.
 */
import { API_BASE_URL } from '@/constants/api';
import { BUILD_ENVIRONMENT, PRODUCTION_API_URL } from '@/constants/deployment';
import { withLocalDb } from '@/db';
import type { StoreRow } from '@/db/schema/rows';
import { secureStorage } from '@/lib/access/secure-storage';
import { isDevEnvironment } from '@/lib/diagnostics/version-label';
import {
  type FiscalMode,
  type FiscalSeller,
  fiscalModeFromTaxConfiguration,
  fiscalSellerFromTaxConfiguration,
  normalizeFiscalMode,
} from '@/lib/fiscal/mode';
import { isGhanaCountry, resolveOutletCountryCode } from '@/lib/tax';

// None of these fails: a receipt is printed whatever is known of its outlet.

type OutletCountry = Parameters<typeof resolveOutletCountryCode>[0];

/**
 * Spares a read of secure storage, and still holds the mode for this run if writing there has
 * failed.
 */
const knownModes = new Map<string, FiscalMode>();
const modeKey = (storeId: string) => `fiscal_mode:${storeId}`;

const firstRow = <Row>(sql: string, storeId: string) =>
  withLocalDb((db) => db.getFirstAsync<Row>(sql, [storeId])).catch(() => null);

async function taxConfigurationOf(storeId: string): Promise<unknown> {
  const sql = 'SELECT tax_configuration FROM store_settings WHERE store_id = ?';
  return (await firstRow<{ tax_configuration: string | null }>(sql, storeId))?.tax_configuration;
}

/**
 * Rows without a mode are skipped, so a newer one of these doesn't hide the last mode known.
 */
async function modeOfNewestEvent(storeId: string): Promise<FiscalMode | null> {
  const sql = `SELECT mode FROM fiscal_events WHERE store_id = ? AND deleted_at IS NULL AND mode <> ''
               ORDER BY updated_at DESC LIMIT 1`;
  return normalizeFiscalMode((await firstRow<{ mode: string }>(sql, storeId))?.mode);
}

export async function cacheOutletFiscalMode(storeId: string, given: unknown): Promise<void> {
  const mode = normalizeFiscalMode(given);
  // An unknown value leaves the remembered mode as it was instead of clearing it.
  if (!mode) return;
  knownModes.set(storeId, mode);
  await secureStorage.setItem(modeKey(storeId), mode).catch(() => {});
}

/** What the database says holds. What was remembered serves only while it says nothing. */
export async function getOutletFiscalMode(storeId: string): Promise<FiscalMode | null> {
  // The settings win over the events, which are read only if the settings name no mode.
  const stored =
    fiscalModeFromTaxConfiguration(await taxConfigurationOf(storeId)) ?? (await modeOfNewestEvent(storeId));
  if (stored) {
    await cacheOutletFiscalMode(storeId, stored);
    return stored;
  }
  const remembered = knownModes.get(storeId) ?? normalizeFiscalMode(await secureStorage.getItem(modeKey(storeId)));
  if (remembered) knownModes.set(storeId, remembered);
  return remembered;
}

export const getOutletFiscalSeller = async (storeId: string): Promise<FiscalSeller | null> =>
  fiscalSellerFromTaxConfiguration(await taxConfigurationOf(storeId));

async function storedCountryOf(storeId: string): Promise<string> {
  const row = await firstRow<StoreRow>('SELECT * FROM stores WHERE id = ?', storeId);
  return resolveOutletCountryCode({
    countryCode: row?.country_code,
    storeCode: row?.store_code,
    currencyCode: row?.currency_code,
  });
}

/** On for an outlet in Ghana whose synced settings name a mode. */
export async function isGhanaEvatOn(storeId: string, country?: string | OutletCountry | null): Promise<boolean> {
  // A string is taken as a country code, an object as it is, and null or nothing as no hint at
  // all.
  const given = resolveOutletCountryCode(typeof country === 'string' ? { countryCode: country } : (country ?? {}));
  // The outlet's own row is read only if the caller's hint gives no country.
  if (!isGhanaCountry(given || (await storedCountryOf(storeId)))) return false;
  // Only the settings count here. A mode remembered, or found on an event, doesn't switch e-VAT
  // on.
  return fiscalModeFromTaxConfiguration(await taxConfigurationOf(storeId)) !== null;
}

/** A test installation must never send real invoices. */
export function isFiscalLiveHidden(): boolean {
  const server = API_BASE_URL.toLowerCase();
  // A development environment or a local server hides it even in a production build.
  if (isDevEnvironment() || /localhost|127\.0\.0\.1/.test(server)) return true;
  const isProductionBuild = ['production', 'prod'].includes(BUILD_ENVIRONMENT.trim().toLowerCase());
  // Either a production build or the production server is enough to show it. The scheme is cut
  // off, so that the comparison rests on the rest of the address.
  return !isProductionBuild && !server.includes(PRODUCTION_API_URL.toLowerCase().replace(/^\w+:\/\//, ''));
}
