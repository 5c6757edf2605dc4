/*
 * Builds the timeline of each demo sale with a total above zero and collects those whose money
 * doesn't add up. A test server supplies the demo merchant, its stores are downloaded one by one
 * into the local test database, and the builder then runs read-only over those rows. The owed
 * amount it presents is compared with a separate reading of the customer's debt lines.
 */
import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { authService } from '@/services/access/auth';
import { listCustomerDebtLines } from '@/services/receivables';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { OWNER } from '../../../../server/demo/people';
import { startTestServer } from '../../../../server/testing';
import { goOnline } from '../../../../test/offline';
import { buildOrderTimelineContextLocal } from '.';
import { saleOwedCentsFromDebtLines } from './owed';

useTestDb();

it('finds nothing wrong with any sale of the demo merchant', { timeout: 120_000 }, async ({ onTestFinished }) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const server = await startTestServer({ merchant: 'demo' });
  // Registered straight after the start, so that the server stops even when a later step throws.
  onTestFinished(() => server.stop());
  goOnline(server.url);
  for (const { id: storeId } of server.store.all('stores')) {
    await authService.login({ phone: OWNER.phone, passcode: OWNER.passcode, storeId });
    await storeService.downloadAndBootstrapStore(storeId);
  }

  const sales = await readRows('SELECT id, store_id FROM sales WHERE total_cents > 0');
  const doubted = [];
  for (const { id, store_id } of sales) {
    const story = await buildOrderTimelineContextLocal(String(store_id), String(id), 'GHS', { readOnly: true });
    const { presentation } = story.moneySummary;
    const hasOtherLine = story.totalsBreakdown.some(({ key }) => key === 'other');
    const { customerId } = story.detail;
    // A sale without a customer has no debt lines, so it is expected to owe 0.
    const debts = customerId ? await listCustomerDebtLines(String(store_id), customerId) : { lines: [] };
    const owesOtherwise = saleOwedCentsFromDebtLines(debts, String(id)) !== presentation.owedCents;
    if (
      owesOtherwise ||
      !presentation.sumsAlign ||
      presentation.allocationsIncomplete ||
      story.reconciliation ||
      hasOtherLine
    )
      doubted.push(
        JSON.stringify([story.detail.paymentMethod, presentation, story.totalsBreakdown, story.reconciliation]),
      );
  }
  // Guards the check below, which would pass on an empty download because nothing could be
  // doubted.
  expect(sales.length).toBeGreaterThan(100);
  expect(doubted.slice(0, 5), `${doubted.length} of ${sales.length}`).toEqual([]);
});
