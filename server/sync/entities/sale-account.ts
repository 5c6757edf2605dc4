import { jobEndsWithCount } from '../../../src/lib/cash-up/end-shift';
import { canAssignOrdersToOtherStaff } from '../../../src/lib/orders/list-scope';
import { gateRoleOf, may } from '../../auth/roles';
import { shiftOf } from '../../books/money/cash-ups';
import { recorderOf } from '../../books/money/sales';
import type { Json, Row } from '../../data/rows';
import { asInput, type Input } from '../../http/input';
import type { Books, Operation } from '../operation';

// Whoever sold something holds its cash until it is counted. No later change takes it off them or out of the books.

/** What the till's record says of the money, in its metadata and in the `source` within. It stands as it was recorded. */
const MONEY = [
  'type',
  'payment_only',
  'paymentOnly',
  'originalTransactionId',
  'amountReceivedCents',
  'amount_received_cents',
  'amount_paid_cents',
  'originalTotal',
  'before_edit',
  'coupon_discount_cents',
  'splitCashReceivedCents',
  'serverCashSplit',
  'creditApplied',
  'credit_applied',
  'useCreditSettledCents',
  'debtCleared',
  'undo',
  'undoLegs',
  'drawerUserId',
  'cancelledWithSale',
  'cod_collected_tender',
  'cod_collected_by',
  'cod_unbooked_cents',
  'cod_unsupplied_cents',
  'called_off',
  'packed_before_edit',
];

export function withKnownMoney(known: Json | undefined, sent: Json | undefined): Input {
  const [stored, said] = [asInput(known), asInput(sent)];
  const result: Row = { ...said };
  for (const key of MONEY) {
    // Store credit that the server has refused comes off the sale again.
    if (key === 'creditApplied' && Number(said[key]) < Number(stored[key])) continue;
    if (stored[key] === undefined) delete result[key];
    else result[key] = stored[key];
  }
  if (stored.source || said.source) result.source = withKnownMoney(stored.source, said.source);
  return result;
}

/** Cash comes out of a colleague's drawer only where whoever pays it back counts none of their own. */
export function withKnownDrawer(record: Input, operation: Operation, books: Books): Row {
  const { drawerUserId: named, ...rest } = record;
  const isKnown =
    !named || (worksAt(operation, books, named) && !jobEndsWithCount(shiftOf(books.store, operation.member)));
  const known: Row = isKnown ? { ...record } : rest;
  for (const key of ['metadata', 'source']) {
    const inner = asInput(known[key]);
    if (inner === known[key]) known[key] = withKnownDrawer(inner, operation, books);
  }
  return known;
}

/** Who was given an order stays, whatever a till sends that hasn't heard of it. It lets them pack, so only who may pack gives it. */
export function withKnownAssignee(known: Json | undefined, sent: Input, operation: Operation, books: Books): Input {
  const { assignedTo, assignedAt } = asInput(known);
  const isLater = String(sent.assignedAt ?? '') > String(assignedAt ?? '');
  const mayGive =
    (sent.assignedTo === operation.author.id && may(operation.member, 'orders:fulfill')) ||
    (canAssignOrdersToOtherStaff(gateRoleOf(operation.member)) && worksAt(operation, books, sent.assignedTo));
  if (isLater && mayGive) return sent;
  const { assignedTo: _to, assignedAt: _at, ...rest } = sent;
  return assignedTo ? { ...rest, assignedTo, assignedAt } : rest;
}

const worksAt = ({ outlet }: Operation, { store }: Books, userId: unknown): boolean =>
  store.ofOutlet('store_members', outlet.id).some((member) => member.user_id === userId);

/** Who is to look after a new sale: whoever was asked for, if they work here. */
export const assigneeOf = ({ cashier_id: asked }: Row, operation: Operation, books: Books): Json =>
  asked && !worksAt(operation, books, asked) ? operation.author.id : (asked ?? null);

/**
 * The columns by which a recorded sale changes hands. Anybody takes up an order that is nobody's; only some jobs give
 * one to a colleague. Tills send the whole record, so what isn't allowed is left out and no reason to refuse the rest.
 */
export function handover(before: Row, sent: Row, operation: Operation, books: Books): Row {
  const { cashier_id: to } = sent;
  if (to === undefined || to === before.cashier_id) return {};
  const isTakenUp = !before.cashier_id && to === operation.author.id;
  const mayGive = canAssignOrdersToOtherStaff(gateRoleOf(operation.member)) && (!to || worksAt(operation, books, to));
  return isTakenUp || mayGive ? { cashier_id: to, recorded_by: recorderOf(before) } : {};
}
