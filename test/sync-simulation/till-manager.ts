// Runs on a device: what a manager does about orders, money and vans, and what the till then says of the money.

import { drawerCashOf } from '@/lib/reports/money-in/lines';
import type { UndoAnswers } from '@/lib/sales/undo/steps';
import { loadRepBookingEditContext, saveRepBookingEdit } from '@/services/orders/booking-edit';
import {
  type ChequeAction,
  listCustomerDebtLines,
  recordCustomerPaymentWithAllocations,
  updateChequeStatus,
} from '@/services/receivables';
import { createCashCounter } from '@/services/reports/cash-up/save';
import { loadMoneyIn } from '@/services/reports/money-in';
import { settleOutstandingSalePayment } from '@/services/sales/collect';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { adjustFloorStock } from '@/services/stock/floor-adjustment';
import { forceReleaseVan, settleVan } from '@/services/stock/vans';
import { listFieldStock } from '@/services/stock/vans/field-stock';
import { loadVanSettleDraft } from '@/services/stock/vans/settle-draft';
import { openSession } from './till-writes';

const CRASH =
  /sqlite|undefined|null \(|not a function|closed|cannot read|no such|constraint|syntax|cannot convert|NaN/i;

/** Many of these acts come too late, and the till says so in words. What looks like a crash is a fault. */
async function unlessTold<T>(write: Promise<T>): Promise<T | null> {
  try {
    return await write;
  } catch (error) {
    if (!(error instanceof Error) || error instanceof TypeError || CRASH.test(error.message)) throw error;
    return null;
  }
}

async function undo(undoId: string, saleId: string, answers: Omit<UndoAnswers, 'picks' | 'reasonCode'>): Promise<void> {
  const { storeId, userId } = openSession();
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor: { userId, role: 'manager', name: null } });
  if (!sale) return;
  const refundMethod = sale.refundableCents > 0 ? answers.refundMethod : null;
  const approval = { userId, role: 'manager', label: 'Manager' } as const;
  const all = { ...answers, refundMethod, picks: [], reasonCode: 'wrong_item' };
  await unlessTold(postUndoSale(storeId, { undoId, sale, answers: all, approval }));
}

export const cancelOrder = (undoId: string, saleId: string, refundMethod: string) =>
  undo(undoId, saleId, { option: 'cancel_whole_order', refundMethod });

export const refundMissing = (undoId: string, saleId: string) =>
  undo(undoId, saleId, { option: 'refund_unsupplied', refundMethod: 'cash' });

/** Whether it was saved, as far as the till knows. */
export async function editOrder(orderId: string, quantity: number): Promise<boolean> {
  const { storeId } = openSession();
  const order = await unlessTold(loadRepBookingEditContext(storeId, orderId));
  if (!order || order.readOnly) return false;
  const items = order.items.map(({ id }) => ({ id, quantity }));
  return (await unlessTold(saveRepBookingEdit({ storeId, orderId, items, customerConfirmed: true }))) !== null;
}

export async function settleSale(saleId: string, collectType: 'payment' | 'mobile_money'): Promise<void> {
  const { storeId, userId: recordedBy } = openSession();
  await unlessTold(settleOutstandingSalePayment({ saleId, storeId, recordedBy, collectType }));
}

export async function takeCheque(mark: string, customerId: string, amountCents: number): Promise<void> {
  const { storeId, userId: recordedBy } = openSession();
  const chequeDetails = {
    cheque_number: mark.slice(0, 6),
    bank_code: 'gcb',
    cheque_date: '2026-03-01',
    due_date: '2026-03-08',
    status: 'pending',
    amount_cents: amountCents,
  } as const;
  const money = { amountCents, type: 'cheque', chequeDetails } as const;
  await unlessTold(recordCustomerPaymentWithAllocations({ storeId, customerId, notes: mark, recordedBy, ...money }));
}

export async function countCash(countedCents: number): Promise<void> {
  await unlessTold(createCashCounter()({ storeId: openSession().storeId, countedCents }));
}

export async function setAsideDamaged(notes: string, productId: string, quantity: number): Promise<void> {
  const { storeId, userId } = openSession();
  const entry = { mode: 'remove', reason: 'damage', notes, quantity } as const;
  await adjustFloorStock({ ...entry, storeId, userId, productId, units: [] });
}

export async function moveCheque(id: string, step: ChequeAction): Promise<void> {
  await unlessTold(updateChequeStatus(id, step, { userId: openSession().userId }));
}

/** A manager empties a rep's van, or takes it from them. Whoever gets no answer sends the same again. */
export async function emptyVan(id: string, missing: number, isRelease: boolean): Promise<void> {
  const { storeId } = openSession();
  const vans = (await unlessTold(listFieldStock(storeId))) ?? [];
  const repUserId = vans.find((van) => van.assigned_user_id)?.assigned_user_id;
  const draft = repUserId && (await unlessTold(loadVanSettleDraft(storeId, repUserId, 'settle')));
  if (!draft) return;
  const counted = draft.lines.map(({ productId, expected }) => [productId, Math.max(0, expected - missing)]);
  const request = {
    id,
    locationId: draft.vanId,
    repUserId,
    cashCountedCents: 1000,
    countedByProduct: Object.fromEntries(counted),
    lines: draft.lines,
    lastCountId: draft.lastCountId,
  };
  const send = () =>
    isRelease ? forceReleaseVan(storeId, { ...request, reason: 'Ill' }) : settleVan(storeId, request);
  await unlessTold(send().catch(send));
}

/** The drawer, each payment and refund, and what every customer owes for what. */
export async function readMoney(customerIds: readonly string[]) {
  const { storeId } = openSession();
  const money = await loadMoneyIn({ storeId, preset: 'all', scope: 'shop' });
  const debts = new Map<string, Awaited<ReturnType<typeof listCustomerDebtLines>>>();
  for (const id of customerIds) debts.set(id, await listCustomerDebtLines(storeId, id));
  return { money, drawerCents: drawerCashOf(money).expectedCents, debts };
}
