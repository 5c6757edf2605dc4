/*
 * Takes the per-outlet rows of outletCompare, turns their fields into plain strings and numbers,
 * and adds what each outlet's customers owe. Every KPI is then summed from that same strip, so the
 * totals agree with the rows below them.
 */
import { customerDueCents } from '../../src/lib/receivables/customer-due';
import { averageCents } from '../../src/lib/reports/sales/totals';
import { sumCents } from '../../src/lib/sales/cents';
import { outletCompare } from './sales';
import type { ReportBuilder } from './scope';

/** All outlets at a glance. What customers owe is of this moment, whatever the period. */
export const commandDashboard: ReportBuilder = async (scope) => {
  const { store, merchantId, outlets } = scope;
  const compared = (await outletCompare(scope)).rows;
  const strip = compared.map((row) => ({
    store_id: String(row.store_id),
    name: String(row.store_name),
    net_merchandise_cents: Number(row.net_merchandise_cents),
    visit_count: Number(row.visit_count),
    returns_cents: Number(row.returns_cents),
    outstanding: sumCents(store.ofOutlet('customers', String(row.store_id)), (customer) =>
      customerDueCents(customer.credit_balance_cents),
    ),
  }));
  // The basket divides summed money by summed visits, not an average of outlet averages: 9000
  // cents in 3 visits and 1000 in 1 give 10000 / 4 = 2500, not 2000.
  const net = sumCents(strip, (outlet) => outlet.net_merchandise_cents);
  const visits = strip.reduce((sum, outlet) => sum + outlet.visit_count, 0);
  // Counts all the merchant's undeleted outlets, so the coverage can show fewer included than
  // total.
  const all = store.all('stores').filter((outlet) => outlet.merchant_id === merchantId && !outlet.deleted_at);
  return {
    kpis: {
      net_merchandise_cents: net,
      visit_count: visits,
      basket_cents: averageCents(net, visits),
      returns_cents: sumCents(strip, (outlet) => outlet.returns_cents),
      outstanding: sumCents(strip, (outlet) => outlet.outstanding),
    },
    pack_coverage: { reports_credit_b2b: { included: outlets.length, total: all.length } },
    outlet_strip: strip,
    rows: strip,
  };
};
