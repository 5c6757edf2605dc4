import { typedAmount } from '@/lib/money';

// Many prices changed at once: how much a session holds, and what its cells mean.

export const SESSION_MAX_PRODUCTS = 1000;
export const SESSION_MAX_ROWS = 5000;
export const REQUEST_MAX_PRODUCTS = 200;
export const REQUEST_MAX_ROWS = 500;
/** The largest price that the books hold. */
export const MAX_PRICE_CENTS = 2_147_483_647;

/** How many products a link into the price update carries, and how many rows a price book's drafts hold. */
export const PRICE_UPDATE_MAX_PRODUCTS = 200;
export const PRICE_UPDATE_MAX_ROWS = 500;

export type MoneyCellState = 'unchanged' | 'invalid' | 'dirty';

/** The amount that a text begins with, in cents. */
export function parseMoneyToCents(text: string): number | null {
  const amount = typedAmount(text);
  return Number.isFinite(amount) && amount >= 0 ? Math.round(amount * 100) + 0 : null;
}

/** "12.50"; nothing for what is no amount. */
export const formatCents = (cents: number | string | null | undefined): string =>
  cents === null || cents === undefined || !Number.isFinite(Number(cents)) ? '' : (Number(cents) / 100).toFixed(2);

/** A blank cell leaves the saved price alone. */
export function classifyMoneyCell(text: string, savedCents?: number | null): MoneyCellState {
  if (!text.trim()) return 'unchanged';
  const cents = parseMoneyToCents(text);
  if (cents === null) return 'invalid';
  return savedCents === null || savedCents === undefined || cents !== Number(savedCents) ? 'dirty' : 'unchanged';
}

export const draftCents = (text: string): number | undefined => parseMoneyToCents(text) ?? undefined;
