/*
 * Builds the reports on payments, daily takings, tax, debts and institutions. Those on a period go
 * through the sales of the scope once and add them up in maps before any row is made. Those on
 * debts go through the customers of each outlet instead and look at today's balances, whatever the
 * period. The institution book does both and joins the results under one key. Amounts stay in
 * cents throughout.
 */
import { customerDueCents, storeCreditCents } from '../../src/lib/receivables/customer-due';
import { ageOfDue } from '../../src/lib/reports/merchant/aging';
import { formatTenderMethod, methodIdOf } from '../../src/lib/reports/sale-rules';
import { createTaxTally, type TaxedRefund, taxesInMoneyThereIs } from '../../src/lib/reports/sales/tax';
import { averageCents } from '../../src/lib/reports/sales/totals';
import { signedCents, sumCents } from '../../src/lib/sales/cents';
import { openDebtsOf } from '../books/money/allocations';
import { balanceEffect } from '../books/money/credit';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { inPortions } from '../data/turns';
import { listRows } from './row-list';
import { eachSale, nameOfOutlet, type ReportBuilder, type ReportScope } from './scope';

// Reports about money: how it came, what is owed, what is tax.

/** Each sale whole under the tender it was rung up with, as in the day close. */
export const paymentMix: ReportBuilder = async (scope) => {
  // Keyed by the label people see, so payment methods that are formatted to the same label share a
  // line.
  const tenders = new Map<string, { tx_count: number; cents: number }>();
  await eachSale(scope, ({ row, isReturn, netCents }) => {
    // Returns are left out altogether, so they lower neither the amounts nor the counts here.
    if (isReturn) return;
    const label = formatTenderMethod(methodIdOf(row.payment_method));
    const sum = tenders.get(label) ?? { tx_count: 0, cents: 0 };
    tenders.set(label, { tx_count: sum.tx_count + 1, cents: sum.cents + netCents });
  });
  // Both amount fields carry the same sum.
  const rows = [...tenders].map(
    ([name, { tx_count, cents }]): Row => ({
      name,
      tx_count,
      net_merchandise_cents: cents,
      amount_cents: cents,
    }),
  );
  return { rows: rows.sort((a, b) => Number(b.amount_cents) - Number(a.amount_cents)) };
};

/** A line a day, all outlets together. */
export const dailySummary: ReportBuilder = async (scope) => {
  const days = new Map<string, { net: number; count: number }>();
  await eachSale(scope, ({ date, netCents, isReturn }) => {
    const sum = days.get(date) ?? { net: 0, count: 0 };
    // A return changes the day's net but isn't counted as a sale. With sales of 5000 and 3000 and
    // a return of -1000, the day has a net of 7000 over 2 sales, and the average is taken from
    // those. A day with nothing but returns still gets a line, with a count of 0.
    days.set(date, { net: sum.net + netCents, count: sum.count + Number(!isReturn) });
  });
  return {
    rows: [...days]
      .sort(([a], [b]) => b.localeCompare(a))
      .map(([date, { net, count }]) => ({
        name: date,
        date,
        net_merchandise_cents: net,
        amount_cents: net,
        visit_count: count,
        average_ticket_cents: averageCents(net, count),
        age_label: `${count} ${count === 1 ? 'sale' : 'sales'}`,
      })),
  };
};

/** A return takes the tax of its goods off the sale that it belongs to, in that sale's days. */
export const taxReport: ReportBuilder = async (scope) => {
  // Returns are gathered up front without looking at the report's days, so goods brought back
  // after the period still lower the tax of a sale within it.
  const tallies = new Map(
    scope.outlets.map((outlet) => [
      outlet.id,
      { tally: createTaxTally(), returns: returnsBySale(scope.store, outlet) },
    ]),
  );
  await eachSale(scope, ({ id, row, isReturn, notSuppliedCents, outlet }) => {
    const own = tallies.get(outlet.id);
    // Returns come in through the map made above, under the sale they belong to. Collecting them
    // here as well would count them a second time.
    if (isReturn || !own) return;
    const { tax_breakdown } = row;
    // False where everything was supplied, and spreading false adds nothing. Otherwise the whole
    // row goes along with its lines that weren't deleted, for the tally to work out what fell
    // short.
    const cameShort = notSuppliedCents > 0 && {
      ...row,
      short_lines: scope.store.having('sale_items', 'sale_id', id).filter((line) => !line.deleted_at),
    };
    // The tax fields stand after the spread so that the converted amount wins over the raw one in
    // the row.
    own.tally.collect({ ...cameShort, tax_cents: signedCents(row.tax_cents), tax_breakdown });
    for (const refund of own.returns.get(id) ?? [])
      own.tally.credit({ ...refund, total_cents: signedCents(row.total_cents), tax_breakdown });
  });
  // Goes by outlets and not by tallies of sales, so an outlet that sold nothing still has its
  // line, with zeros.
  const rows = scope.outlets.map((outlet): Row => {
    const taxes = taxesInMoneyThereIs(tallies.get(outlet.id)?.tally.rows() ?? [], outlet.currency_code);
    const net = (code: string) => taxes.find((tax) => tax.code === code)?.netCents ?? 0;
    return {
      store_id: outlet.id,
      store_name: nameOfOutlet(outlet),
      // Elsewhere a sale has one tax, and Ghana's levies would stand there with nothing in them.
      ...(outlet.currency_code === 'GHS' && {
        tax_vat_cents: net('VAT'),
        tax_nhil_cents: net('NHIL'),
        tax_getfund_cents: net('GETFUND'),
      }),
      net_cents: taxes.reduce((sum, tax) => sum + tax.netCents, 0),
    };
  });
  return { rows };
};

