import { describe, expect, it, onTestFinished } from 'vitest';
import { getLocalDb } from '@/db';
import { newCartLine } from '@/lib/cart/line-pricing';
import { previewCash } from '@/lib/checkout/cash-tender';
import { WALK_IN_STORE_CREDIT_MESSAGE } from '@/lib/sales/recording/store-credit';
import type { PaymentRequest } from '@/lib/sales/tenders';
import { readRecord } from '@/lib/values/server-row';
import { getProductsLocal } from '@/services/catalog/product-service/local-list';
import { persistStorePosPaymentOverride } from '@/services/settings/pos-payment-policy';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../../server/testing';
import { getOutstandingSalePaymentCents } from '../collect';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  readBalance,
  readCocoaStock,
  readSale,
  sell,
  withOpenTill,
} from '../testing';
import { paymentService } from '.';

const { storeId, cashier, walkInId } = TINY;
const server = withOpenTill();
const run = async (sql: string) => (await getLocalDb()).execAsync(sql);

interface Account {
  balanceCents: number;
  olderDebts: { saleId: string; remainingCents: number }[];
}

/** Store credit comes from change that was kept, a debt from a sale on account. */
async function openAccount(balanceCents: number): Promise<Account> {
  if (balanceCents > 0) {
    return {
      balanceCents,
      olderDebts: [{ saleId: await sell(cocoaFor(balanceCents, 'on_account')), remainingCents: balanceCents }],
    };
  }
  if (balanceCents < 0)
    await sell(cocoaFor(100, 'cash', 100 - balanceCents, { changeToCredit: true, newCredit: -balanceCents }));
  return { balanceCents, olderDebts: [] };
}

/** Cash for a sale of 100.00, as the payment sheet counts it. */
const cash =
  (handedOver: number, keepChange = false) =>
  (account: Account) => {
    const counted = previewCash(
      { ...account, chargeCents: 10_000, isNamed: true, formatMoney: String },
      handedOver,
      keepChange,
    );
    const { appliedToThisSaleCents: salePaidCents, isPartialPayment: isPartial } = counted;
    return cocoaFor(10_000, 'cash', handedOver, { ...counted, salePaidCents, isPartial });
  };

const by =
  (method: string, amount = 10_000, metadata = {}) =>
  () =>
    cocoaFor(10_000, method, amount, metadata);

const cashThenCheque = ({ olderDebts }: Account) =>
  cocoaFor(10_000, 'cheque', 8000, {
    chequeDetails: CHEQUE,
    splitCashReceivedCents: 5000,
    debtCleared: 3000,
    olderAllocationLines: [{ saleId: olderDebts[0]?.saleId, amountCents: 3000 }],
  });

