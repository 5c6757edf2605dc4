import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';

/** In the simulator nothing reaches GRA; the sandbox is GRA's test service. */
export const FISCAL_MODES = ['simulator', 'sandbox', 'live'] as const;

export type FiscalMode = (typeof FISCAL_MODES)[number];

/** The business as GRA knows it. */
export interface FiscalSeller {
  tin: string | null;
  legalName: string | null;
}

export function normalizeFiscalMode(value: unknown): FiscalMode | null {
  const word = String(value ?? '').toLowerCase();
  return FISCAL_MODES.find((mode) => mode === word) ?? null;
}

export const fiscalModeFromTaxConfiguration = (config: unknown): FiscalMode | null =>
  normalizeFiscalMode(readRecord(config)?.fiscal_mode);

export function fiscalSellerFromTaxConfiguration(config: unknown): FiscalSeller | null {
  const seller = readRecord(config)?.fiscal_seller;
  if (!isRecord(seller)) return null;
  const tin = String(seller.tin ?? '').trim() || null;
  const legalName = String(seller.legal_name ?? '').trim() || null;
  return tin || legalName ? { tin, legalName } : null;
}
