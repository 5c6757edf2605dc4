/*
 * Fills the customer accounts of a demo shop with opening debts, credit left with the shop, and
 * cheques at different stages. Entries go through postCredit, with entryOf supplying the columns
 * they share; debts are positive cents, payments and cheques negative. A cheque first needs its
 * sale, whose id, total and time recordCheque copies. A cleared one is then allocated to that sale
 * and the order is settled. Entries are stamped from the store's clock, so that has to stand at
 * the right moment before a call.
 */
import { postCredit } from '../books/money/credit';
import { settleOrder } from '../books/orders/settle-order';
import type { Row } from '../data/rows';
import { DAY, type Shop, sell, type Trade } from './trade';

/** Taken so many days ago from that customer; each later step follows two days after the one before. */
const CHEQUES: { daysAgo: number; from: string; bank: string; steps: string[]; dueInDays?: number }[] = [
  { daysAgo: 21, from: 'Hilltop Guest House', bank: 'ecobank', steps: ['deposited', 'cleared'] },
  { daysAgo: 12, from: 'Labadi Beach Kiosk', bank: 'fidelity', steps: ['deposited', 'bounced'] },
  { daysAgo: 8, from: 'Nima Mini Mart', bank: 'calbank', steps: ['cancelled'] },
  { daysAgo: 4, from: 'Good Shepherd Clinic', bank: 'stanbic', steps: ['deposited'] },
  { daysAgo: 2, from: 'Sunrise Bakery', bank: 'gcb', steps: [] },
  { daysAgo: 1, from: 'Kaneshie Cold Store', bank: 'absa', steps: [], dueInDays: 14 },
];

/**
 * Steps are multiples of DAY, and the ISO form lets recordCheque cut a plain date from the first
 * ten characters.
 */
const later = (time: Date, days: number) => new Date(time.getTime() + days * DAY).toISOString();

function entryOf({ store, random }: Trade, { outlet, team }: Shop, customer: Row | undefined): Row {
  const made = { id: random.id(), recorded_by: team.cashiers[0], created_at: store.now().toISOString() };
  return { ...made, store_id: outlet.id, customer_id: customer?.id, transaction_id: null };
}

/** Debts from the paper book, which no sale explains. */
export function carryOverBalances(trade: Trade, shop: Shop): void {
  for (const [name, amount_cents] of Object.entries({
    'Madina Provisions': 42_000,
    'Ashaiman Retail Stores': 18_500,
  })) {
    const entry = entryOf(
      trade,
      shop,
      shop.customers.find((row) => row.name === name),
    );
    postCredit(trade.write, trade.store, { ...entry, type: 'debit', amount_cents, notes: 'Opening balance' });
  }
}

/** Two people who have left money with the shop. */
export function grantStoreCredit(trade: Trade, shop: Shop): void {
  const people = shop.customers.filter((row) => row.party_type === 'person');
  [15_000, 3_500].forEach((cents, index) => {
    // The minus makes this credit: 15,000 cents left by the first person is posted as -15,000, the
    // opposite sign of an opening debt.
    const entry = { ...entryOf(trade, shop, people[index]), type: 'payment', amount_cents: -cents };
    postCredit(trade.write, trade.store, { ...entry, notes: `added_to_credit pay_key:${trade.random.id()}` });
  });
}

export function takeCheques(trade: Trade, shop: Shop, daysAgo: number, time: Date): void {
  const { store, write } = trade;
  // A cheque is taken on the call whose daysAgo equals its own, so a day without a match does
  // nothing.
  for (const { from, bank, steps, dueInDays = 0 } of CHEQUES.filter((cheque) => cheque.daysAgo === daysAgo)) {
    const customer = shop.customers.find((row) => row.name === from);
    const sale = sell(trade, shop, time, { customer, method: 'cheque' });
    if (!sale) continue;
    const cheque = recordCheque(trade, shop, sale, { bank, steps, dueInDays });
    if (!steps.includes('cleared')) continue;
    // The allocation names its sale by sale_id, so the null transaction_id of the shared columns
    // is left out.
    const { transaction_id: _, ...entry } = entryOf(trade, shop, customer);
    const share = { credit_transaction_id: cheque.id, sale_id: sale.id, amount_cents: sale.total_cents };
    // Dated like the clearing step: for deposited and cleared, 2 * 2 gives four days after the
    // given time.
    write.put('payment_allocations', {
      ...entry,
      ...share,
      status: 'applied',
      created_at: later(time, 2 * steps.length),
    });
    // Follows the allocation, so that the cleared cheque is already in the books when the order is
    // settled.
    settleOrder(write, store, String(sale.id));
  }
}

/** A cheque for all of a sale that was just made. */
export function recordCheque(
  trade: Trade,
  shop: Shop,
  sale: Row,
  { bank, steps = [], dueInDays = 0 }: { bank: string; steps?: string[]; dueInDays?: number },
): Row {
  const time = new Date(String(sale.created_at));
  const total = Number(sale.total_cents);
  const number = String(trade.random.between(100_000, 999_999));
  // Pending sits at index 0, so a bounced cheque reads pending on day 0, deposited on day 2 and
  // bounced on day 4. The last entry gives the current status, and those after the first also
  // become columns such as deposited_at.
  const history = ['pending', ...steps].map((status, index) => ({ status, at: later(time, 2 * index) }));
  return postCredit(trade.write, trade.store, {
    ...entryOf(trade, shop, trade.store.get('customers', String(sale.customer_id))),
    transaction_id: sale.id,
    visit_id: sale.visit_id ?? null,
    type: 'cheque',
    amount_cents: -total,
    notes: `Cheque tender ${number}`,
    cheque_details: {
      cheque_number: number,
      bank_code: bank,
      amount_cents: total,
      received_at: time.toISOString(),
      cheque_date: later(time, dueInDays).slice(0, 10),
      due_date: later(time, dueInDays).slice(0, 10),
      status: history.at(-1)?.status,
      status_history: history,
      ...Object.fromEntries(history.slice(1).map(({ status, at }) => [`${status}_at`, at])),
      ...(steps.includes('cancelled') && { cancel_reason: 'Words and figures differ' }),
    },
  });
}
