/*
 * Turns a ledger row's type and stored note into a short label and a sentence. Notes are
 * recognised by the wording of imported constants, so a change to one of those also changes which
 * older rows are understood here. Both functions test the special notes first and fall back to
 * something more general.
 */
import { COD_SHORT_SUPPLY_NOTE } from '@/lib/sales/cod';
import { CHANGE_TO_CREDIT_NOTE_PREFIX, DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import {
  isStoreCreditAppliedDebit,
  SALE_CHARGE_PREFIXES,
  STORE_CREDIT_APPLIED_NOTE_PREFIX,
} from '@/lib/sales/sale-charge';
import { isVoidReversalNote, RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import { wordOf } from '@/lib/values/words';
import { chequeStatus } from './credit-balance';
import { isAddedToCreditNote, ownNoteOf } from './payment-notes';
import { ACCOUNT_COLLECT_NOTE_PREFIX } from './unsplit-payments';

// A ledger row in a person's words: its stored note is written for the rules that read it.

type Text = string | null | undefined;

const TYPE_LABELS = new Map([
  ['debit', 'Charge'],
  ['payment', 'Cash'],
  ['mobile_money', 'MoMo'],
  ['credit', 'Store credit'],
  ['adjustment', 'Adjustment'],
]);

/**
 * Cheques are settled first, by status alone. For other rows the note outranks the type: a debit
 * that used store credit reads "Store credit used" and not "Charge".
 */
export function getCreditTypeLabel(type: Text, chequeDetails?: unknown, notes?: Text): string {
  const kind = wordOf(type);
  if (kind === 'cheque') {
    const status = chequeStatus(chequeDetails) ?? 'pending';
    return status === 'pending' ? 'Cheque' : `Cheque (${status})`;
  }
  if (isStoreCreditAppliedDebit({ type: kind, notes })) return 'Store credit used';
  if (isVoidReversalNote(notes)) return 'Reversal';
  if (notes?.includes(RETURN_DEBT_REDUCTION_NOTE)) return 'Goods returned';
  if (notes?.includes(COD_SHORT_SUPPLY_NOTE)) return 'Short supplied';
  return TYPE_LABELS.get(kind) ?? 'Payment';
}

/**
 * The first match wins, so a prefix that begins like a longer one has to stand after it.
 */
const SENTENCES: readonly (readonly [prefix: string, sentence: string])[] = [
  [SALE_CHARGE_PREFIXES.on_account, 'Sold on account'],
  [SALE_CHARGE_PREFIXES.cod, 'To be paid on delivery'],
  [SALE_CHARGE_PREFIXES.cheque, 'To be paid by cheque'],
  [STORE_CREDIT_APPLIED_NOTE_PREFIX, 'Paid from store credit'],
  [CHANGE_TO_CREDIT_NOTE_PREFIX, 'Change kept as store credit'],
  [DEBT_CLEARED_NOTE_PREFIX, 'Paid toward earlier balance'],
  [RETURN_DEBT_REDUCTION_NOTE, 'Taken off the amount owed'],
];

/**
 * Takes the prefix and whatever follows up to the next space, wherever it occurs. The prefix is
 * read as part of a pattern, so special characters in it would change what matches.
 */
const REFERENCE_MARK = new RegExp(`${ACCOUNT_COLLECT_NOTE_PREFIX}\\S*`, 'gi');

/** Empty when the note says nothing to a person. */
export function formatCreditNotes(notes: Text, saleId?: Text, isFullyPaid = false): string {
  const note = wordOf(notes);
  // Stands apart from the list because its sentence depends on whether the sale is settled by now.
  if (note.startsWith(wordOf(SALE_CHARGE_PREFIXES.partial)))
    return isFullyPaid ? 'Part paid at checkout, since settled' : 'Left to pay after a part payment';
  if (isVoidReversalNote(notes)) return 'Reversed when the sale was voided';
  const sentence = SENTENCES.find(([prefix]) => note.startsWith(prefix.toLowerCase()))?.[1];
  if (sentence) return sentence;
  // What is left is a person's own text, once the reference and the sale's id are taken out. If
  // nothing remains, a note of added credit still gets its sentence.
  const own = ownNoteOf(notes?.replace(REFERENCE_MARK, ''));
  return (
    (saleId ? own.replaceAll(saleId, '').trim() : own) || (isAddedToCreditNote(notes) ? 'Added to store credit' : '')
  );
}
