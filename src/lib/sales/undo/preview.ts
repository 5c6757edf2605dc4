/*
 * Words the last two steps of an undo: the preview that is confirmed, and the receipt and timeline
 * that follow it. `undoStep5` takes a choice that was already planned, compares the sale it was
 * planned on with the sale as it is now, and blocks the way on if they differ. It plans nothing
 * anew, so the amounts come from the choice. `undoStep6` runs the same code without a current
 * sale, which keeps the receipt in the words of the preview.
 */
import { formatCurrency } from '@/lib/money';
import { undoActorBucket } from './approval';
import { legCents, OWN_DEBT_KINDS, type UndoLeg } from './legs';
import { openDebtCents } from './money';
import { type UndoOptionId, type UndoPinRole, type UndoSaleInput, undoSkipsItemStep } from './sale';
import { UNDO_COUPON_STAYS_USED, type UndoChoice } from './steps';

// What an undo will do, and afterwards what it did, in plain sentences.

export const UNDO_PREVIEW_RESTART = 'This sale changed. The wizard must restart.';
export const UNDO_NEEDS_ONLINE = 'Undo needs the till online';

/** Somebody whose PIN was accepted. The PIN itself is kept nowhere. */
export interface UndoApproval {
  userId: string;
  role: UndoPinRole;
  label: string;
}

/**
 * All that a plan rests on. The network isn't part of it: offline the preview waits, and goes on when it is back. Nor is
 * the drawer, into which other tills sell.
 */
export const undoSaleRevision = (sale: UndoSaleInput): string =>
  JSON.stringify([
    [sale.saleId, sale.fulfillmentStatus, sale.fulfillmentMode, sale.paymentStatus, sale.paymentMethod],
    [sale.totalCents, sale.amountPaidCents, sale.debtCents, sale.refundableCents, sale.buyerPaid, sale.customerId],
    [sale.isWalkIn, sale.couponCents, sale.chequeStatus, sale.escrowHeldCents],
    [sale.soldFromPlaceId, sale.stockTaken],
    sale.lines.map((line) => [
      line.id,
      line.quantity,
      line.alreadyReturnedQuantity,
      line.unitPriceCents,
      line.valueCents,
    ]),
    sale.tenders.map(({ method, amountCents, status }) => [method, amountCents, status]),
    sale.olderDebts.map(({ saleId, remainingCents }) => [saleId, remainingCents]),
  ]);

/** Also when the drawer no longer covers the cash that is to be paid back. */
export const undoSaleChanged = (seen: UndoSaleInput, now: UndoSaleInput, cashRefundCents = 0): boolean =>
  undoSaleRevision(seen) !== undoSaleRevision(now) || (covers(seen, cashRefundCents) && !covers(now, cashRefundCents));

/**
 * A drawer that couldn't be counted passes as covering. For `undoSaleChanged` only the move from
 * enough to too little matters: with a refund of 5000, going from 6000 to 4000 forces a restart,
 * while 4000 both times doesn't, since the plan already reckoned with it.
 */
const covers = ({ drawerCashCents }: UndoSaleInput, cents: number) => (drawerCashCents ?? cents) >= cents;

export function undoConfirmAction(
  optionId: UndoOptionId,
  legs: readonly UndoLeg[],
  currency = 'GHS',
): { label: string; tone: 'refund' | 'keep_money' | 'cancel' } {
  // Null for a sum of zero, so that the tests below ask whether there is such money at all.
  const money = (...kinds: string[]) =>
    legCents(legs, ...kinds) > 0 ? formatCurrency(legCents(legs, ...kinds), currency) : null;
  const [refund, credit] = [money('refund'), money('store_credit')];
  const offBill = money('this_sale_debt', 'debt_reduction', 'older_debt');
  if (undoSkipsItemStep(optionId)) {
    const label = optionId === 'cancel_refused_at_door' ? 'Cancel order (refused)' : 'Cancel order';
    return { label: refund ? `${label} & refund ${refund}` : label, tone: 'cancel' };
  }
  if (optionId === 'refund_unsupplied') {
    const label = refund ? `Refund ${refund}` : credit ? `Give ${credit} credit` : `Take ${offBill} off the bill`;
    return { label, tone: refund ? 'refund' : 'keep_money' };
  }
  // The order of these tests decides what a mixed result is called: with 3000 refunded and 2000
  // kept as credit, the button names the 3000 only. The full split stands in the money lines.
  if (refund) return { label: `Return & refund ${refund}`, tone: 'refund' };
  if (credit) return { label: `Return & give ${credit} credit`, tone: 'keep_money' };
  return { label: offBill ? `Return & take ${offBill} off the bill` : 'Return items', tone: 'keep_money' };
}

/**
 * `personText` filters out an empty word, so such a person appears by name alone, or as Staff
 * without a name.
 */
const ROLE_WORDS = { owner: 'Owner', manager: 'Manager', cashier: 'Cashier', rep: 'Sales rep', other: '' };

const personText = (name: string | null, role: string | null) =>
  [name?.trim(), ROLE_WORDS[undoActorBucket(role)]].filter(Boolean).join(', ') || 'Staff';