describe('a sale of 100.00', () => {
  type Example = [
    string,
    before: number,
    (account: Account) => PaymentRequest,
    credit: number,
    received: number,
    charged: number,
    after: number,
  ];
  // biome-ignore format: a table
  const EXAMPLES: Example[] = [
    ['cash with change',                           0, cash(12_000),             0, 10_000,      0,      0],
    ['change kept as store credit',                0, cash(12_000, true),       0, 10_000,      0,  -2000],
    ['a part payment',                             0, cash(6000),               0,   6000,   4000,   4000],
    ['cash that also clears an older debt',     3000, cash(15_000),             0, 10_000,      0,      0],
    ['cash that the older debt takes first',    3000, cash(10_000),             0,   7000,   3000,   3000],
    ['cash that the older debt takes wholly',   3000, cash(2000),               0,      0, 10_000, 11_000],
    ['store credit and cash',                  -3000, cash(7000),            3000,   7000,      0,      0],
    ['store credit and too little cash',       -3000, cash(6000),            3000,   6000,   1000,   1000],
    ['on account',                                 0, by('on_account'),         0,      0, 10_000, 10_000],
    ['on account after store credit',          -3000, by('on_account'),      3000,      0,   7000,   7000],
    ['on account, all by store credit',      -12_000, by('on_account'),    10_000,      0,      0,  -2000],
    ['on delivery after store credit',         -3000, by('cod'),             3000,      0,   7000,   7000],
    ['a cheque after store credit',            -3000, by('cheque', 7000, { chequeDetails: CHEQUE }), 3000, 0, 7000, 7000],
    ['a cheque on credit that is gone',            0, by('cheque', 7000, { chequeDetails: CHEQUE, creditApplied: 3000 }), 0, 0, 10_000, 10_000],
    ['cash on an older debt, then a cheque',    3000, cashThenCheque,           0,   2000,   8000,   8000],
    ['store credit alone',                   -15_000, by('card', 10_000, { settleWithStoreCredit: true }), 10_000, 0, 0, -5000],
    ['store credit and a card',                -3000, by('card', 7000, { recordTenderRemainder: true }), 3000, 7000, 0, 0],
  ];

  it.each(EXAMPLES)('%s', async (_name, before, request, credit, received, charged, after) => {
    const account = await openAccount(before);
    await expectServerToAgree(server());
    const id = await sell(request(account));
    const sale = await readSale(id);
    expect({
      credit: readRecord(sale?.source)?.creditApplied ?? 0,
      received: sale?.amount_paid_cents,
      charged: await getOutstandingSalePaymentCents(id),
      after: await readBalance(),
    }).toEqual({ credit, received, charged, after });
    expect(credit + received + charged).toBe(10_000);
    expect(sale?.buyer_payment_status === 'paid').toBe(charged === 0);
    for (const { saleId } of account.olderDebts)
      expect(await getOutstandingSalePaymentCents(saleId)).toBe(after - charged);
    const ledger = "SELECT TOTAL(amount_cents) AS cents FROM credit_transactions WHERE type <> 'cheque'";
    expect(await readRows(ledger)).toEqual([{ cents: after }]);
    await expectServerToAgree(server());
  });
});

it('spends store credit once when two sales ask for it at the same moment', async () => {
  await openAccount(-3000);
  await Promise.all([sell(by('on_account')()), sell(by('on_account')())]);
  expect(await readRows("SELECT amount_cents FROM credit_transactions WHERE notes LIKE 'Store credit%'")).toEqual([
    { amount_cents: 3000 },
  ]);
});

it.each([
  ['a cheque', 'cheque', 1800],
  ['cash that goes to an older debt', 'cash', 800],
])('lets a customer over the credit limit buy with %s, as the till does', async (_, method, due) => {
  const account = await openAccount(800);
  await expectServerToAgree(server());
  const limit = { block_business_credit_limit: true, default_credit_limit_cents: 500 };
  server().store.change({}, (write) => write.put('store_settings', { store_id: storeId, ...limit }));
  const cash = previewCash({ ...account, chargeCents: 600, isNamed: true, formatMoney: String }, 600);
  const split = { ...cash, isPartial: true, salePaidCents: cash.appliedToThisSaleCents };
  await sell(
    method === 'cash' ? cocoaFor(600, 'cash', 600, split) : cocoaFor(1000, 'cheque', 1000, { chequeDetails: CHEQUE }),
  );
  await expectServerToAgree(server());
  expect(await readBalance()).toBe(due);
});

it('takes packs and fractions from the shelf in base units, and goods to be delivered not yet', async () => {
  const pack = { product_id: TINY.products[0].id, quantity: 3, conversion_factor: 1.1, unit_price_cents: 1000 };
  const weighed = { product_id: pack.product_id, quantity: 0.29, unit_price_cents: 50 };
  await sell(cocoaFor(3015, 'cash', 3015, { cartItems: [pack, weighed] }));
  await sell(by('cod')());
  expect(await readCocoaStock()).toBe(20.41);
  expect(await readRows('SELECT base_quantity, subtotal_cents FROM sale_items ORDER BY rowid LIMIT 2')).toEqual([
    { base_quantity: 3.3, subtotal_cents: 3000 },
    { base_quantity: 0.29, subtotal_cents: 15 },
  ]);
  await expectServerToAgree(server());
});

