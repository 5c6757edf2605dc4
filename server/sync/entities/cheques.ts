/*
 * Decides what a pushed copy of a cheque may do to the recorded one. A new cheque is only checked;
 * for a known one the columns to change are returned, and an empty result means there is nothing
 * to write. Both ways go through checkStep, which judges the move between states and the right to
 * make it, and both compare the cheque's number with others at the outlet when it is new or
 * corrected. Whatever isn't allowed is thrown, so a caller must write only after these return.
 */
import { CHEQUE_BANK_OTHER_CODE } from '../../../src/lib/receivables/cheque-banks';
import { chequeStatus } from '../../books/money/credit';
import type { Row } from '../../data/rows';
import { asInput, type Input, pickColumns, requiredCents } from '../../http/input';
import { type Books, type Operation, Refused } from '../operation';
import { denied, hasJob, mayUndo } from '../rights';

/**
 * Details that a pushed copy can't change merely by carrying other values: the stored ones hold
 * unless a new edit names the field.
 */
const IDENTITY = ['cheque_number', 'bank_code', 'cheque_date', 'due_date', 'amount_cents', 'edit_history'];

/** Where a cheque can get to within one presentation. A till that was offline may report two steps at once. */
const REACHABLE = new Map([
  ['pending', ['pending', 'deposited', 'cleared', 'bounced', 'cancelled']],
  ['deposited', ['deposited', 'cleared', 'bounced']],
]);

const entries = (list: unknown): Input[] => (Array.isArray(list) ? list.map(asInput) : []);
const historyOf = (row: Row) => entries(asInput(row.cheque_details).status_history);
/**
 * Entries without an attempt id add nothing, so the length is the number of recorded
 * re-presentations.
 */
const attemptsOf = (row: Row) => historyOf(row).flatMap((entry) => entry.represent_attempt_id ?? []);
const editsOf = (row: Row) => entries(asInput(row.cheque_details).edit_history);

export function checkNewCheque(row: Row, operation: Operation, books: Books): void {
  // With no earlier row, the step starts from one that holds only the author. The author thus
  // counts as its recorder, and a refusal has no row to send back.
  checkStep({ recorded_by: operation.author.id }, row, operation);
  refuseTakenNumber(row, operation, books);
}

/** The columns that a pushed copy changes of a recorded cheque. */
export function chequeChanges(before: Row, sent: Row, operation: Operation, books: Books): Row {
  const stored = asInput(before.cheque_details);
  if (operation.kind === 'delete' || sent.deleted_at) {
    // Only a cancelled cheque can be deleted. Of the pushed details just the audit is taken over.
    if (!hasJob(operation) || chequeStatus(before) !== 'cancelled') throw denied();
    const audit = pickColumns(asInput(sent.cheque_details), ['delete_audit']);
    return { deleted_at: operation.queuedAt, cheque_details: { ...stored, ...audit } };
  }
  refuseCancelOfRefusedReturn(before, sent, operation, books);
  const moves = checkStep(before, sent, operation);
  const known = editsOf(before);
  // An edit is known when both its time and its user match, so pushing the same copy twice adds no
  // second entry.
  const edits = editsOf(sent).filter(
    (edit) => !known.some(({ at, by_user_id: by }) => at === edit.at && by === edit.by_user_id),
  );
  // Without a step, a cheque that has cleared or bounced takes no more corrections, and a copy
  // with no new edit changes nothing.
  if (!moves && (edits.length === 0 || ['cleared', 'bounced'].includes(chequeStatus(before)))) return {};
  // What wasn't corrected there may be older than somebody else's correction.
  const corrected = edits.flatMap(({ changes }) => entries(changes).map(({ field }) => field));
  // The last spread wins. If the only new edit names due_date, that date comes from the pushed
  // copy, while number, bank and amount return to the stored values.
  const details = {
    ...stored,
    ...asInput(sent.cheque_details),
    ...pickColumns(
      stored,
      IDENTITY.filter((field) => !corrected.includes(field)),
    ),
  };
  if (edits.length === 0) return { cheque_details: details };
  // This holds even where the step itself needed no such job, as with a first deposit that also
  // carries a correction.
  if (!hasJob(operation, 'manager')) throw denied();
  // New edits are added behind the stored history, so a device that lacks older entries can't drop
  // them. The amount column follows only if an edit names it, and must be negative.
  const changes = {
    cheque_details: { ...details, edit_history: [...known, ...edits] },
    ...(corrected.includes('amount_cents') && { amount_cents: requiredCents(sent, 'amount_cents', { max: -1 }) }),
  };
  // Checked on the merged row, since a corrected bank or number may collide with another cheque.
  refuseTakenNumber({ ...before, ...changes }, operation, books);
  return changes;
}

