import { vi } from 'vitest';
import { previewCash } from '@/lib/checkout/cash-tender';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { newId } from '@/lib/ids';
import { collectCodPayment } from '@/services/orders/payment';
import { markOrderDelivered } from '@/services/orders/stages';
import {
  recordCustomerPaymentWithAllocations,
  recordCustomerSettlement,
  updateChequeStatus,
} from '@/services/receivables';
import { CHEQUE, sell } from '@/services/sales/testing';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { recordSale } from '../server/books/money/sales';
import { type TestServer, TINY } from '../server/testing';

/*
 * One day of a shop, worked out by hand. Prices hold 20 % tax: VAT 15, NHIL 2.5, GETFund 2.5.
 *
 *                                    by     total    tax   cash in   other
 *   yesterday  on account            Kofi   48.00   8.00
 *   1  cash, 2 at 60.00              Kofi  120.00  20.00    120.00
 *   2  mobile money                  Ama    96.00  16.00             96.00 mobile money
 *   3  on account                    Kofi   72.00  12.00             72.00 owed
 *   4  part paid in cash             Kofi  144.00  24.00     90.00   54.00 owed
 *   5  yesterday's debt is paid      Kofi                    48.00
 *   6  cheque, not cleared           Ama   240.00  40.00            240.00 open cheque
 *   7  one of sale 1 comes back      Kofi  -60.00 -10.00    -60.00
 *   8  cash, voided                  Kofi   36.00   6.00
 */
export const WORKED_DAY = {
  grossCents: 56_000,
  returnCents: 6000,
  netCents: 61_200,
  tickets: 5,
  basketCents: 12_240,
  itemsSold: 9,
  creditExtendedCents: 12_600,
  /** For the day's own sales. */
  receivedCents: 30_600,
  tax: {
    collectedCents: 11_200,
    creditedCents: 1000,
    netCents: 10_200,
    netByCode: { VAT: 7650, NHIL: 1275, GETFUND: 1275 },
  },
  tender: [
    { method: 'cash', cents: 26_400, count: 2 },
    { method: 'cheque', cents: 24_000, count: 1 },
    { method: 'mobile_money', cents: 9600, count: 1 },
    { method: 'on_account', cents: 7200, count: 1 },
  ],
  /** Before the return, which Kofi took. */
  cashiers: { kofi: { txCount: 3, netCents: 33_600 }, ama: { txCount: 2, netCents: 33_600 } },
  moneyIn: { totalCents: 35_400, cash: 25_800, momo: 9600, todays_sales: 30_600, old_debts: 4800, refunds: 6000 },
  openChequeCents: 24_000,
  drawerCents: 19_800,
  owedCents: 36_600,
  yesterdayNetCents: 4800,
} as const;

const { storeId, customerId, walkInId, cashier: kofi, owner: ama, products } = TINY;
const [cocoa, sugar] = products;
const DAY_MS = 86_400_000;

function figuresOf(totalCents: number) {
  const tax = totalCents / 6;
  const components = [
    { code: 'VAT', name: 'VAT', rate_percent: 15, cents: tax * 0.75 },
    { code: 'NHIL', name: 'NHIL', rate_percent: 2.5, cents: tax / 8 },
    { code: 'GETFUND', name: 'GETFund', rate_percent: 2.5, cents: tax / 8 },
  ];
  const tax_breakdown = { pricing_mode: 'inclusive_flat', components };
  return {
    store_id: storeId,
    subtotal_cents: totalCents - tax,
    tax_cents: tax,
    total_cents: totalCents,
    tax_breakdown,
  };
}

const twoOf = (product: { id: string; name: string }, totalCents: number) => ({
  product_id: product.id,
  product_name: product.name,
  quantity: 2,
  unit_price_cents: totalCents / 2,
  subtotal_cents: totalCents,
  tax_cents: totalCents / 6,
});

function ringUp(totalCents: number, method: string, more = {}, amount = totalCents): Promise<string> {
  const sale = { ...figuresOf(totalCents), cashier_id: kofi.id, customer_id: customerId };
  return sell({
    amount,
    currency: 'GHS',
    method,
    metadata: { ...sale, cartItems: [twoOf(cocoa, totalCents)], ...more },
  });
}

async function sellYesterday(): Promise<string> {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - DAY_MS });
  return ringUp(4800, 'on_account').finally(() => vi.useRealTimers());
}