it('takes a warehouse seller’s goods from the warehouse, and a visit’s from the van', async () => {
  await run(`INSERT INTO inventory_locations (id, store_id, location_type, assigned_user_id)
    VALUES ('depot', NULL, 'warehouse', NULL), ('van', '${storeId}', 'agent_bag', '${cashier.id}')`);
  await sell(by('cash', 10_000, { visit_id: 'visit-1' })());
  await run("UPDATE store_members SET sells_from_location_id = 'depot'");
  await sell(by('cash', 10_000, { visit_id: 'visit-2' })());
  expect(
    await readRows('SELECT location_id, quantity_base FROM inventory_balances WHERE quantity_base < 0 ORDER BY 1'),
  ).toEqual([
    { location_id: 'depot', quantity_base: -2 },
    { location_id: 'van', quantity_base: -2 },
  ]);
  expect(await readRow('inventory', `product_id = '${TINY.products[0].id}'`)).toMatchObject({ quantity: 24 });
});

const unapproved = [{ product_id: 'p', price_cents: 1, price_source: 'agreed' }];
const cheque = by('cheque', 10_000, { chequeDetails: CHEQUE });

it.each<[string, () => PaymentRequest, (() => Promise<unknown>)?]>([
  [WALK_IN_STORE_CREDIT_MESSAGE, by('cash', 9500, { customer_id: walkInId, creditApplied: 500 })],
  [WALK_IN_STORE_CREDIT_MESSAGE, by('cash', 12_000, { customer_id: null, changeToCredit: true, newCredit: 2000 })],
  ['Named customer required for On account', by('on_account', 10_000, { customer_id: null })],
  ['Could not save the sale: sale details are incomplete', by('cod', 10_000, { cartItems: [] })],
  ['Store credit does not cover this sale.', by('cash', 10_000, { settleWithStoreCredit: true })],
  ['Cheque details are required', by('cheque', 10_000, { chequeDetails: { ...CHEQUE, bankCode: ' ' } })],
  ['Cheque is not enabled for this store.', cheque, () => persistStorePosPaymentOverride(storeId, ['cash'], [])],
  ['This cheque number is already recorded', cheque, () => sell(cheque())],
  ['Dynamic pricing line is missing approval', by('cash', 1, { cartItems: unapproved })],
  ['This store is closing', by('cash'), () => run('UPDATE stores SET accepts_new_commerce = 0')],
  [
    'Team members cannot sell',
    by('cash', 10_000, { cashier_id: null }),
    () => run("UPDATE store_members SET role = 'team_member'"),
  ],
  ['Unsupported payment method: voucher', by('voucher')],
])('writes nothing and says: %s', async (message, request, prepare) => {
  await prepare?.();
  const written = () => readRows('SELECT id FROM sales UNION ALL SELECT id FROM inventory_adjustments');
  const before = await written();
  expect(await paymentService.processPayment(request())).toEqual({
    success: false,
    status: 'failed',
    message: expect.stringContaining(message),
  });
  expect(await written()).toEqual(before);
});

it('says that the outlet is closing before anybody counts money', async () => {
  await run('UPDATE stores SET accepts_new_commerce = 0');
  expect(await paymentService.refusalOfAnyTender()).toContain('This store is closing');
});

it('takes no tender while the cart holds goods that are no longer sold', async () => {
  onTestFinished(() => void useCartStore.setState({ items: [] }));
  const [line] = (await getProductsLocal(storeId)).map((product) => newCartLine(product, null, null));
  useCartStore.setState({ items: line && [{ ...line, unavailable_reason: 'No longer sold here' }] });
  await expect(sell(by('card')())).rejects.toThrow('Remove lines that are no longer sold here');
});
