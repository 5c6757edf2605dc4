import { sumCents, wholeCents } from '../cents';
import { undoActorBucket } from './approval';
import { BROUGHT_CASH, isWayBack, legCents, type UndoLeg } from './legs';
import {
  isWalkInUndo,
  UNDO_REASONS,
  type UndoOlderDebt,
  type UndoPinRole,
  type UndoRefundMethod,
  type UndoSaleInput,
} from './sale';
import { canonicalMethod, chequesIn, isPaidByClearedCheque } from './tenders';

export interface PlannedLeg extends UndoLeg {
  kind: 'this_sale_debt' | 'cancel_cheque' | 'older_debt' | 'refund' | 'store_credit';
  /** The older sale that it pays, and what that is called. */
  saleId?: string;
  label?: string;
  chequeId?: string;
}

export interface MoneyRequest {
  refundMethod?: UndoRefundMethod | null;
  pinRole?: UndoPinRole | null;
}

export const openDebtCents = (sale: UndoSaleInput): number =>
  wholeCents(sale.debtCents ?? sale.totalCents - sale.amountPaidCents);

/** By their age alone: unlike money, what comes back pays an unfinished order in its turn, too. */
export function olderDebtsOf(debts: readonly UndoOlderDebt[], saleId: string): UndoOlderDebt[] {
  const time = ({ soldAt }: UndoOlderDebt) => Date.parse(soldAt ?? '') || 0;
  return debts
    .filter((debt) => debt.saleId && debt.saleId !== saleId && wholeCents(debt.remainingCents) > 0)
    .sort((a, b) => time(a) - time(b));
}

export const cashRefundAuthorized = (actorRole: unknown, { refundMethod, pinRole }: MoneyRequest): boolean =>
  refundMethod === 'cash' && (Boolean(pinRole) || ['manager', 'owner'].includes(undoActorBucket(actorRole)));

/** Lays out a value: off this sale's debt, off the customer's older debts, back the way it was paid, as store credit. */
export function allocateMoney(sale: UndoSaleInput, valueCents: number, request: MoneyRequest) {
  const isWalkIn = isWalkInUndo(sale);
  const legs: PlannedLeg[] = [];
  let left = wholeCents(valueCents);
  const take = (most: number, leg: Omit<PlannedLeg, 'amountCents'>) => {
    const amountCents = Math.min(left, wholeCents(most));
    if (amountCents > 0) legs.push({ ...leg, amountCents });
    left -= amountCents;
    return amountCents;
  };

  for (const { amountCents, chequeId } of chequesToCancel(sale, left)) {
    take(amountCents, { kind: 'cancel_cheque', method: 'cheque', chequeId });
  }
  take(openDebtCents(sale) - legCents(legs, 'cancel_cheque'), { kind: 'this_sale_debt', method: null });
  for (const { saleId, label, remainingCents } of isWalkIn ? [] : olderDebtsOf(sale.olderDebts, sale.saleId)) {
    take(remainingCents, { kind: 'older_debt', method: null, saleId, label });
  }

  const method = wayBack(sale, request.refundMethod);
  // What store credit paid never becomes money.
  const dueCents = method === 'store_credit' ? 0 : isWalkIn ? left : Math.min(left, sale.refundableCents);
  const inDrawerCents = method === 'cash' ? Math.min(dueCents, sale.drawerCashCents ?? dueCents) : dueCents;
  // No account could take a walk-in's rest, so a manager may fetch it from elsewhere.
  const broughtCents = isWalkIn ? dueCents - inDrawerCents : 0;
  const refundCents =
    take(inDrawerCents, { kind: 'refund', method }) + take(broughtCents, { kind: 'refund', method: BROUGHT_CASH });
  if (!isWalkIn) take(left, { kind: 'store_credit', method: 'store_credit' });

  const cashRefundCents = method === 'cash' ? refundCents : 0;
  const isBankMoney = isPaidByClearedCheque(sale) || canonicalMethod(sale.paymentMethod) === 'transfer';
  const needsManager = isBankMoney || refundCents > inDrawerCents;
  return {
    legs,
    storeCreditAllowed: !isWalkIn,
    storeCreditGreyReason: isWalkIn ? UNDO_REASONS.walkInCredit : null,
    couponsStayUsed: sale.couponCents > 0 || sale.tenders.some((tender) => canonicalMethod(tender.method) === 'coupon'),
    cashRefundCents,
    cashShortfallCents: dueCents - inDrawerCents,
    cashCappedByDrawer: inDrawerCents < dueCents,
    cashNeedsManagerPin: cashRefundCents > 0 && needsManager && !cashRefundAuthorized(sale.actor.role, request),
    cashGreyReason: isPaidByClearedCheque(sale) ? UNDO_REASONS.clearedChequeCash : null,
  };
}

export type UndoMoneyPlan = ReturnType<typeof allocateMoney>;

/** A cheque that is still in the shop goes back to its writer once nothing is left for it to pay. */
function chequesToCancel(sale: UndoSaleInput, valueCents: number) {
  const held = chequesIn(sale, 'received').filter(({ chequeId }) => chequeId);
  const debtCents = openDebtCents(sale);
  // One that is written for more pays other debts too.
  return valueCents >= debtCents && sumCents(held, (cheque) => cheque.amountCents) <= debtCents ? held : [];
}

function wayBack(sale: UndoSaleInput, asked: UndoRefundMethod | null | undefined): string {
  const isWalkIn = isWalkInUndo(sale);
  if (asked === 'cash' || (asked && !isWalkIn)) return asked;
  if (isPaidByClearedCheque(sale)) return isWalkIn ? 'transfer' : 'store_credit';
  const paidBy = [sale.paymentMethod, ...sale.tenders.map(({ method }) => method)].map(canonicalMethod);
  const method = paidBy.find(isWayBack);
  return method ?? (isWalkIn || paidBy.includes('cod') ? 'cash' : 'store_credit');
}
