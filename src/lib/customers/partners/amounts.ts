import { formatCurrency, unformatMoney, ungroupedFrancs } from '@/lib/money';

export const formatPartnerMoney = (cents: number | null | undefined, currency?: string | null): string =>
  typeof cents === 'number' && Number.isFinite(cents) ? formatCurrency(cents, currency) : '—';

/** For a field that takes whole amounts; empty for nothing. */
export function formatMajorUnitsFromCents(cents: number | null | undefined): string {
  const whole = Math.trunc(Number(cents ?? 0));
  return whole > 0 ? String(Math.round(whole / 100)) : '';
}

/** Null for what is no whole amount. Among whole ones “10.000” is ten thousand in any money. */
export function parseMajorUnitsToCents(text: string): number | null {
  const amount = Number(unformatMoney(ungroupedFrancs(text, 'XOF')));
  return Number.isSafeInteger(amount * 100) && Number.isInteger(amount) && amount >= 0 ? amount * 100 : null;
}

/** What was typed, or what is stored where the field still says what it was filled with: that is rounded. */
export function editedMinimumOrderCents(text: string, storedCents: number | null | undefined): number | null {
  const isUntouched = text.trim() === formatMajorUnitsFromCents(storedCents);
  return isUntouched ? Math.max(0, storedCents ?? 0) : parseMajorUnitsToCents(text);
}
