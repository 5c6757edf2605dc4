/*
 * Decides which ways of undoing a sale are open to the actor and, once one is asked for, what it
 * does to stock and money. `planUndo` settles whether anything is left, has the asked lines turned
 * into stock rows, values them and lets `allocateMoney` share out that value. The rows also feed
 * back into the options, since a write-off among them changes which PIN a return needs. Verdicts
 * follow from the order's stage and the actor's role, and a refusal of the actor overrides them
 * all.
 */
import { sumCents } from '../cents';
import { isVoidStatus } from '../void-rules';
import { isOutsideShifts, type UndoStage, undoActorBucket, undoStageOf } from './approval';
import { type AskedLine, remainingOf, stockRowsOf } from './goods';
import { allocateMoney, type MoneyRequest, openDebtCents } from './money';
import { UNDO_REASONS, type UndoOptionId, type UndoPinRole, type UndoSaleInput, undoSkipsItemStep } from './sale';
import { canonicalMethod } from './tenders';

export interface UndoRequest extends MoneyRequest {
  option: UndoOptionId;
  /** Of a return; a cancel takes all that is left, as good. */
  lines?: readonly AskedLine[];
}

export interface UndoOption {
  id: UndoOptionId;
  label: string;
  allowed: boolean;
  /** Why it isn't allowed. */
  reason: string | null;
  needsPin: UndoPinRole | null;
  /** Why it needs the PIN. */
  pinReason: string | null;
  needsManagerApproval: boolean;
}

type Verdict = Partial<Pick<UndoOption, 'reason' | 'needsPin' | 'pinReason' | 'needsManagerApproval'>>;

export const UNDO_LABELS: Record<UndoOptionId, string> = {
  return_some: 'Return some items',
  return_everything: 'Return everything',
  refund_unsupplied: 'Refund what was not supplied',
  cancel_whole_order: 'Cancel the whole order',
  cancel_refused_at_door: 'Refused at the door',
};

/** What undoing a sale may do; with a request, also what that does to goods and money. */
export function planUndo(sale: UndoSaleInput, request?: UndoRequest) {
  const isOver = sale.fullyReturned || isVoidStatus(sale.paymentStatus) || isVoidStatus(sale.fulfillmentStatus);
  // A sale without lines counts as having nothing left too, because `every` is true of an empty
  // list. Then there are no options and no stock, and the value laid out is 0.
  const isNothingLeft = isOver || sale.lines.every((line) => remainingOf(line) === 0);
  const isCancel = request !== undefined && undoSkipsItemStep(request.option);
  const everything = goodsOf(sale).map((line): AskedLine => ({ ...line, condition: 'sellable' }));
  const stock = isNothingLeft ? [] : stockRowsOf(sale, isCancel ? everything : (request?.lines ?? []));
  const hasWriteOff = stock.some(({ sellable }) => !sellable);
  // A cancel is worth what shortages and earlier returns have left of the total, but no less than
  // the open debt, so that all of the debt can come off. With a total of 10000, 1000 short, 2000
  // undone and 8000 owed, the subtraction gives 7000 and the value becomes 8000.
  const valueCents = isCancel
    ? Math.max(openDebtCents(sale), sale.totalCents - sale.shortSupplyCents - sale.undoneCents)
    : sumCents(stock, (row) => row.valueCents);
  return {
    goodsDecision: isNothingLeft ? 'nothing' : 'open',
    nothingReason: isNothingLeft ? UNDO_REASONS.nothing : null,
    options: isNothingLeft ? [] : optionsOf(sale, hasWriteOff),
    stock,
    money: allocateMoney(sale, isNothingLeft ? 0 : valueCents, request ?? {}),
  };
}

const goodsOf = ({ lines }: UndoSaleInput) => lines.filter((line) => !line.notSupplied);

function optionsOf(sale: UndoSaleInput, hasWriteOff: boolean): UndoOption[] {
  const stage = undoStageOf(sale.fulfillmentStatus);
  const ofReturn = returnVerdict(sale, stage, hasWriteOff);
  const verdicts: [UndoOptionId, Verdict][] = [
    ['return_some', ofReturn],
    ['return_everything', ofReturn],
  ];
  // Where nothing at all could be supplied, the order is cancelled.
  const isShort = sale.lines.some((line) => line.notSupplied && remainingOf(line) > 0);
  if (isShort && goodsOf(sale).some(({ quantity }) => quantity > 0)) {
    verdicts.push(['refund_unsupplied', roleOf(sale) === 'cashier' ? { needsPin: 'manager' } : {}]);
  }
  // What was carried away from the till never was an order.
  if (stage !== 'handed' || sale.fulfillmentMode === 'deliver_later' || isUnpaidOnDelivery(sale)) {
    verdicts.push(
      ['cancel_whole_order', cancelVerdict(sale, stage)],
      ['cancel_refused_at_door', doorVerdict(sale, stage)],
    );
  }
  // A refusal replaces each verdict whole, so a refused actor isn't asked for a PIN either.
  const refusal = refusalOfActor(sale);
  return verdicts.map(([id, verdict]) => {
    const { reason = null, needsPin = null, pinReason = null, needsManagerApproval = false } = refusal ?? verdict;
    // `allowed` hangs on the reason alone. An option that needs a PIN is still allowed;
    // `undoSaleChoice` hands the question of the PIN on to `undoStep4`.
    return { id, label: UNDO_LABELS[id], allowed: reason === null, reason, needsPin, pinReason, needsManagerApproval };
  });
}