/**
 * A return in one of these states takes no tax off. Its refund_status is looked at first, its
 * status where there is none.
 */
const NOT_REFUNDED = ['cancelled', 'voided', 'failed'];

/**
 * Groups an outlet's returns by the sale they undo, as taxReport asks for them sale by sale.
 */
function returnsBySale(store: Store, outlet: StoreRow) {
  const refunds = new Map<string, Pick<TaxedRefund, 'refund_cents' | 'refund_tax_cents'>[]>();
  for (const row of store.ofOutlet('sale_returns', outlet.id)) {
    if (row.deleted_at || NOT_REFUNDED.includes(String(row.refund_status ?? row.status))) continue;
    const id = String(row.sale_id);
    // Looked up by the return's own id, not by sale_id: the row among the sales that stands for
    // the return holds its tax. Without such a row the tax is null, which keeps "not known" apart
    // from "no tax".
    const back = store.get('sales', String(row.id));
    const refund = {
      refund_cents: signedCents(row.total_refund_cents),
      refund_tax_cents: back ? signedCents(back.tax_cents) : null,
    };
    // A sale can be returned in several goes, so a new refund joins the earlier ones.
    refunds.set(id, [...(refunds.get(id) ?? []), refund]);
  }
  return refunds;
}

interface Debtor {
  outlet: StoreRow;
  customer: Row;
  /**
   * Above zero, as eachDebtor hands over nobody else.
   */
  dueCents: number;
}

/**
 * Columns by which rows are looked up while debtors are gone through: creditElsewhere reads
 * customers by profile_id, ageOf reads credit transactions by customer_id. A new lookup for each
 * debtor belongs in this list too.
 */
const DEBT_INDEXES = [
  ['customers', 'store_id'],
  ['customers', 'profile_id'],
  ['sales', 'customer_id'],
  ['credit_transactions', 'customer_id'],
  ['credit_transactions', 'transaction_id'],
  ['payment_allocations', 'sale_id'],
  ['use_credit_allocations', 'sale_id'],
] as const;

/** Hands over who owes something now, whatever the days of the report. A customer who was deleted owes all the same. */
async function eachDebtor({ store, outlets, pause }: ReportScope, take: (debtor: Debtor) => void): Promise<void> {
  // Finished before the first customer is read, with pauses, so that the work for each debtor
  // finds its lookups ready.
  for (const [table, column] of DEBT_INDEXES) await store.prepare(table, column, pause);
  for (const outlet of outlets) {
    await inPortions(store.ofOutlet('customers', outlet.id), pause, (customers) => {
      for (const customer of customers) {
        const dueCents = customerDueCents(customer.credit_balance_cents);
        if (dueCents > 0) take({ outlet, customer, dueCents });
      }
    });
  }
}

/** A line for each debtor, who owes the most first. */
const byDebtor =
  (tell: (store: Store, debtor: Debtor, scope: ReportScope) => Row): ReportBuilder =>
  async (scope) => {
    // The scope also carries the list's limit and pause. The list holds on to the biggest debts,
    // while its totals cover everything added.
    const list = listRows(scope, (a, b) => Number(b.outstanding_cents) - Number(a.outstanding_cents));
    // The row is told for each debtor, even one the list then cuts, because the totals need it.
    // Whatever tell does is paid for that many times.
    await eachDebtor(scope, (debtor) => list.add(tell(scope.store, debtor, scope)));
    return list.answer();
  };

/**
 * Splits a customer's debt by where it came from, then lets ageOfDue match it with the amount due.
 * Both debt reports use this, so they agree on a customer's age.
 */
