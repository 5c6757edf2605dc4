/*
 * Turns the answers given so far into what the item and money steps show, and at the end into one
 * finished choice. The answers become picks, the picks a request, and `planUndo` answers that
 * request; `planOf` is that path, and the later steps here take it afresh. No state is kept
 * between them, so a changed answer reaches goods, money and PIN alike. `undoSaleChoice` joins
 * both steps with the judgement of reason and PIN into the record that the preview words.
 */
import { formatCurrency } from '@/lib/money';
import { inBaseUnits, roundBaseQuantity } from '@/lib/quantities/base';
import { numberOr } from '@/lib/values/server-row';
import { returnQuantityStep } from '../returns/eligibility';
import { undoStep4 } from './approval';
import { paidUndoCents, placeRefOf, remainingOf } from './goods';
import { BROUGHT_CASH, cashPaidOutCents, REFUND_WAYS } from './legs';
import type { PlannedLeg, UndoMoneyPlan } from './money';
import { planUndo, type UndoRequest } from './planner';
import {
  conditionOf,
  type UndoCondition,
  type UndoOptionId,
  type UndoPinRole,
  type UndoSaleInput,
  type UndoSaleLine,
  undoSkipsItemStep,
} from './sale';
import { chequesIn, chosenRefundMethod } from './tenders';

// What each step of the wizard shows for the answers so far, and whether it may be left.

export interface UndoPick {
  lineId: string;
  quantity: number;
  condition: UndoCondition;
  staffPlaceId: string | null;
}

export interface UndoAnswers {
  option: UndoOptionId;
  picks: readonly UndoPick[];
  refundMethod?: string | null;
  /** Out of whose drawer cash is paid back. The likeliest until one is chosen. */
  drawerUserId?: string | null;
  reasonCode?: string | null;
  otherText?: string;
}

export function undoStep1(sale: UndoSaleInput) {
  const { goodsDecision, nothingReason, options } = planUndo(sale);
  const nothingLeft = goodsDecision === 'nothing';
  return { title: 'What happened?', nothingLeft, nothingReason, showTimeline: nothingLeft, options };
}

/** A free line can't be picked; all of it comes back with any of its paid line. */
export function withFreePromoLines(lines: readonly UndoSaleLine[], picks: readonly UndoPick[]): UndoPick[] {
  // A pick made on a free line is thrown away and built anew from the paid line's pick, whose
  // condition and place it takes over. With 1 of a paid line picked and 2 of its free line left,
  // the free pick is 2.
  const free = lines.filter((line) => line.freeWithItemId);
  const paid = picks.filter(({ lineId }) => !free.some(({ id }) => id === lineId));
  const added = free.flatMap((line) => {
    const pick = paid.find(({ lineId, quantity }) => lineId === line.freeWithItemId && quantity > 0);
    return pick && remainingOf(line) > 0 ? [{ ...pick, lineId: line.id, quantity: remainingOf(line) }] : [];
  });
  return [...paid, ...added];
}

/** What wasn't supplied is refunded by itself, or with all the rest. */
function linesFor(option: UndoOptionId, lines: readonly UndoSaleLine[]): readonly UndoSaleLine[] {
  if (option === 'return_everything') return lines;
  return lines.filter((line) => Boolean(line.notSupplied) === (option === 'refund_unsupplied'));
}

function workingPicks({ lines }: UndoSaleInput, { option, picks }: UndoAnswers): UndoPick[] {
  if (option === 'return_some') return withFreePromoLines(lines, picks);
  // For the other options the typed quantities don't count: all that remains is taken, and a pick
  // only lends its condition and place. A free line looks for them under its paid line.
  return linesFor(option, lines).map((line) => {
    const pick = picks.find(({ lineId }) => lineId === (line.freeWithItemId ?? line.id));
    const staffPlaceId = pick?.staffPlaceId ?? null;
    return { lineId: line.id, quantity: remainingOf(line), condition: conditionOf(pick?.condition), staffPlaceId };
  });
}

function planOf(sale: UndoSaleInput, answers: UndoAnswers) {
  const picks = workingPicks(sale, answers);
  const request: UndoRequest = {
    option: answers.option,
    lines: picks.map(({ lineId, quantity, condition }) => ({ id: lineId, quantity, condition })),
    refundMethod: chosenRefundMethod(sale, answers.refundMethod),
  };
  // The option is read from this plan and not from step 1, because its PIN can depend on the
  // condition of the picked goods. It is undefined when the sale doesn't offer what was asked for.
  const plan = planUndo(sale, request);
  return { ...plan, picks, request, option: plan.options.find(({ id }) => id === answers.option) };
}

