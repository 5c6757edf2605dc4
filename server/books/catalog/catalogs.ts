import { randomUUID } from 'node:crypto';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

export const catalogsOf = (store: Store, merchantId: string): Row[] =>
  store.all('catalogs').filter((row) => row.merchant_id === merchantId && !row.deleted_at);

/** The catalog of outlets that name none. Until one is marked it is the oldest. */
export function defaultCatalogOf(store: Store, merchantId: string): Row | undefined {
  const inUse = catalogsOf(store, merchantId).filter((row) => row.is_active !== false);
  return inUse.find((row) => row.is_default) ?? inUse[0];
}

export const outletsOfMerchant = (store: Store, merchantId: string): StoreRow[] =>
  store.all('stores').filter((row) => row.merchant_id === merchantId && !row.deleted_at);

export const outletsWithCatalog = (store: Store, catalogId: unknown): StoreRow[] =>
  store.all('stores').filter((row) => row.catalog_id === catalogId && !row.deleted_at);

/** That of the outlets which sell from it, or of the organisation's first one where none does. */
export const currencyOfCatalog = (store: Store, merchantId: unknown, catalogId: unknown): string | null =>
  (outletsWithCatalog(store, catalogId)[0] ?? outletsOfMerchant(store, String(merchantId))[0])?.currency_code ?? null;

export function addCatalog(
  write: Writer,
  catalog: { merchantId: string; name: string; code?: string | null },
  newId: () => string = randomUUID,
): Row {
  const { merchantId, name, code = null } = catalog;
  return write.put('catalogs', { id: newId(), merchant_id: merchantId, name, code, is_active: true });
}

/**
 * What a new outlet begins with, where nobody chooses. Prices stand in a catalog without their money: 500 francs would be
 * 500 cedis at an outlet in Accra, which gets a catalog of its own.
 */
export function firstCatalogOf(write: Writer, store: Store, merchantId: string, outlet: Row): string {
  const { name, currency_code = 'GHS' } = outlet;
  const usual = defaultCatalogOf(store, merchantId);
  const inUse = catalogsOf(store, merchantId).filter((row) => row.is_active !== false);
  const fitting = [...(usual ? [usual] : []), ...inUse].find((catalog) => {
    const currency = currencyOfCatalog(store, merchantId, catalog.id);
    return (currency ?? currency_code) === currency_code;
  });
  return String((fitting ?? addCatalog(write, { merchantId, name: usual ? String(name) : 'Main catalogue' })).id);
}

export function makeDefaultCatalog(write: Writer, store: Store, catalog: Row): void {
  for (const { id, is_default } of catalogsOf(store, String(catalog.merchant_id))) {
    if (Boolean(is_default) !== (id === catalog.id)) write.put('catalogs', { id, is_default: id === catalog.id });
  }
}