function ageOf(store: Store, { customer, dueCents }: Debtor) {
  const sales = openDebtsOf(store, customer.id).map(({ sale, cents }) => ({ cents, at: String(sale.placed_at) }));
  const others = store
    .having('credit_transactions', 'customer_id', customer.id)
    .filter((row) => !row.transaction_id && balanceEffect(row) > 0)
    .map((row) => ({ cents: balanceEffect(row), at: String(row.created_at) }));
  // Ages run up to the present moment and not to the end of the report's days.
  return ageOfDue(dueCents, { sales, others }, store.now());
}

/** Each outlet keeps its own account: the same person may have paid too much at another. */
function creditElsewhere({ store, outlets }: ReportScope, { profile_id: profileId, store_id: here }: Row): Row {
  // Without a profile nothing links the customer to accounts elsewhere, so there is nothing to
  // find.
  const accounts = profileId ? store.having('customers', 'profile_id', String(profileId)) : [];
  // Leaves out the account's own outlet and deleted accounts. One person may have several accounts
  // at an outlet, and their credit is added up.
  const creditAt = (outlet: StoreRow) =>
    sumCents(
      accounts.filter((account) => account.store_id === outlet.id && account.store_id !== here && !account.deleted_at),
      (account) => storeCreditCents(account.credit_balance_cents),
    );
  const others = outlets.filter((outlet) => creditAt(outlet) > 0);
  // An empty row adds no fields when it is spread into the debtor's line. Otherwise credits of 500
  // and 300 at two outlets give 800 and both names.
  if (others.length === 0) return {};
  return { credit_elsewhere_cents: sumCents(others, creditAt), credit_outlets: others.map(nameOfOutlet).join(', ') };
}

export const debtors = byDebtor((store, debtor, scope) => ({
  customer_id: debtor.customer.id,
  customer_name: String(debtor.customer.name || 'Customer'),
  phone: debtor.customer.phone ?? null,
  store_name: nameOfOutlet(debtor.outlet),
  outstanding_cents: debtor.dueCents,
  ...creditElsewhere(scope, debtor.customer),
  age_label: ageOf(store, debtor).ageLabel,
}));

export const creditAging = byDebtor((store, debtor) => {
  // One reading gives both the bucket and the part of the debt that no age could be told for.
  const { bucket, unagedCents } = ageOf(store, debtor);
  return {
    customer_id: debtor.customer.id,
    customer_name: String(debtor.customer.name || 'Customer'),
    store_name: nameOfOutlet(debtor.outlet),
    outstanding_cents: debtor.dueCents,
    bucket,
    unaged: unagedCents,
    aging_method: 'oldest_paid_first',
    aging_method_label: 'Oldest debts paid first',
  };
});

/** What institutions bought in these days, and what their people owe now. */
export const institutionBook: ReportBuilder = async (scope) => {
  const { store } = scope;
  // An employer goes before the customer's own institution. With neither the id is empty, and add
  // skips the customer.
  const institutionOf = (customer: Row | undefined) =>
    String(customer?.employer_institution_id ?? customer?.institution_id ?? '');
  const books = new Map<string, { outlet: StoreRow; sales: number; net: number; due: number }>();
  const add = (outlet: StoreRow, institutionId: string, more: { sales?: number; net?: number; due?: number }) => {
    if (!institutionId) return;
    // An institution has a book for each outlet, so one that buys at two outlets gets two lines.
    const key = `${outlet.id}:${institutionId}`;
    const { sales, net, due } = books.get(key) ?? { sales: 0, net: 0, due: 0 };
    const sums = { sales: sales + (more.sales ?? 0), net: net + (more.net ?? 0), due: due + (more.due ?? 0) };
    books.set(key, { outlet, ...sums });
  };
  // A return lowers the net without adding to the number of sales.
  await eachSale(scope, ({ outlet, customerId, netCents, isReturn }) =>
    add(outlet, institutionOf(store.get('customers', String(customerId))), { sales: Number(!isReturn), net: netCents }),
  );
  // Debts ignore the report's days, so an institution that bought nothing in the period can still
  // appear, with no sales and an amount owed.
  await eachDebtor(scope, ({ outlet, customer, dueCents }) => add(outlet, institutionOf(customer), { due: dueCents }));
  // The institution's id is cut back out of the key by the length of the outlet's id and the
  // colon, not by splitting, so a colon within an id does no harm.
  const rows = [...books].map(
    ([key, { outlet, sales, net, due }]): Row => ({
      institution_name: String(store.get('institutions', key.slice(outlet.id.length + 1))?.name ?? 'Institution'),
      store_name: nameOfOutlet(outlet),
      order_count: sales,
      net_sales_cents: net,
      outstanding_cents: due,
    }),
  );
  return { rows: rows.sort((a, b) => Number(b.net_sales_cents) - Number(a.net_sales_cents)) };
};