/** 0.17 of a carton of 12 would put 2.04 pieces on the shelf. */
function quantityProblemOf(line: UndoSaleLine, quantity: number): string | null {
  const [left, pieces] = [remainingOf(line), line.piecesInOne];
  const inPack = (count: number, size: number) =>
    `For ${count} of the ${size} in one ${line.uomLabel ?? 'pack'}, type ${roundBaseQuantity(count / size)}.`;
  // The margin absorbs the rounding of floating-point numbers: 0.1 + 0.2 comes out a hair above
  // 0.3 and still passes with 0.3 left.
  if (quantity > left + 1e-9) {
    const tooMany = `You can return ${left}. That is what is left.`;
    // Three bottles of a pack, counted as they stand there.
    const mayBePieces = pieces && Number.isInteger(quantity) && quantity <= pieces;
    // Somebody who types 3 for three bottles of a pack of 12, with half a pack left, is told how
    // to enter them, as 3 / 12 = 0.25 fits. With 0.2 left it wouldn't, and the hint is left out.
    return mayBePieces && roundBaseQuantity(quantity / pieces) <= left
      ? `${tooMany} ${inPack(quantity, pieces)}`
      : tooMany;
  }
  // Exactly what is left is accepted even if it makes no whole number of pieces; otherwise an odd
  // remainder could never be cleared.
  if (!pieces || quantity === left || Number.isInteger(inBaseUnits(quantity, pieces))) return null;
  if (pieces === 1) return 'Only whole ones can come back.';
  // Suggests the nearest count of pieces: 0.17 × 12 = 2.04 becomes 2, while 0.03 × 12 = 0.36 would
  // round to 0 and is lifted to 1.
  return inPack(Math.max(1, Math.round(quantity * pieces)), pieces);
}

export function undoStep2(sale: UndoSaleInput, answers: UndoAnswers) {
  const skipped = undoSkipsItemStep(answers.option);
  const { picks, stock, option } = planOf(sale, answers);
  const items = (skipped ? [] : linesFor(answers.option, sale.lines)).map((line) => {
    const pick = picks.find(({ lineId }) => lineId === line.id);
    const row = stock.find(({ lineId }) => lineId === line.id);
    // The quantity shown comes from the planned stock row, while `problem` below judges what was
    // typed.
    const [quantity, condition] = [row?.quantity ?? 0, conditionOf(pick?.condition)];
    const writeOff = condition !== 'sellable';
    return {
      lineId: line.id,
      name: line.name,
      uomLabel: line.uomLabel ?? null,
      remaining: remainingOf(line),
      quantity,
      step: returnQuantityStep(line),
      problem: quantityProblemOf(line, numberOr(pick?.quantity, 0)),
      // While nothing is picked, of all that is left.
      paidValueCents: paidUndoCents(line, quantity || remainingOf(line), sale),
      condition,
      writeOff,
      dropdownEnabled: !writeOff,
      notSupplied: line.notSupplied === true,
      goesBackTo: writeOff || line.notSupplied ? null : (placeRefOf(sale, pick?.staffPlaceId) ?? row?.place ?? null),
      freeWithItemId: line.freeWithItemId ?? null,
      lockedToPaidItem: Boolean(line.freeWithItemId),
    };
  });
  const qtyError = items.find(({ problem }) => problem)?.problem ?? null;
  // For a cancel no reason is given here and the step can be left freely; `undoSaleChoice` still
  // stops an option that isn't allowed.
  const blockedReason = skipped ? null : (option?.reason ?? null);
  return {
    title: 'Pick items & quantity',
    skipped,
    skipNote: skipped ? 'All items. Stock will be released.' : null,
    items,
    qtyError,
    blockedReason,
    canKeep: skipped || (!qtyError && !blockedReason && items.some(({ quantity }) => quantity > 0)),
  };
}

export type UndoItemRow = ReturnType<typeof undoStep2>['items'][number];

/**
 * `undoStep5` tells the coupon note from the others by comparing whole texts, so the note must be
 * this very constant wherever it is made.
 */
export const UNDO_COUPON_STAYS_USED = 'The coupon stays used.';

export const UNDO_CASH_IS_YOURS = 'This cash counts as paid out by you, not by whoever made the sale.';

function legText({ kind, method, amountCents, label }: PlannedLeg, currency: string): string {
  const money = formatCurrency(amountCents, currency);
  if (kind === 'this_sale_debt') return `${money} off what is owed on this sale`;
  if (kind === 'cancel_cheque') return `Cheque for ${money} is cancelled and handed back`;
  if (kind === 'older_debt') return `${money} off ${label}`;
  if (kind === 'store_credit') return `${money} kept as store credit`;
  // Asked before the general case, because `REFUND_WAYS` calls this way cash too, and the text
  // would no longer say who brings it.
  if (method === BROUGHT_CASH) return `${money} cash back, which a manager brings`;
  return method === 'cash' ? `${money} cash back` : `${money} back by ${REFUND_WAYS[method ?? ''] ?? method}`;
}

