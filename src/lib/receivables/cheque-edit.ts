/*
 * Turns a stored cheque into form values, checks what the form sends back, and builds the
 * corrected details with a record of what changed. Dates are cut to their day both when shown and
 * when compared, so a stored timestamp doesn't count as an edit. validateChequeDetailEditInput has
 * to run before applyChequeDetailEdit, which takes its values unchecked and throws when nothing
 * differs.
 */
import { signedCents } from '@/lib/sales/cents';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import { type ChequeActor, type ChequeChange, type ChequeDetails, signedBy } from './cheque-details';

// Correcting what was copied from a cheque.

export const CHEQUE_IDENTITY_FIELDS = ['cheque_number', 'bank_code', 'cheque_date', 'due_date'] as const;

type IdentityField = (typeof CHEQUE_IDENTITY_FIELDS)[number];
type MaybeDetails = ChequeDetails | null | undefined;

/**
 * Built from CHEQUE_IDENTITY_FIELDS: a field added there must also be filled in by the validator,
 * or this type no longer fits.
 */
export type ChequeDetailValues = Record<IdentityField, string> & { amount_cents: number };

export interface ChequeDetailInput {
  chequeNumber: string;
  bankCode: string;
  chequeDate: string;
  dueDate: string;
  amountCents: number;
}

/** What the form shows of a cheque. */
export const chequeDetailInputOf = (details: MaybeDetails, rowAmountCents: unknown): ChequeDetailInput => ({
  chequeNumber: trimmedText(details?.cheque_number) ?? '',
  bankCode: trimmedText(details?.bank_code) ?? '',
  chequeDate: dayOf(details?.cheque_date),
  dueDate: dayOf(details?.due_date),
  amountCents: chequeFaceCents(details, rowAmountCents),
});

const FIELD_LABELS = new Map([
  ['cheque_number', 'Cheque no.'],
  ['bank_code', 'Bank'],
  ['cheque_date', 'Cheque date'],
  ['due_date', 'Due date'],
  ['amount_cents', 'Amount'],
]);

export const chequeDetailEditFieldLabel = (field: string): string => FIELD_LABELS.get(field) ?? field;

/**
 * Open at the end, so a timestamp matches by its day.
 */
const DAY = /^\d{4}-\d{2}-\d{2}/;

/**
 * Text that doesn't start with a day comes back as it is, so the form can show it and firstFault
 * can turn it down.
 */
function dayOf(value: unknown): string {
  const text = trimmedText(value) ?? '';
  return DAY.exec(text)?.[0] ?? text;
}

export function validateChequeDetailEditInput(
  input: ChequeDetailInput,
): { ok: true; value: ChequeDetailValues } | { ok: false; message: string } {
  const value = {
    cheque_number: input.chequeNumber.trim(),
    bank_code: input.bankCode.trim(),
    cheque_date: dayOf(input.chequeDate),
    due_date: dayOf(input.dueDate),
    amount_cents: signedCents(input.amountCents),
  };
  const message = firstFault(value);
  return message ? { ok: false, message } : { ok: true, value };
}

/**
 * The first failing check gives the message, so the date comparison runs only once both dates have
 * the right shape.
 */
function firstFault(value: ChequeDetailValues): string | null {
  if (!value.cheque_number) return 'Enter the cheque number';
  if (!value.bank_code) return 'Select a bank';
  if (!DAY.test(value.cheque_date)) return 'Select the cheque date';
  if (!DAY.test(value.due_date)) return 'Select the due date';
  // Year, month and day in fixed widths sort as text. The same day passes.
  if (value.due_date < value.cheque_date) return 'The due date cannot be before the cheque date';
  return value.amount_cents > 0 ? null : 'Enter the amount on the cheque';
}

export function chequeIdentityChanges(before: MaybeDetails, after: MaybeDetails): ChequeChange[] {
  const read = (details: MaybeDetails, field: IdentityField) =>
    field.endsWith('_date') ? dayOf(details?.[field]) || null : trimmedText(details?.[field]);
  // Letter case doesn't count: "ab12" to "AB12" is no change.
  return CHEQUE_IDENTITY_FIELDS.map((field) => ({ field, from: read(before, field), to: read(after, field) })).filter(
    ({ from, to }) => from?.toLowerCase() !== to?.toLowerCase(),
  );
}

const faceOf = (cents: unknown) => Math.abs(signedCents(cents));

/**
 * A face of 0 counts as missing: no details and a row of -12500 give 12500.
 */
export const chequeFaceCents = (details: MaybeDetails, rowAmountCents: unknown): number =>
  faceOf(details?.amount_cents) || faceOf(rowAmountCents);

/**
 * Keeps the row's side of the ledger: a row of -5000 with a face of 7500 gives -7500. Subtracting
 * from 0 avoids a negative zero.
 */
export const signedChequeLedgerAmount = (rowAmountCents: unknown, faceCents: number): number =>
  signedCents(rowAmountCents) > 0 ? faceOf(faceCents) : 0 - faceOf(faceCents);

export function applyChequeDetailEdit(
  details: MaybeDetails,
  value: ChequeDetailValues,
  actor: ChequeActor,
  at: string,
  previousFaceCents = details?.amount_cents,
): ChequeDetails {
  // Signs are dropped first, so -5000 against 5000 is no change. Without a previous face, the
  // change is logged as coming from null.
  const [oldFace, newFace] = [faceOf(previousFaceCents), faceOf(value.amount_cents)];
  const changes = chequeIdentityChanges(details, value);
  if (oldFace !== newFace) {
    changes.push({ field: 'amount_cents', from: oldFace ? String(oldFace) : null, to: String(newFace) });
  }
  if (changes.length === 0) throw new Error('Nothing on this cheque was changed.');
  const edits = Array.isArray(details?.edit_history) ? details.edit_history : [];
  // The order matters: the spread keeps fields the form doesn't know, the new values replace the
  // old, and the history grows by one entry in a new array.
  return { ...details, ...value, amount_cents: newFace, edit_history: [...edits, { ...signedBy(actor, at), changes }] };
}

/** A sale's own notes, with its copy of the cheque brought up to date. */
export const withChequeDetailsSnapshot = (notes: unknown, details: ChequeDetails): string =>
  JSON.stringify({ ...readRecord(notes), cheque_details: details, chequeDetails: details });