/** Such a sale is made by the server, and the sync brings it. Its money has been released to the shop. */
async function sellByMobileMoney({ store }: TestServer): Promise<string> {
  const header = {
    ...figuresOf(9600),
    id: newId(),
    cashier_id: ama.id,
    customer_id: walkInId,
    payment_method: 'mobile_money',
    payment_status: 'completed',
    metadata: { amountReceivedCents: 9600, source: { type: 'pos', platform: 'pos', channel: 'in_store' } },
    created_at: new Date().toISOString(),
  };
  const lines = [{ ...twoOf(sugar, 9600), id: newId(), base_quantity: 2 }];
  store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
  await runSyncCycle('manual');
  return header.id;
}

function sellPartPaid(): Promise<string> {
  const account = { balanceCents: 0, olderDebts: [], chargeCents: 14_400, isNamed: true, formatMoney: String };
  const counted = previewCash(account, 9000, false);
  return ringUp(14_400, 'cash', { ...counted, salePaidCents: counted.appliedToThisSaleCents, isPartial: true }, 9000);
}

export async function takeOneBack(saleId: string, by = kofi): Promise<string> {
  const sale = await loadUndoSaleScreenInput({
    storeId,
    saleId,
    actor: { userId: by.id, role: by === kofi ? 'manager' : 'owner', name: null },
  });
  const lineId = sale?.lines[0]?.id;
  if (!sale || !lineId) throw new Error('There is nothing to take back.');
  const picks = [{ lineId, quantity: 1, condition: 'sellable', staffPlaceId: null }] as const;
  const undoId = newId();
  await postUndoSale(storeId, {
    undoId,
    sale,
    answers: { option: 'return_some', picks, reasonCode: 'wrong_item' },
    approval: { userId: by.id, role: by === kofi ? 'manager' : 'owner', label: 'Approver' },
  });
  return undoId;
}

/**
 * Works the day on the till of `withOpenTill`. Only the mobile money sale has met the server: the rest is still in the
 * outbox, as on a day without a network.
 */
export async function workTheDay(server: TestServer) {
  const mobileMoney = await sellByMobileMoney(server);
  const oldDebt = await sellYesterday();
  const cash = await ringUp(12_000, 'cash', { customer_id: walkInId });
  const onAccount = await ringUp(7200, 'on_account');
  const partPaid = await sellPartPaid();
  const money = { amountCents: 4800, type: 'payment' } as const;
  await recordCustomerSettlement({ storeId, customerId, recordedBy: kofi.id, money, idempotencyKey: newId() });
  const cheque = await ringUp(24_000, 'cheque', { cashier_id: ama.id, chequeDetails: CHEQUE });
  const returned = await takeOneBack(cash);
  const voided = await ringUp(3600, 'cash', { customer_id: walkInId });
  await voidTransaction(voided);
  const ids = { oldDebt, cash, mobileMoney, onAccount, partPaid, cheque, returned, voided };
  return { today: businessDateInTimezone(new Date()), ids };
}

/*
 * The evening of that day.
 *
 *                                            by     total    cash in   other
 *    9  a cheque for 100.00 clears: it pays
 *       sale 3 and 28.00 of sale 4           Kofi                      100.00 cheque
 *   10  order on delivery, paid at the door  Kofi    80.00     80.00
 *   11  the other one of sale 1 comes back   Ama    -60.00    -60.00
 */
export const WORKED_EVENING = {
  netCents: 63_200,
  /** Ama took the goods back that Kofi had sold. */
  cashiers: { kofi: 29_600, ama: 33_600 },
  moneyInCents: 53_400,
  clearedCheques: { key: 'cheque', cents: 10_000, count: 1 },
  drawerCents: 21_800,
  owedCents: 26_600,
  /** With yesterday's. */
  listed: { totalCents: 68_000, receivedCents: 41_400, outstandingCents: 26_600 },
} as const;

export async function workTheEvening({ cash }: { cash: string }) {
  const chequeDetails = { cheque_number: '77', bank_code: 'gcb', status: 'pending' } as const;
  const payment = { storeId, customerId, amountCents: 10_000, type: 'cheque', recordedBy: kofi.id } as const;
  const cheque = await recordCustomerPaymentWithAllocations({ ...payment, chequeDetails });
  for (const step of ['deposited', 'cleared'] as const) await updateChequeStatus(cheque.id, step);

  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  const order = { storeId, actorId: kofi.id, saleId: await ringUp(8000, 'cod', later), isPos: true };
  await collectCodPayment({ ...order, tender: 'cash' });
  await markOrderDelivered(order);
  await takeOneBack(cash, ama);
}
