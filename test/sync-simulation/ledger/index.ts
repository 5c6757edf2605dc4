import { drawerCashOf } from '@/lib/reports/money-in/lines';
import { chequeStatus } from '../../../server/books/money/credit';
import { moneyOf } from '../../../server/books/money/money-in';
import type { Cashier } from '../cashier';
import { MEMBER_ID, OPENING_DEBTS, OUTLET_IDS, products, type Shop, storeId } from '../shop';
import { type Outcome, outcomesOf, type Request, sum } from './outcomes';
import { Deeds, type Sale } from './told';

/**
 * Goods out, less money taken in, plus money paid back, is what a customer owes, and the drawer holds its cash: by what
 * people did, and never by what the server has booked.
 */
export async function findWrongAccounts(shop: Shop, cashiers: readonly Cashier[]): Promise<string[]> {
  const found: string[] = [];
  for (const outletId of OUTLET_IDS) {
    const deeds = new Deeds((id, { cents, type }) => {
      const row = shop.store.get('credit_transactions', id);
      return row?.amount_cents === cents && row.type === type;
    });
    const here = cashiers.filter(({ device }) => device.computer.storeId === outletId);
    const computers = new Map(here.map((cashier) => [cashier.device.computer, cashier.device]));
    for (const device of computers.values()) await deeds.hear(device);
    const isLost = (id: string) => !shop.store.get('credit_transactions', id);
    // A till drops a charge that was refused when its sale is undone. One that is only lost differs from the till's.
    const givenUp = [...deeds.charges, ...here.flatMap((cashier) => [...cashier.givenUp])];
    for (const id of givenUp.filter(isLost)) deeds.giveUp(id);
    const { requests = [] } = here[0] ?? {};
    const truth = { shop, outletId, deeds, requests };
    found.push(...findWrongParcels(truth), ...findWrongDebts(truth), ...findWrongDrawer(truth));
  }
  return found;
}

interface Truth {
  shop: Shop;
  outletId: string;
  deeds: Deeds;
  requests: readonly Request[];
}

/** What may have become of a sale, given what has left for it. */
function outcomesNow({ shop, deeds, requests }: Truth, sale: Sale): Outcome[] {
  const own = requests.filter(({ saleId }) => saleId === sale.id);
  const outcomes = outcomesOf(sale, deeds, own);
  if (!sale.isOrder) return outcomes;
  const moves = shop.store.having('inventory_adjustments', 'reference_id', sale.id);
  return outcomes.filter(({ parcel }) =>
    products.every(({ id }) => {
      const packed = [...(parcel?.lines.values() ?? [])].filter(({ productId }) => productId === id);
      const left = moves.filter(({ product_id }) => product_id === id).map((row) => -Number(row.quantity_change));
      return sum(left) === sum(packed.map(({ quantity }) => quantity));
    }),
  );
}

function findWrongParcels(truth: Truth): string[] {
  const orders = [...truth.deeds.sales.values()].filter(({ isOrder }) => isOrder);
  return orders
    .filter((order) => outcomesNow(truth, order).length === 0)
    .map(({ id }) => `the server has other goods gone for order ${id} than people packed`);
}

function findWrongDebts(truth: Truth): string[] {
  const { shop, outletId, deeds } = truth;
  const { store, paidByPhone } = shop;
  const winnerOf = (id: string | null): string | null => {
    const merged = id && store.get('customer_merges', id);
    return merged ? winnerOf(String(merged.winner_id)) : id;
  };
  const sales = [...deeds.sales.values()];
  return store.ofOutlet('customers', outletId).flatMap((customer) => {
    if (customer.is_default || [...deeds.inDoubt].some((id) => winnerOf(id) === customer.id)) return [];
    const isOwn = ({ customerId }: { customerId: string | null }) => winnerOf(customerId) === customer.id;
    const own = new Set(sales.filter(isOwn).map(({ id }) => id));
    const isCounted = ([id, { type }]: [string, { type: string }]) =>
      type !== 'cheque' || chequeStatus(store.get('credit_transactions', id) ?? {}) === 'cleared';
    const rest = [
      ...(outletId === storeId && customer.id === MEMBER_ID ? OPENING_DEBTS : []),
      ...deeds
        .moneyTaken()
        .filter(([, payment]) => isOwn(payment))
        .filter(isCounted)
        .map(([, { cents }]) => cents),
      ...[...deeds.paidOut.values()].filter(({ saleId }) => own.has(saleId)).map(({ cents }) => cents),
      ...paidByPhone.filter(isOwn).map(({ cents }) => -cents),
      ...sales.filter(isOwn).map(({ id, paidCents }) => (deeds.voided.has(id) ? 0 : -paidCents)),
    ];
    let right = new Set([sum(rest)]);
    for (const sale of sales.filter(isOwn)) {
      const outcomes = outcomesNow(truth, sale);
      right = new Set([...right].flatMap((cents) => outcomes.map(({ worthCents }) => cents + worthCents)));
    }
    const owed = Number(customer.credit_balance_cents ?? 0);
    return right.has(owed) ? [] : [`${customer.id} owes ${owed}, and by what people did ${[...right].join(' or ')}`];
  });
}

function findWrongDrawer({ shop, outletId, deeds }: Truth): string[] {
  // Cash that is taken for an order without a debt stands on the order alone.
  if (deeds.inDoubt.size > 0) return [];
  const expected = sum([
    ...[...deeds.sales.values()].map(({ id, method, paidCents }) =>
      method === 'cash' && !deeds.voided.has(id) ? paidCents : 0,
    ),
    ...deeds.moneyTaken().map(([, { type, cents }]) => (type === 'payment' ? -cents : 0)),
    ...[...deeds.paidOut.values()].map(({ cashCents }) => -cashCents),
  ]);
  const { expectedCents } = drawerCashOf(moneyOf(shop.store, outletId));
  return expected === expectedCents ? [] : [`the drawer holds ${expected}, and the server expects ${expectedCents}`];
}
