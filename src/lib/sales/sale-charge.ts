/*
 * Writes the notes of a sale's debits and recognizes them again when ledger rows are read. The
 * text is the link between the two sides, so both use the same prefixes. Rows written under a
 * prefix stop matching once it is reworded.
 */
import { sumCents, wholeCents } from './cents';

// Notes by which the customer's ledger tells what a sale itself put on the account.

/** What a ledger row is read for. */
export interface ChargeRow {
  type?: unknown;
  amount_cents?: unknown;
  notes?: unknown;
}

export const SALE_CHARGE_PREFIXES = {
  on_account: 'On account sale',
  cod: 'Cash on delivery sale',
  partial: 'Partial payment for transaction',
  cheque: 'Cheque sale',
} as const;

export type SaleChargeKind = keyof typeof SALE_CHARGE_PREFIXES;

export const saleChargeNote = (kind: SaleChargeKind, saleId: string): string =>
  `${SALE_CHARGE_PREFIXES[kind]} ${saleId}`;

/**
 * Methods not listed here, such as cash, and a missing method get the 'partial' note.
 */
const KIND_OF_METHOD: Readonly<Record<string, SaleChargeKind>> = {
  on_account: 'on_account',
  'on-account': 'on_account',
  account: 'on_account',
  cod: 'cod',
  cash_on_delivery: 'cod',
  cheque: 'cheque',
  check: 'cheque',
};

/** The note of a debt that is left on a sale, by how the sale was paid. */
export function debtNoteOfSale(paymentMethod: string | null | undefined, saleId: string): string {
  return saleChargeNote(KIND_OF_METHOD[(paymentMethod ?? '').trim().toLowerCase()] ?? 'partial', saleId);
}

export const STORE_CREDIT_APPLIED_NOTE_PREFIX = 'Store credit applied to sale';
export const storeCreditAppliedNote = (saleId: string): string => `${STORE_CREDIT_APPLIED_NOTE_PREFIX} ${saleId}`;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
/**
 * Notes are compared trimmed and in lower case; one that isn't text becomes '' and matches no
 * prefix.
 */
const noteOf = (row: ChargeRow) => textOf(row.notes).trim().toLowerCase();

/** Store credit that was spent on a sale. */
export function isStoreCreditAppliedDebit(row: ChargeRow | null | undefined): boolean {
  return row?.type === 'debit' && noteOf(row).startsWith(STORE_CREDIT_APPLIED_NOTE_PREFIX.toLowerCase());
}

export const storeCreditLinkedCents = (rows: readonly ChargeRow[] | null | undefined): number =>
  sumCents((rows ?? []).filter(isStoreCreditAppliedDebit), (row) => wholeCents(row.amount_cents));

export function isOriginalSaleCharge(row: ChargeRow): boolean {
  // An amount that is zero, negative or no number is not a charge.
  if (row.type !== 'debit' || !(Number(row.amount_cents) > 0)) return false;
  const note = noteOf(row);
  // A prefix must be the whole note or be followed by a space: 'Cheque sale s1' matches, 'Cheque
  // sales' doesn't.
  const prefixes = Object.values(SALE_CHARGE_PREFIXES).map((prefix) => prefix.toLowerCase());
  return isStoreCreditAppliedDebit(row) || prefixes.some((prefix) => note === prefix || note.startsWith(`${prefix} `));
}

export const LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX = SALE_CHARGE_PREFIXES.partial;

/**
 * Here the type may be in any case but the note must match the prefix's capitals, the reverse of
 * isOriginalSaleCharge. The amount isn't looked at.
 */
export function isLegacyPartialPaymentDebit(row: ChargeRow): boolean {
  const isDebit = textOf(row.type).trim().toLowerCase() === 'debit';
  return isDebit && textOf(row.notes).trim().startsWith(LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX);
}