/** Whoever has the right to refund and is no owner or manager plans as a cashier. */
function roleOf({ actor }: UndoSaleInput) {
  // A rep who may refund becomes a cashier here and so isn't held to the own-sale and shift checks
  // in `refusalOfActor`. Somebody in the `other` bucket without that right is refused outright.
  const bucket = undoActorBucket(actor.role);
  return actor.canRefund && (bucket === 'other' || bucket === 'rep') ? 'cashier' : bucket;
}

function refusalOfActor(sale: UndoSaleInput): Verdict | null {
  const role = roleOf(sale);
  if (role !== 'rep') return role === 'other' ? { reason: UNDO_REASONS.cannot } : null;
  if (!sale.cashierId || sale.cashierId !== sale.actor.userId) return { reason: UNDO_REASONS.ownSale };
  if (isOutsideShifts({ ...sale, paidCents: sale.amountPaidCents + (sale.storeCreditCents ?? 0) })) return null;
  // Null means closed. A start that is absent altogether refuses nothing: it parses to NaN, and a
  // comparison with NaN is false. A sale made at the very moment the shift began belongs to the
  // shift.
  if (sale.shiftStartedAt === null) return { reason: UNDO_REASONS.shiftClosed };
  return Date.parse(sale.soldAt) < Date.parse(sale.shiftStartedAt ?? '') ? { reason: UNDO_REASONS.beforeShift } : null;
}

/**
 * Turns the usual rule round: goods that were handed over but never paid for are cancelled, not
 * returned. One returned item or any refundable money ends that.
 */
const isUnpaidOnDelivery = (sale: UndoSaleInput): boolean =>
  canonicalMethod(sale.paymentMethod) === 'cod' &&
  !sale.buyerPaid &&
  sale.refundableCents === 0 &&
  sale.lines.every((line) => line.alreadyReturnedQuantity === 0);

function returnVerdict(sale: UndoSaleInput, stage: UndoStage, hasWriteOff: boolean): Verdict {
  if (stage === 'out') return { reason: UNDO_REASONS.notWithCustomer };
  if (stage !== 'handed') return { reason: UNDO_REASONS.notHanded };
  if (isUnpaidOnDelivery(sale)) return { reason: UNDO_REASONS.cod };
  // Comes before the cashier's rule, because the owner's PIN must win over the manager's when
  // goods are written off.
  if (hasWriteOff) return { needsPin: 'owner', pinReason: UNDO_REASONS.writeOff };
  return roleOf(sale) === 'cashier' ? { needsPin: 'manager' } : {};
}

function cancelVerdict(sale: UndoSaleInput, stage: UndoStage): Verdict {
  const role = roleOf(sale);
  if (stage === 'out') return { reason: UNDO_REASONS.outUseRefused };
  if (stage === 'handed' && !isUnpaidOnDelivery(sale)) return { reason: UNDO_REASONS.handedIsReturn };
  if (stage === 'placed') return role === 'cashier' && sale.refundableCents > 0 ? { needsPin: 'manager' } : {};
  if (role === 'rep') return stage === 'preparing' ? { reason: UNDO_REASONS.packedRep } : { needsPin: 'manager' };
  const pinReason = stage === 'preparing' ? UNDO_REASONS.packedManager : null;
  return role === 'cashier' ? { needsPin: 'manager', pinReason } : {};
}

function doorVerdict(sale: UndoSaleInput, stage: UndoStage): Verdict {
  if (stage === 'handed') return { reason: isUnpaidOnDelivery(sale) ? UNDO_REASONS.cod : UNDO_REASONS.handedIsReturn };
  if (stage !== 'out') return { reason: UNDO_REASONS.notOut };
  if (roleOf(sale) !== 'cashier') return {};
  return { needsPin: 'manager', needsManagerApproval: true, pinReason: UNDO_REASONS.refusedCashier };
}
