/*
 * Removes personal data from local rows before they leave in a report. Whole columns go by name,
 * JSON columns are filtered key by key at every level, and notes survive only if they hold a
 * phrase that the application writes. Other columns pass unchanged, so a new column with personal
 * data must be added to a list here.
 */
import { EMAIL } from '@/lib/diagnostics/redaction';
import {
  ADDED_TO_CREDIT_NOTE,
  PAYMENT_IDEMPOTENCY_NOTE_PREFIX,
  USE_CREDIT_NOTE_PREFIX,
} from '@/lib/receivables/payment-notes';
import { ACCOUNT_COLLECT_NOTE_PREFIX } from '@/lib/receivables/unsplit-payments';
import { CHANGE_TO_CREDIT_NOTE_PREFIX, DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX, STORE_CREDIT_APPLIED_NOTE_PREFIX } from '@/lib/sales/sale-charge';
import { isRecord } from '@/lib/values/guards';

export type Row = Record<string, unknown>;

const REDACTED_LOCAL_COLUMNS = new Set(
  `email phone address town latitude longitude payment_ref logo_url banner_image_url placeholder_image_url address_line1
   address_line2 city state_province postal_code push_token outbox_author_token payload password passcode pin token
   card_number cvv`.split(/\s+/),
);
const JSON_COLUMNS = ['metadata', 'source', 'cheque_details', 'tax_breakdown'];
/**
 * Matches parts of words too: "shipping" contains "pin", so that key is dropped.
 */
const SENSITIVE_JSON_KEY_WORDS =
  /name|phone|email|address|note|token|pin|passcode|password|card|cvv|account_number|drawer|signature|photo|image/i;
/**
 * Exempts the key only: "bank_name" would fall to "name" otherwise. Its value is still filtered
 * inside.
 */
const JSON_KEY_ALLOW_LIST = ['cheque_number', 'bank_name', 'status', 'status_history'];

/** A note with one of these was written by the application, and rules read it. */
const LEDGER_NOTE_KEEP_MARKERS = [
  STORE_CREDIT_APPLIED_NOTE_PREFIX,
  LEGACY_PARTIAL_PAYMENT_NOTE_PREFIX,
  CHANGE_TO_CREDIT_NOTE_PREFIX,
  DEBT_CLEARED_NOTE_PREFIX,
  ACCOUNT_COLLECT_NOTE_PREFIX,
  PAYMENT_IDEMPOTENCY_NOTE_PREFIX,
  USE_CREDIT_NOTE_PREFIX,
  ADDED_TO_CREDIT_NOTE,
  'payment recorded from outstanding',
  'momo recorded from outstanding',
  'cheque recorded from outstanding',
  'cod collected from outstanding',
  'cheque tender ',
  'cheque sale ',
  'credit sale',
  'order cancelled:',
  'return:',
  'void reversal of ',
  'compensate rejected return',
  '[rejected:',
].map((marker) => marker.toLowerCase());

/**
 * Takes "024 123 4567" and "+233241234567". Digits that follow a letter, a digit, an underscore or
 * a hyphen are left, so references keep their numbers.
 */
const PHONE_NUMBER = /(?<![\w-])(\+?233|0)\s?\d{2}\s?\d{3}\s?\d{4}(?!\d)/g;

export function sanitizeLedgerNote(note: unknown): string | null {
  if (note == null) return null;
  const text = String(note).trim();
  // A marker counts anywhere in the text, in any case. Blank text skips this test and stays empty.
  if (text && !LEDGER_NOTE_KEEP_MARKERS.some((marker) => text.toLowerCase().includes(marker)))
    return '[free text removed]';
  // The cut comes last; made earlier, it could split a number so that the pattern no longer finds
  // it.
  return text.replace(EMAIL, '[email removed]').replace(PHONE_NUMBER, '[number removed]').slice(0, 300);
}

/**
 * Depth starts at 0, and anything below level 8 becomes null. Lists keep their first 50 items.
 */
function walk(value: unknown, depth: number): unknown {
  if (value == null || depth > 8) return null;
  if (Array.isArray(value)) return value.slice(0, 50).map((item) => walk(item, depth + 1));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value)
      .filter(([key]) => JSON_KEY_ALLOW_LIST.includes(key) || !SENSITIVE_JSON_KEY_WORDS.test(key))
      .map(([key, inner]) => [key, walk(inner, depth + 1)]),
  );
}

/** In the form it came in: JSON text stays text. */
export function sanitizeJsonColumn(value: unknown, depth = 0): unknown {
  if (typeof value !== 'string') return walk(value, depth);
  try {
    return JSON.stringify(walk(JSON.parse(value), depth));
  } catch {
    // Text that doesn't parse can't be filtered by key, so none of it is kept.
    return null;
  }
}

export const sanitizeLocalRow = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row)
      .filter(([column]) => !REDACTED_LOCAL_COLUMNS.has(column))
      .map(([column, value]) => {
        if (column === 'notes') return [column, sanitizeLedgerNote(value)];
        return [column, JSON_COLUMNS.includes(column) ? sanitizeJsonColumn(value) : value];
      }),
  );