function moneyNotes(sale: UndoSaleInput, money: UndoMoneyPlan, currency: string): string[] {
  // Cash that a manager brings maps to cash as well, so it isn't taken for a refund that must be
  // sent.
  const sent = money.legs.find(({ kind, method }) => kind === 'refund' && REFUND_WAYS[method ?? ''] !== 'cash');
  const keepsCheque =
    !money.legs.some(({ kind }) => kind === 'cancel_cheque') && chequesIn(sale, 'received').length > 0;
  // Used only with `cashCappedByDrawer`, which stays false for an uncounted drawer, so the 0 put
  // in for a missing count isn't shown. A refund of 5000 against 3000 in the drawer is capped, and
  // the other 2000 becomes store credit or, for a walk-in, is brought by a manager.
  const drawer = `The drawer has ${formatCurrency(sale.drawerCashCents ?? 0, currency)} since the last cash-up.`;
  return [
    money.cashCappedByDrawer &&
      (money.storeCreditAllowed
        ? `${drawer} The rest stays as store credit.`
        : `${drawer} A manager brings the ${formatCurrency(money.cashShortfallCents, currency)} that it lacks.`),
    money.cashCappedByDrawer &&
      !money.storeCreditAllowed &&
      'If the customer takes other goods instead, sell those first.',
    sent && `The till does not send this refund. Pay it by ${REFUND_WAYS[sent.method ?? ''] ?? sent.method} yourself.`,
    (keepsCheque || chequesIn(sale, 'deposited').length > 0) &&
      'The cheque stands. What it pays beyond the debt becomes store credit when it clears.',
    money.cashRefundCents > 0 && money.cashGreyReason,
    sale.escrowHeldCents > 0 && 'The money of this order is still held in escrow.',
    !sale.stockTaken && 'No stock was taken for this order, so none goes back.',
    money.couponsStayUsed && UNDO_COUPON_STAYS_USED,
  ].filter((note): note is string => typeof note === 'string');
}

export function undoStep3(sale: UndoSaleInput, answers: UndoAnswers, currency = 'GHS') {
  const { money, request } = planOf(sale, answers);
  // Cash that a manager brings leaves no drawer, so a refund made of that alone offers none. A
  // chosen user who isn't on the list gives way to the first one.
  const drawers = cashPaidOutCents(money.legs) > 0 ? (sale.drawers ?? []) : [];
  return {
    title: 'Money',
    refundMethod: request.refundMethod ?? null,
    lines: money.legs.map((leg) => ({ ...leg, text: legText(leg, currency) })),
    notes: moneyNotes(sale, money, currency),
    cashRefundCents: money.cashRefundCents,
    cashNeedsManagerPin: money.cashNeedsManagerPin,
    drawers,
    drawer: drawers.find(({ userId }) => userId === answers.drawerUserId) ?? drawers[0] ?? null,
  };
}

export type UndoMoneyStep = ReturnType<typeof undoStep3>;

/** Null while the answers don't make an undo. The reason and the PIN are judged in `reason`. */
export function undoSaleChoice(sale: UndoSaleInput, answers: UndoAnswers, pin?: UndoPinRole | null, currency = 'GHS') {
  const { option, stock } = planOf(sale, answers);
  const [goods, money] = [undoStep2(sale, answers), undoStep3(sale, answers, currency)];
  if (!option?.allowed || !goods.canKeep) return null;
  // `undoStep4` hears of cash only when the plan really pays some, which may differ from what was
  // asked. `refundMethod` must therefore stand after the spread answers, to replace theirs.
  const reason = undoStep4({
    ...answers,
    ...sale,
    plannerReason: option.pinReason,
    plannerNeedsPin: option.needsPin,
    needsManagerApproval: option.needsManagerApproval,
    actorRole: sale.actor.role,
    cashNeedsManagerPin: money.cashNeedsManagerPin,
    refundMethod: money.cashRefundCents > 0 ? 'cash' : null,
    pinSupplied: pin,
  });
  return {
    saleId: sale.saleId,
    optionId: option.id,
    skipsItemStep: goods.skipped,
    money,
    lines: stock.map(({ place, ...row }) => {
      // `goesBackTo` carries the place that staff chose and comes first. A cancel has no item
      // rows, so there the place of the stock row stands.
      const chosen = goods.items.find(({ lineId }) => lineId === row.lineId)?.goesBackTo;
      return { ...row, placeId: (chosen ?? place)?.id ?? null };
    }),
    reason,
    reasonCode: answers.reasonCode ?? null,
    reasonLabel: reason.reasons.find(({ code }) => code === answers.reasonCode)?.label ?? '',
    otherText: answers.reasonCode === 'other' ? (answers.otherText?.trim() ?? '') : '',
  };
}

export type UndoChoice = NonNullable<ReturnType<typeof undoSaleChoice>>;

/** Nothing of it is written off. What was never supplied doesn't come back. */
export const allComesBackGood = ({ skipsItemStep, lines }: UndoChoice): boolean =>
  !skipsItemStep && lines.some(({ notSupplied }) => !notSupplied) && lines.every(({ sellable }) => sellable);
