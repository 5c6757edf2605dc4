import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { apiClient } from '@/services/api';
import { ensureCachedImage } from '@/services/catalog/product-images/cache';
import { downloadSalesCsv } from '@/services/orders/sales-export';
import { fetchMerchantReportCsv } from '@/services/reports/merchant/data';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../server/testing';
import { imageFiles } from './image-folder';

vi.mock('@/platform/files/image-folder', () => import('./image-folder'));

const { merchantId, storeId, cashier } = TINY;
const server = withSignedInCashier();
/**
 * Kept before fetch is replaced; otherwise the replacement would call itself without end.
 */
const send = fetch;

/**
 * As on a phone: a read that breaks off, or that is given up, ends like a whole one. Of a packed file the phone names no
 * length; there, who takes it in pieces hears of the break.
 */
function breakLine(share: number, { isPacked = false, isSilent = false } = {}) {
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const answer = await send(url, init);
    const whole = new Uint8Array(await answer.arrayBuffer());
    // A copy with a buffer of its own, so that arrayBuffer() below can't give away the rest. A
    // broken byte count is cut down: half of 101 bytes is 50.
    const came = whole.slice(0, whole.length * share);
    const headers = new Headers(answer.headers);
    // Without this header there is no length to hold the short body against. When it isn't packed,
    // the header still names the whole length.
    if (isPacked) headers.delete('content-length');
    const body = new ReadableStream({
      start(pieces) {
        // An error drops what is still queued, so the reader meets the break at once; after a
        // close it reads the part first.
        pieces.enqueue(came);
        if (isPacked) pieces.error(new Error('unexpected end of stream'));
        else pieces.close();
      },
    });
    // When silent, text() waits for the abort and then resolves with the part instead of
    // rejecting.
    const end = isSilent ? new Promise((given) => init.signal?.addEventListener('abort', given)) : Promise.resolve();
    const text = () => end.then(() => new TextDecoder().decode(came));
    return { ok: answer.ok, status: answer.status, headers, body, text, arrayBuffer: async () => came.buffer };
  });
}

afterEach(() => vi.unstubAllGlobals());
beforeEach(() =>
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' })),
);

const CALLS = {
  'a call': () => apiClient.get(`/stores/${storeId}`, undefined, { retry: false }),
  'the file of the sales': () => downloadSalesCsv({ storeId }),
  'the file of a report': () => fetchMerchantReportCsv(merchantId, 'outlet_compare'),
};

it.each(Object.entries(CALLS))('%s fails when the line breaks, and never gives a part', async (_what, call) => {
  // Over a whole line the call works, so the failures below come from the break.
  await expect(call()).resolves.toBeDefined();
  for (const share of [0, 0.5]) {
    for (const isPacked of [true, false]) {
      breakLine(share, { isPacked });
      await expect(call()).rejects.toMatchObject({ reason: 'server_unreachable' });
    }
  }
});

it.each([0, 0.5])('a call that is given up is out of time, though %f of its answer had come', async (share) => {
  breakLine(share, { isSilent: true });
  const call = apiClient.post('/auth/logout', {}, undefined, { timeoutMs: 50 });
  await expect(call).rejects.toMatchObject({ reason: 'network_timeout' });
});

// Unlike the share of 0 above, nothing is missing here: the length named and the length that came
// are both 0.
it('takes an answer for whole that says that it is empty', async () => {
  const headers = { 'Content-Type': 'application/json', 'Content-Length': '0' };
  vi.stubGlobal('fetch', async () => new Response('', { headers }));
  await expect(apiClient.post('/auth/logout', {})).resolves.toBeUndefined();
});

it('keeps a picture whole or not at all', async () => {
  const address = `${server().url}/media/demo/bissap.webp`;
  for (const isPacked of [true, false]) {
    breakLine(0.5, { isPacked });
    expect(await ensureCachedImage(address)).toBeNull();
  }
  expect(imageFiles.size).toBe(0);
  // The same address over a whole line: the two failures before must not stand in its way.
  breakLine(1);
  expect(await ensureCachedImage(address)).toBe([...imageFiles.values()][0]?.path);
});
