/*
 * Turns an outlet's row and the configuration inside it into one answer about its tax. The on/off
 * flag and the country come first, because together they decide whether the Ghana defaults stand
 * in for missing components. The rate then comes from the components if there are any, else from
 * the bare rate.
 */
import { readRecord } from '@/lib/values/server-row';
import {
  bareRatePercent,
  effectiveRateFromComponents,
  GHANA_DEFAULT_TAX_COMPONENTS,
  getEnabledComponents,
  readTaxComponents,
  type TaxComponent,
} from './components';
import { isGhanaCountry, resolveOutletCountryCode } from './outlet-country';

export interface StoreTaxConfig {
  /** A fraction. */
  taxRate: number;
  taxEnabled: boolean;
  /** May hold components that are switched off. */
  components: TaxComponent[];
  jurisdiction: string | null;
}

/** The outlet's row, with the configuration from its settings. */
export interface StoreTaxSettings {
  tax_configuration?: unknown;
  tax_included?: number | boolean | null;
  tax_rate?: number | string | null;
  country_code?: string | null;
  store_code?: string | null;
  currency_code?: string | null;
}

export function resolveStoreTaxConfig(settings: StoreTaxSettings): StoreTaxConfig {
  const config = readRecord(settings.tax_configuration) ?? {};
  const flags = [config.taxes_enabled, config.tax_included];
  // A `true` in either flag beats a `false` in the other. The column decides only when neither
  // flag is a boolean, and a missing column counts as on.
  const isOn = flags.includes(true) || (!flags.includes(false) && Number(settings.tax_included ?? 1) !== 0);
  const jurisdiction = typeof config.jurisdiction === 'string' ? config.jurisdiction : '';
  const country = resolveOutletCountryCode({
    countryCode: settings.country_code || jurisdiction,
    storeCode: settings.store_code,
    currencyCode: settings.currency_code,
  });

  const configured = readTaxComponents(config.components).map(({ cents: _none, ...component }) => component);
  const takesDefaults = isOn && getEnabledComponents(configured).length === 0 && isGhanaCountry(country);
  // Copies, so that a caller who changes a component doesn't change the shared defaults.
  const components = takesDefaults ? GHANA_DEFAULT_TAX_COMPONENTS.map((component) => ({ ...component })) : configured;
  // Components that are all switched off still keep the bare rate out: outside Ghana they give 0
  // even beside a `tax_rate` of 15.
  const taxRate =
    components.length > 0
      ? effectiveRateFromComponents(components)
      : bareRatePercent(settings.tax_rate ?? config.default_tax_rate) / 100;
  return { taxRate, taxEnabled: isOn && taxRate > 0, components, jurisdiction: jurisdiction || country || null };
}
