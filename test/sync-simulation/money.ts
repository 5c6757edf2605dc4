/*
 * Compares the money that each till works out with what the server's books give for the till's
 * outlet, and returns one sentence for each difference. Drawer, payments, refunds and debts are
 * checked in turn, and a difference in one doesn't stop the others. An empty list means that all
 * agree, or that the comparison was skipped.
 */
import { moneyOf } from '../../server/books/money/money-in';
import { drawerCashOf } from '../../src/lib/reports/money-in/lines';
import type { Cashier } from './cashier';
import { OUTLET_IDS, type Shop } from './shop';

const RECORD_TABLES = ['customers', 'products', 'product_categories', 'customer_merges'];

/** Every till and the server name the same cash in the drawer, the same payments and the same debts. */
export async function findWrongMoney(shop: Shop, cashiers: readonly Cashier[]): Promise<string[]> {
  const isRecord = (id: string) => RECORD_TABLES.some((table) => shop.store.get(table, id));
  // An id that is in none of the record tables counts as money, also when the server has no such
  // row at all. One of them at a single till skips the comparison for all outlets.
  const hasGivenUpMoney = cashiers.some(({ givenUp }) => [...givenUp].some((id) => !isRecord(id)));
  if (hasGivenUpMoney) return [];
  const found: string[] = [];
  for (const outletId of OUTLET_IDS) {
    const here = cashiers.filter(({ device }) => device.computer.storeId === outletId);
    for (const cashier of here) found.push(...(await compareMoney(shop, cashier, outletId)));
  }
  return found;
}

async function compareMoney({ store }: Shop, { device }: Cashier, outletId: string): Promise<string[]> {
  const found: string[] = [];
  const customers = store.ofOutlet('customers', outletId).filter((row) => !row.deleted_at && !row.is_default);
  const { money, drawerCents, debts } = await device.run((till) =>
    till.readMoney(customers.map(({ id }) => String(id))),
  );
  const known = moneyOf(store, outletId);
  const expected = drawerCashOf(known).expectedCents;
  if (drawerCents !== expected)
    found.push(`${device.name} expects ${drawerCents} in the drawer, the server ${expected}`);
  for (const kind of ['events', 'refunds'] as const) {
    const [here, there] = [sumUp(money[kind]), sumUp(known[kind])];
    // Looked up both ways, as either side can have what the other lacks. A payment with different
    // sums gives two findings, one from each loop.
    for (const one of here) if (!there.includes(one)) found.push(`only ${device.name} has ${kind} ${one}`);
    for (const one of there) if (!here.includes(one)) found.push(`${device.name} lacks ${kind} ${one}`);
  }
  for (const { id, credit_balance_cents } of customers) {
    // A balance below 0 counts as owing nothing: -500 gives 0. A customer missing from the till's
    // answer has no dueCents, which is reported even where 0 is owed.
    const owed = Math.max(0, Number(credit_balance_cents ?? 0));
    const { dueCents, lines = [] } = debts.get(String(id)) ?? {};
    if (dueCents !== owed) found.push(`${device.name} says that ${id} owes ${dueCents}, the server ${owed}`);
    const asked = lines.reduce((sum, line) => sum + line.remainingCents, 0);
    // Reported only when too little is asked: with 4500 owed, lines of 3000 and 1000 are a
    // finding, a line of 5000 is not.
    if (asked < owed) found.push(`${device.name} asks ${asked} of ${id}, who owes ${owed}`);
  }
  return found;
}

interface Movement {
  id: string;
  method: string;
  amountCents: number;
  actorId: string | null;
}

/** A payment may be split differently where its shares came in another order. */
function sumUp(movements: readonly Movement[]): string[] {
  const sums = new Map<string, number>();
  for (const { id, method, actorId, amountCents } of movements) {
    // The number after the last colon is dropped, so a:0 with 300 and a:1 with 700 become one
    // entry of 1000. Method and actor stay in the key, so shares that differ in these are not
    // merged.
    const payment = `${id.replace(/:\d+$/, '')}, ${method}, by ${actorId}`;
    sums.set(payment, (sums.get(payment) ?? 0) + amountCents);
  }
  return [...sums].map(([payment, cents]) => `${payment}: ${cents}`);
}