export function undoWhoText({ actor }: Pick<UndoSaleInput, 'actor'>, approval: UndoApproval | null): string {
  const who = `Who: ${personText(actor.name, actor.role)}`;
  if (!approval) return who;
  if (approval.userId === actor.userId) return `${who}. Approved with their own PIN.`;
  return `${who}. Approved by ${personText(approval.label, approval.role)}.`;
}

export const undoReasonOf = ({ reasonLabel, otherText }: UndoChoice): string =>
  otherText ? `${reasonLabel} — ${otherText}` : reasonLabel;

export interface UndoPreviewRequest {
  /** As it was when the choice was planned. */
  sale: UndoSaleInput;
  currentSale?: UndoSaleInput;
  choice: UndoChoice;
  approval: UndoApproval | null;
  currencyCode: string;
}

export function undoStep5({ sale, currentSale = sale, choice, approval, currencyCode }: UndoPreviewRequest) {
  const isOnline = currentSale.connectivity === 'online';
  const { lines, notes, cashRefundCents, drawers, drawer } = choice.money;
  const mustRestart = undoSaleChanged(sale, currentSale, cashRefundCents);
  // Worked out on the planned sale, counting only the legs that lower this sale's own debt. With
  // 8000 owed and 5000 taken off, 3000 is still owed; money put on older debts changes nothing
  // here.
  const owedCents = openDebtCents(sale) - legCents(lines, ...OWN_DEBT_KINDS);
  const owed = { kind: 'still_owed', method: null, amountCents: owedCents };
  const moneyLines = [
    ...lines.map((line) => ({ ...line, tone: line.kind === 'store_credit' ? 'credit' : 'plain' })),
    ...(owedCents > 0
      ? [{ ...owed, text: `${formatCurrency(owedCents, currencyCode)} still owed`, tone: 'owed' }]
      : []),
  ];
  // When a restart is due, the label gets no legs, so amounts of the outdated plan don't reach it.
  // Continuing needs both an unchanged sale and a till that is online; being offline alone asks
  // for no restart.
  return {
    title: "Here's what will happen",
    confirm: undoConfirmAction(choice.optionId, mustRestart ? [] : lines, currencyCode),
    mustRestart,
    restartText: mustRestart ? UNDO_PREVIEW_RESTART : null,
    items: choice.lines.map((line) => ({ lineId: line.lineId, text: itemText(sale, line) })),
    moneyLines,
    planNotes: notes.filter((note) => note !== UNDO_COUPON_STAYS_USED),
    couponNote: notes.find((note) => note === UNDO_COUPON_STAYS_USED) ?? null,
    reasonText: `Reason: ${undoReasonOf(choice)}`,
    whoText: undoWhoText(sale, approval),
    waitingToSend: isOnline ? null : UNDO_NEEDS_ONLINE,
    drawers,
    drawer,
    canContinue: isOnline && !mustRestart,
  };
}

export type UndoPreview = ReturnType<typeof undoStep5>;

function itemText(sale: UndoSaleInput, line: UndoChoice['lines'][number]): string {
  const goods = `${sale.lines.find(({ id }) => id === line.lineId)?.name ?? 'Item'} × ${line.quantity}`;
  // The order of the tests matters: for goods that were never supplied neither condition nor place
  // is told, a write-off names no place, and where no stock was taken none is said to go back.
  if (line.notSupplied) return `${goods} was not supplied`;
  if (!line.sellable) return `${goods}: ${line.condition === 'expired' ? 'Expired' : 'Damaged'} / write-off`;
  if (!sale.stockTaken) return goods;
  return `${goods} goes to ${sale.places.find(({ id }) => id === line.placeId)?.name ?? 'the place it was sold from'}`;
}

/** Of a saved undo, from the copy that it was planned on: the sale has changed since, by this very undo. */
export function undoStep6(request: Omit<UndoPreviewRequest, 'currentSale'>) {
  // With `currentSale` left out, the sale is compared with itself and can't ask for a restart.
  const { items, moneyLines, planNotes, couponNote, reasonText, whoText } = undoStep5(request);
  const receiptHeading = request.choice.skipsItemStep ? 'Cancel receipt' : 'Return receipt';
  const goods = items.map(({ text }) => text);
  const money = [...moneyLines.map(({ text }) => text), ...planNotes];
  const coupon = couponNote ? [couponNote] : [];
  const steps = (label: string, texts: readonly string[]) => texts.map((text) => ({ label, text }));
  // The timeline has labels of its own, so the prefixes are cut off again. They must stay the same
  // as those that `undoStep5` and `undoWhoText` write.
  return {
    title: 'Done',
    receiptHeading,
    receiptLines: [receiptHeading, ...goods, ...money, ...coupon, reasonText, whoText, 'Saved.'],
    timelineSteps: [
      ...steps('Goods', goods),
      ...steps('Money', money),
      ...steps('Coupon', coupon),
      ...steps('Reason', [reasonText.replace('Reason: ', '')]),
      ...steps('Who', [whoText.replace('Who: ', '')]),
    ],
  };
}

export type UndoResult = ReturnType<typeof undoStep6>;
