/*
 * Checks the accounts of a whole demo merchant against a running test server. For each outlet it
 * logs in as the owner, downloads the outlet, and then compares every customer's saved balance,
 * ledger sum and statement with the balance that the server holds. The same statement is then
 * checked against the purchases, the open debts and a chain of periods.
 */
import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { buildCustomerStatement, statementDay } from '@/lib/receivables/statement';
import { sumCents } from '@/lib/sales/cents';
import { authService } from '@/services/access/auth';
import { listCustomerDebtLines } from '@/services/receivables';
import { fetchStatementRefunds, withServerRefunds } from '@/services/receivables/statement';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { OWNER } from '../../../../server/demo/people';
import { startTestServer } from '../../../../server/testing';
import { goOnline } from '../../../../test/offline';
import { loadCustomerHistory } from './customer-history';

useTestDb();
const currency = 'GHS';
/**
 * Oldest first, which the chain of periods below relies on.
 */
const CUTS = [-30, -7, -2, -1].map((days) => addCalendarDay(statementDay(Date.now()), days));

/**
 * A cheque counts only once it has cleared, and a customer without ledger rows gets 0. The
 * condition names c.id, so this works only inside a query that calls the customers table c.
 */
const LEDGER_SUM = `SELECT COALESCE(SUM(amount_cents), 0) FROM credit_transactions
  WHERE customer_id = c.id AND deleted_at IS NULL AND (type <> 'cheque' OR cheque_details ->> 'status' = 'cleared')`;

it('tells one balance for every customer of the demo merchant', { timeout: 120_000 }, async ({ onTestFinished }) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const server = await startTestServer({ merchant: 'demo' });
  onTestFinished(() => server.stop());
  goOnline(server.url);
  let debtors = 0;

  for (const { id: storeId } of server.store.all('stores')) {
    await authService.login({ phone: OWNER.phone, passcode: OWNER.passcode, storeId });
    await storeService.downloadAndBootstrapStore(storeId);
    const customers = await readRows(
      `SELECT id, name, credit_balance_cents AS saved, (${LEDGER_SUM}) AS ledger FROM customers c WHERE store_id = '${storeId}'`,
    );
    // A customer lost in the download would otherwise just be skipped by the loop.
    expect(customers).toHaveLength(server.store.ofOutlet('customers', storeId).length);

    for (const { id, name, saved, ledger } of customers) {
      const of = { storeId, customerId: String(id) };
      const balance = Number(server.store.get('customers', of.customerId)?.credit_balance_cents);
      const { purchases, sources: local } = await loadCustomerHistory(of);
      const saleIds = purchases.map((purchase) => purchase.id);
      const sources = withServerRefunds(local, await fetchStatementRefunds(of, saleIds));
      const whole = buildCustomerStatement(sources, { currency });
      const said = String(name);
      // Soft, so that one wrong customer is named and the others are still checked.
      expect.soft([saved, ledger, whole.closingCents, whole.warnings], said).toEqual([balance, balance, balance, []]);
      // A remark must not say the same word on both sides of the dot, as "cash · cash" would.
      expect
        .soft(
          whole.rows.filter(({ remark }) => /\b(\w+) · \1\b/.test(remark)),
          said,
        )
        .toEqual([]);

      // A sale or a return that counted for less than its face would leave the closing right and the totals wrong.
      const standing = purchases.filter((purchase) => !purchase.isCancelled);
      expect.soft(whole.salesCents, said).toBe(sumCents(standing, (purchase) => purchase.totalCents));
      // Returns are stored with negative totals, so the sign is turned: -4000 counts as 4000
      // returned.
      expect.soft(whole.returnsCents, said).toBe(sumCents(sources.returns, (back) => -back.total_cents));

      const { lines } = await listCustomerDebtLines(storeId, of.customerId);
      // A sale without a debt line must say that nothing is due on it.
      const owed = new Map(lines.map((line) => [line.saleId, line.remainingCents]));
      expect
        .soft(
          standing.map((purchase) => purchase.dueCents),
          said,
        )
        .toEqual(standing.map((purchase) => owed.get(purchase.id) ?? 0));

      let carried = 0;
      // The first period has no start, and each later one starts the day after the cut before it.
      // The second runs from 29 to 7 days ago, so no day is missed or counted twice.
      for (const [place, to] of [...CUTS, ''].entries()) {
        const before = CUTS[place - 1];
        const period = buildCustomerStatement(sources, { currency, from: before && addCalendarDay(before, 1), to });
        expect.soft(period.openingCents, said).toBe(carried);
        // Returns and payments lower what is owed, refunds raise it, and adjustments bring their
        // own sign.
        carried += period.salesCents - period.returnsCents - period.paymentsCents;
        carried += period.refundsCents + period.adjustmentsCents;
        expect.soft(period.closingCents, said).toBe(carried);
      }
      expect.soft(carried, said).toBe(balance);
      if (balance > 0) debtors += 1;
    }
  }
  // Without several customers in debt, the comparisons above could pass on zeros alone.
  expect(debtors).toBeGreaterThan(3);
});
