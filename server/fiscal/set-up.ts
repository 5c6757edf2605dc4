import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { asInput } from '../http/input';

/**
 * Keeps the set-up, and tells the outlet's devices through their settings what a receipt needs of it. e-VAT and taxes are
 * one switch: settings that name neither would be read as "on".
 */
export function saveFiscalSetUp(write: Writer, store: Store, changes: Row & { store_id: string }): Row {
  const setUp = write.put('fiscal_credentials', changes);
  const { fiscal_mode: _before, ...taxes } = asInput(store.get('store_settings', changes.store_id)?.tax_configuration);
  const fiscal_seller = { tin: setUp.tin ?? null, legal_name: setUp.legal_name ?? null };
  const tax_configuration = { ...taxes, fiscal_seller, ...(setUp.enabled === true && { fiscal_mode: setUp.mode }) };
  write.put('store_settings', { store_id: changes.store_id, tax_configuration });
  switchTaxes(write, store, changes.store_id, setUp.enabled === true);
  return setUp;
}

/** Tills go by the tax configuration of the settings before they look at the outlet's own row. */
export function switchTaxes(write: Writer, store: Store, storeId: string, isOn: boolean): void {
  const configuration = asInput(store.get('store_settings', storeId)?.tax_configuration);
  const tax_configuration = { ...configuration, taxes_enabled: isOn, tax_included: isOn };
  write.put('store_settings', { store_id: storeId, tax_configuration });
  write.put('stores', { id: storeId, tax_included: isOn });
}

/** The key never leaves the server. */
export function credentialsRecord({ security_key, ...shown }: Row): Row {
  return { ...shown, has_key: Boolean(security_key) };
}
