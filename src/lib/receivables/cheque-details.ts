import { signedCents } from '@/lib/sales/cents';
import { isRecord } from '@/lib/values/guards';
import { filledText, jsonText, readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { CHEQUE_BANK_OTHER_CODE } from './cheque-banks';
import { chequeAffectsBalance, chequeStatus, type LedgerAmount } from './credit-balance';

// The record that a cheque's ledger row carries, and the way of a cheque from the counter to the bank's answer. Every
// step copies the whole record, so that keys which only the server knows survive it.

export { chequeAffectsBalance, chequeStatus };

export type ChequeStatus = 'pending' | 'deposited' | 'cleared' | 'bounced' | 'cancelled';

export type ChequeStatusEntry = {
  status: string;
  at: string;
  by_user_id?: string | null;
  by_name?: string | null;
  /** Only where a bounced cheque was presented again. */
  represent_attempt_id?: string;
};

export type ChequeChange = { field: string; from: string | null; to: string | null };

type Signed = { at: string; by_user_id: string | null; by_name: string | null };

export type ChequeDetails = {
  cheque_number?: string;
  /** The face amount, always above 0; the ledger row has the sign. */
  amount_cents?: number;
  bank_code?: string;
  photo_url?: string | null;
  status?: string;
  received_at?: string;
  cheque_date?: string;
  due_date?: string;
  /** Where it was taken for a sale after its checkout. */
  for_sale_id?: string;
  /** That sale, or the one at whose checkout it was taken, was an order which nobody had handed over yet. */
  for_unfinished_order?: boolean;
  /** Oldest first. */
  status_history?: ChequeStatusEntry[];
  deposited_at?: string | null;
  cleared_at?: string | null;
  bounced_at?: string | null;
  cancelled_at?: string | null;
  cancel_reason?: string;
  cancelled_by_user_id?: string | null;
  cancelled_by_name?: string | null;
  edit_history?: (Signed & { changes: ChequeChange[] })[];
  delete_audit?: Signed;
};

type MaybeDetails = ChequeDetails | null | undefined;

export interface SaleOfCheque {
  id: string | null;
  /** Then the cheque pays it first, also when it has been handed over since. */
  wasToCome: boolean;
}

export interface ChequeActor {
  userId?: string | null;
  displayName?: string | null;
}

export const CHEQUE_CLEARANCE_REFUSED_ALLOCATION_NOTE = 'The server declined clearance for this cheque attempt.';
export const DUPLICATE_CHEQUE_MESSAGE = 'This cheque number is already recorded for this bank at this outlet.';
/** It was taken while the till thought that the other sale was undone, or that nobody had it yet. */
export const CHEQUE_TAKEN_TWICE_ADVICE =
  'One cheque pays once, and it stands with another sale. If that one was wrong, void it and send this again. If it was right, cancel this cheque under “Cheques” and take the money another way.';
export const CHEQUE_REASON_REQUIRED_MESSAGE = 'A reason is required to cancel this cheque.';
const CHEQUE_NOT_ISSUED_MESSAGE = 'Only an issued cheque can be cancelled.';

export const parseChequeDetails = (value: unknown): ChequeDetails | null => readRecord(value);

/** The sale for which it was taken, at the checkout or later. */
export const saleOfCheque = (checkoutSaleId: string | null, details: MaybeDetails): SaleOfCheque => ({
  id: checkoutSaleId ?? details?.for_sale_id ?? null,
  wasToCome: details?.for_unfinished_order === true,
});

export const serializeChequeDetails = (value: unknown): string | null => jsonText(value) || null;

export const signedBy = (actor: ChequeActor | null | undefined, at: string): Signed => ({
  at,
  by_user_id: actor?.userId ?? null,
  by_name: actor?.displayName ?? null,
});

const FINISHED: readonly string[] = ['cleared', 'bounced', 'cancelled'];

/** A cheque without a status is one that was just taken. */
const statusWord = (status: unknown): string => wordOf(status) || 'pending';

export function allowedChequeTransitions(status: string | null | undefined): ChequeStatus[] {
  if (statusWord(status) === 'pending') return ['deposited', 'bounced', 'cancelled'];
  return statusWord(status) === 'deposited' ? ['cleared', 'bounced'] : [];
}

export const canTransitionChequeStatus = (from: string | null | undefined, to: string): boolean =>
  allowedChequeTransitions(from).some((allowed) => allowed === to);

function transitionRefusal(from: string, to: string): string | null {
  if (to !== 'deposited' && !FINISHED.includes(to)) {
    return 'Cheque status must be deposited, cleared, bounced, or cancelled.';
  }
  if (to === 'cancelled' && from !== 'pending') return CHEQUE_NOT_ISSUED_MESSAGE;
  if (FINISHED.includes(from)) return 'This cheque is already finished.';
  if (canTransitionChequeStatus(from, to)) return null;
  if (to === 'cleared' && from === 'pending') return 'Cheques must be marked deposited before clearing.';
  return to === 'bounced'
    ? 'Bounce is only allowed while the cheque is still open.'
    : `Cannot mark this cheque as ${to}.`;
}

export function assertChequeStatusTransition(from: string | null | undefined, to: string): void {
  const refusal = transitionRefusal(statusWord(from), to);
  if (refusal) throw new Error(refusal);
}

const historyOf = (details: MaybeDetails): ChequeStatusEntry[] =>
  Array.isArray(details?.status_history) ? details.status_history.filter((entry) => isRecord(entry)) : [];

export const appendChequeStatusHistory = (details: MaybeDetails, entry: ChequeStatusEntry): ChequeDetails => ({
  ...details,
  status_history: [...historyOf(details), entry],
});

export function applyChequeStatus(
  details: MaybeDetails,
  status: ChequeStatus,
  at: string,
  actor?: ChequeActor | null,
): ChequeDetails {
  if (chequeStatus(details) === status) return { ...details };
  assertChequeStatusTransition(chequeStatus(details), status);
  const stamp = (of: Exclude<ChequeStatus, 'pending'>) => (of === status ? at : (details?.[`${of}_at`] ?? null));
  return {
    ...appendChequeStatusHistory(details, { status, ...signedBy(actor, at) }),
    status,
    deposited_at: stamp('deposited'),
    cleared_at: stamp('cleared'),
    bounced_at: stamp('bounced'),
    cancelled_at: stamp('cancelled'),
  };
}

/** The only way back from a bounce. Each presentation is told from the others by its attempt id. */
export function applyChequeRePresentation(
  details: MaybeDetails,
  attemptId: string,
  at: string,
  actor?: ChequeActor | null,
): ChequeDetails {
  if (chequeStatus(details) !== 'bounced') throw new Error('Only a bounced cheque can be re-presented.');
  const entry = { status: 'deposited', ...signedBy(actor, at), represent_attempt_id: attemptId };
  return { ...appendChequeStatusHistory(details, entry), status: 'deposited', deposited_at: at };
}

export function applyChequeCancel(
  details: MaybeDetails,
  at: string,
  actor: ChequeActor | null | undefined,
  reason: string,
  undoId?: string,
): ChequeDetails {
  if (!reason.trim()) throw new Error(CHEQUE_REASON_REQUIRED_MESSAGE);
  return {
    ...applyChequeStatus(details, 'cancelled', at, actor),
    cancel_reason: reason.trim(),
    cancelled_by_user_id: actor?.userId ?? null,
    cancelled_by_name: actor?.displayName ?? null,
    // Falls with the return that it belongs to.
    ...(undoId && { cancelled_with: undoId }),
  };
}

const attemptOf = (entry: ChequeStatusEntry | undefined): string | null =>
  wordOf(entry?.status) === 'deposited' ? filledText(entry?.represent_attempt_id) : null;

export const chequeRePresentationIds = (details: MaybeDetails): string[] => [
  ...new Set(historyOf(details).flatMap((entry) => attemptOf(entry) ?? [])),
];

export const chequePresentationAttempt = (details: MaybeDetails): string | null =>
  chequeRePresentationIds(details).at(-1) ?? null;

const clearances = (details: MaybeDetails) => historyOf(details).filter((entry) => wordOf(entry.status) === 'cleared');

export const isRePresentedChequeAwaitingFirstClearance = (details: MaybeDetails): boolean =>
  chequeStatus(details) === 'deposited' &&
  !details?.cleared_at &&
  attemptOf(historyOf(details).at(-1)) !== null &&
  clearances(details).length === 0;

/** Names one bounce, so that a later one which nobody has seen yet isn't answered by mistake. */
export function chequeBounceKey(details: MaybeDetails): string | null {
  if (chequeStatus(details) !== 'bounced') return null;
  const lastStep = historyOf(details).at(-1)?.at ?? null;
  return JSON.stringify([details?.bounced_at ?? null, lastStep, chequePresentationAttempt(details)]);
}

/** When the cheque's money first counted. */
export function chequeClearedInstant(details: MaybeDetails): string | null {
  if (!chequeAffectsBalance(details)) return null;
  const times = [...clearances(details).map((entry) => entry.at), details?.cleared_at ?? ''];
  const readable = times.filter((time) => !Number.isNaN(Date.parse(time)));
  return readable.sort((a, b) => Date.parse(a) - Date.parse(b))[0] ?? null;
}

const LIFECYCLE_LABELS = new Map([
  ['pending', 'Issued'],
  ['deposited', 'Deposited'],
  ['cleared', 'Cleared'],
  ['bounced', 'Bounced'],
  ['cancelled', 'Cancelled'],
]);

export const chequeLifecycleLabel = (status: string | null | undefined): string =>
  LIFECYCLE_LABELS.get(statusWord(status)) ?? 'Cheque';

export const chequeRowCountsInOpenTotals = (status: string | null | undefined): boolean =>
  ['pending', 'deposited'].includes(statusWord(status));

export const chequeExcludedFromMoneyIn = (status: string | null | undefined): boolean => wordOf(status) !== 'cleared';

export const chequeHasCleared = chequeAffectsBalance;

export function chequePhotoUrl(details: MaybeDetails): string | null {
  const url = trimmedText(details?.photo_url);
  return url && /^https?:\/\//i.test(url) ? url : null;
}

export interface ChequeFingerprint {
  storeId: string;
  bankCode: string;
  chequeNumber: string;
  amountCents: number;
  /** Under "Other" stand many banks, whose numbers may meet: there only the same customer's is the same cheque. */
  customerId?: string | null;
}

/** What makes a cheque the same cheque. Null when the row doesn't say enough to tell. */
export function chequeCreditFingerprint(
  row: LedgerAmount & { store_id?: unknown; tenant_id?: unknown; customer_id?: string | null },
): ChequeFingerprint | null {
  const details = parseChequeDetails(row.cheque_details);
  const fingerprint = {
    storeId: wordOf(row.tenant_id) || wordOf(row.store_id),
    bankCode: wordOf(details?.bank_code),
    chequeNumber: wordOf(details?.cheque_number),
    amountCents: Math.abs(signedCents(row.amount_cents)),
  };
  if (row.type !== 'cheque' || !Object.values(fingerprint).every(Boolean)) return null;
  return { ...fingerprint, customerId: fingerprint.bankCode === CHEQUE_BANK_OTHER_CODE ? row.customer_id : null };
}
