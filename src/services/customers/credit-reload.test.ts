/*
 * Checks that reloading credit from the server neither loses money recorded here nor keeps money
 * the server refused. The account owes 9000 before each credit of 500, so 8500 means that the
 * credit counts and 9000 that it was undone.
 */
import { expect, it, vi } from 'vitest';
import { readRow } from '@/services/background-sync/pull/testing';
import { syncService } from '@/services/sync-service';
import { TINY } from '../../../server/testing';
import { refreshCreditFromServer } from './credit-reload';
import { credit, readBalance, sync, withOwedSale } from './testing';

const { storeId } = TINY;
const server = withOwedSale();

it('undoes a ledger row that was given up for the server’s version', async () => {
  const id = await credit(500);
  server().refusals.next('credit_transactions', { needs_review: true, error: 'Already recorded' });
  await sync();
  expect(await readBalance()).toBe(8500);
  const [refused] = await syncService.listNeedsReview();
  await syncService.resolveReviewKeepServer(refused?.id ?? '');
  // The balance is polled because it may be put right only after the resolve call has returned.
  await vi.waitFor(async () => expect(await readBalance()).toBe(9000));
  expect(await readRow('credit_transactions', `id = '${id}'`)).toBeNull();
});

it('leaves unsent money on its account', async () => {
  const id = await credit(500);
  await refreshCreditFromServer(storeId);
  expect(await readBalance()).toBe(8500);
  expect(await readRow('credit_transactions', `id = '${id}'`)).not.toBeNull();
});

it('doesn’t undo a payment that went up and came back while the snapshot was on its way', async () => {
  const realFetch = globalThis.fetch;
  // The real answer is fetched first and held back while a credit is made and synced. The snapshot
  // is therefore older than the local ledger by the time it arrives. Only the first request is
  // treated this way.
  const late = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    const answer = await realFetch(...request);
    await credit(500);
    await sync();
    return answer;
  });
  await refreshCreditFromServer(storeId);
  // Proves that the delayed request was the snapshot and not some other call.
  expect(String(late.mock.calls[0]?.[0])).toContain('/bootstrap');
  expect(await readBalance()).toBe(8500);
});