/** The goods stay sold, so the cheque stays theirs. */
function refuseCancelOfRefusedReturn(before: Row, sent: Row, { outlet }: Operation, { store }: Books): void {
  const { cancelled_with: undoId } = asInput(sent.cheque_details);
  if (typeof undoId !== 'string' || !store.get('refused_returns', `${outlet.id}:undo:${undoId}`)) return;
  throw new Refused('CHEQUE_CANCEL_REJECTED', 'The return of these goods was not accepted.', { row: before });
}

/** True when the cheque moves on. A step from a state that it has left meanwhile is answered with the state it has. */
function checkStep(before: Row, sent: Row, operation: Operation): boolean {
  const [from, to] = [chequeStatus(before), chequeStatus(sent)];
  // A stored attempt that the copy lacks means the device is behind. More attempts than stored
  // mean a new presentation: a bounced cheque sent as bounced with one more attempt is a step,
  // though its state looks the same.
  const [known, told] = [attemptsOf(before), attemptsOf(sent)];
  const isBehind = known.some((attempt) => !told.includes(attempt));
  const isPresentedAgain = told.length > known.length && from !== 'cleared' && from !== 'cancelled';
  if (from === to && !isBehind && !isPresentedAgain) return false;

  // A jump from pending to cleared passes only if the pushed history shows the deposit in between.
  const skipsBank = from === 'pending' && to === 'cleared' && !historyOf(sent).some((e) => e.status === 'deposited');
  // A new presentation is judged as if from deposited, which lets a bounced cheque move again.
  // Cleared, bounced and cancelled have no entry of their own, so nothing else leads out of them.
  const isReachable = REACHABLE.get(isPresentedAgain ? 'deposited' : from)?.includes(to);
  if (!isReachable || isBehind || skipsBank) {
    const code = to === 'cancelled' ? 'CHEQUE_CANCEL_REJECTED' : 'CHEQUE_ATTEMPT_CONFLICT';
    const state = from === 'pending' ? 'not deposited yet' : `${from} already`;
    throw new Refused(code, `This cheque is ${state}.`, before.id ? { row: before } : {});
  }
  const isOwnCancel = to === 'cancelled' && before.recorded_by === operation.author.id;
  // Whoever undoes a colleague's sale hands back its cheque as well.
  const isWithUndo = to === 'cancelled' && asInput(sent.cheque_details).cancelled_with && mayUndo(operation, undefined);
  const isDeposit = to === 'deposited' && !isPresentedAgain;
  // A first deposit needs no special job here, and a cancel may come from the recorder or with an
  // undo. Clearing, bouncing and presenting again need a manager or supervisor.
  if (!isDeposit && !isOwnCancel && !isWithUndo && !hasJob(operation, 'manager', 'supervisor')) throw denied();
  return true;
}

function refuseTakenNumber(cheque: Row, { outlet }: Operation, { store }: Books): void {
  // Case and outer spaces don't count: bank X1 with number ' 00A7 ' gives x1/00a7/. For the code
  // that stands for other banks the customer is added, so two customers may have the same number
  // there. Without a bank or a number there is no identity, and no check.
  const identityOf = (row: Row) => {
    const { bank_code: bank, cheque_number: number } = asInput(row.cheque_details);
    const drawer = bank === CHEQUE_BANK_OTHER_CODE ? row.customer_id : '';
    return bank && number
      ? [bank, number, drawer].map((part) => String(part).trim().toLowerCase()).join('/')
      : undefined;
  };
  // One that was handed back again pays nothing.
  const identity = chequeStatus(cheque) === 'cancelled' ? undefined : identityOf(cheque);
  // The cheque's own row is skipped, or a correction would collide with itself. Deleted and
  // cancelled cheques free their number; a bounced one still holds it.
  const isTwin = (row: Row) =>
    row.type === 'cheque' &&
    row.id !== cheque.id &&
    !row.deleted_at &&
    chequeStatus(row) !== 'cancelled' &&
    identityOf(row) === identity;
  if (identity && store.ofOutlet('credit_transactions', outlet.id).some(isTwin)) {
    throw new Refused('DUPLICATE_CHEQUE', 'This cheque number is already recorded for this bank at this outlet.', {
      needs_review: true,
    });
  }
}
