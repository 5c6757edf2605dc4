import { wordOf } from '@/lib/values/words';

// The marks that a settlement leaves in the note of its ledger row.

type Text = string | null | undefined;

export const PAYMENT_IDEMPOTENCY_NOTE_PREFIX = 'pay_key:';
export const ADDED_TO_CREDIT_NOTE = 'added_to_credit';
/** Only older records have it: store credit is now spent in a table of its own. */
export const USE_CREDIT_NOTE_PREFIX = 'use_credit:';
/** Of a row without a sale: what a paid order costs less since an edit is the customer's. */
export const ORDER_EDITED_NOTE = 'Order edited';

const joined = (...parts: Text[]) => parts.filter(Boolean).join(' · ');
const keyMark = (key: string) => PAYMENT_IDEMPOTENCY_NOTE_PREFIX + key.trim();

export const paymentIdempotencyNote = (key: string, userNotes?: Text): string =>
  joined(keyMark(key), userNotes?.trim());

export const addedToCreditNote = (key: Text, userNotes?: Text): string =>
  joined(ADDED_TO_CREDIT_NOTE, key?.trim() && keyMark(key), userNotes?.trim());

/** The whole key: "pay-1" is not the key of a note that carries "pay-12". */
export const noteCarriesPaymentKey = (notes: Text, key: string): boolean =>
  `${wordOf(notes)} `.includes(`${wordOf(keyMark(key))} `);

export const isUseCreditSettlementNote = (notes: Text): boolean => wordOf(notes).startsWith(USE_CREDIT_NOTE_PREFIX);

export const paidDebtNote = (notes: Text): string | null =>
  joined(...(notes ?? '').split(' · ').filter((part) => part !== ADDED_TO_CREDIT_NOTE)) || null;

export const isAddedToCreditNote = (notes: Text): boolean => wordOf(notes).startsWith(ADDED_TO_CREDIT_NOTE);

const MARKS = new RegExp(
  `^(${ADDED_TO_CREDIT_NOTE}|(${PAYMENT_IDEMPOTENCY_NOTE_PREFIX}|${USE_CREDIT_NOTE_PREFIX})\\S*)`,
  'i',
);

/** What a collection notes where the person wrote nothing. */
const UNWRITTEN = /^(payment|momo|cheque|cod) (recorded|collected) from (orders|outstanding)$/i;

/** What the person wrote, for receipts and statements. */
export const ownNoteOf = (notes: Text): string =>
  joined(...(notes ?? '').split('·').map((part) => part.trim().replace(MARKS, '').trim().replace(UNWRITTEN, '')));
