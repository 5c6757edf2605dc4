/*
 * Tests downloading, prefetching and trimming with real requests to a small HTTP server on this
 * machine and with a test folder whose files sit in `imageFiles`. `asked` shows which pictures
 * were requested and in what order, and `held` can keep answers back so that downloads stay
 * unfinished. Both are reset before each test, together with the folder.
 */
import { createServer, type Server } from 'node:http';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { imageFiles } from '../../../../test/image-folder';
import { ensureCachedImage } from './cache';
import { runImageCacheLru } from './folder-upkeep';
import {
  cleanupOrphanedFiles,
  measureImageFolder,
  prefetchStoreProductThumbnails,
  registerVisibleImage,
  resolveNativeProductImageUri,
} from './index';

// Vitest lifts this above the imports, so the code under test writes into the same folder that
// `imageFiles` exposes.
vi.mock('@/platform/files/image-folder', () => import('../../../../test/image-folder'));
useTestDb();

let server: Server;
let origin: string;
/** What the image server was asked for, in order. */
let asked: string[];
/** While there is a list, answers wait in it. */
let held: (() => void)[] | null;

beforeEach(async () => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  imageFiles.clear();
  asked = [];
  held = null;
  server = createServer(({ url = '' }, response) => {
    // Noted on arrival and not on answering, so requests whose answers are held count too.
    asked.push(url.slice(1));
    const headers = { 'content-type': url === '/portal' ? 'text/html; charset=utf-8' : 'image/jpeg' };
    const answer = () =>
      response.writeHead(url === '/missing' ? 404 : 200, headers).end(url === '/empty' ? '' : '12345');
    if (held) held.push(answer);
    else answer();
  });
  // Port 0 lets the system pick a free port, which is why `origin` can be set only after listening
  // has begun.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const address = server.address();
  origin = `http://127.0.0.1:${typeof address === 'object' && address?.port}`;
});
afterEach(() => {
  // Connections kept alive by `fetch` would hold up the closing of the server.
  server.closeAllConnections();
  server.close();
});

const at = (name: string) => `${origin}/${name}`;

it('downloads a picture once, however many ask, and again when its file has gone', async () => {
  // The spaces around the second address are trimmed, so both calls meet at one download in
  // flight. The later call finds the file.
  const [first, second] = await Promise.all([ensureCachedImage(at('a')), ensureCachedImage(` ${at('a')} `)]);
  expect([second, await ensureCachedImage(at('a'))]).toEqual([first, first]);
  expect(asked).toEqual(['a']);
  imageFiles.clear();
  // The file name is made from the address, so the new download ends at the same path.
  expect(await ensureCachedImage(at('a'))).toBe(first);
  expect(await measureImageFolder()).toBe(5);
});

it.each(['missing', 'portal', 'empty'])(
  'keeps nothing of the answer "%s", and takes the full picture instead',
  async (name) => {
    // Each bad answer gives null on its own way: a 404 by its status, the web page by its content
    // type, the empty one by its length. The loop then goes on to the full picture.
    const path = await resolveNativeProductImageUri({ thumbnailUrl: at(name), imageUrl: at('full') });
    expect([...imageFiles.values()]).toMatchObject([{ path }]);
    expect(asked).toEqual([name, 'full']);
  },
);

async function sell(name: string, fields: Record<string, string | number>, listing = { is_active: 1 }) {
  await insertRow('products', { id: name, name, catalog_id: 'main', ...fields });
  await insertRow('store_products', { store_id: 'shop', product_id: name, ...listing });
}

it('fetches ahead the thumbnails of what the outlet sells, and only those that it lacks', async () => {
  await insertRow('stores', { id: 'shop', catalog_id: 'main' });
  await sell('a', { image_thumbnail_url: at('a-small'), image_url: at('a') });
  // A blank thumbnail trims to an empty text, which NULLIF makes null, so the full address is
  // used.
  await sell('b', { image_thumbnail_url: ' ', image_url: at('b') });
  await sell('b again', { image_url: at('b') });
  await sell('here', { image_url: at('here') });
  await sell('own photo', { image_url: 'file:///photo.jpg' });
  await sell('unlisted', { image_url: at('unlisted') }, { is_active: 0 });
  await ensureCachedImage(at('here'));
  // `unlisted` isn't sold, `own photo` has no remote address, `here` is in the folder, and the two
  // `b` products share one address. That leaves `a-small` and `b`.
  expect(await prefetchStoreProductThumbnails('shop')).toBe(2);
  // The count is given while the downloads still run. Two new files and `here` make three.
  await vi.waitFor(() => expect(imageFiles.size).toBe(3));
  expect(asked.sort()).toEqual(['a-small', 'b', 'here']);
});

it('downloads three at a time, and first what has come onto the screen', async () => {
  const answers: (() => void)[] = [];
  held = answers;
  // No picture is on the screen yet, so all five queue as prefetches: the first three take the
  // places, and `ahead` waits before `shown`.
  const downloads = ['1', '2', '3', 'ahead', 'shown'].map((name) => ensureCachedImage(at(name)));
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  // The waiting job keeps its prefetch priority. Visibility is looked up when a place falls free,
  // and that lets `shown` overtake `ahead`.
  const hide = registerVisibleImage(at('shown'));
  answers.shift()?.();
  await vi.waitFor(() => expect(asked.slice(3)).toEqual(['shown']));
  hide();
  // `ahead` is requested only once another download has ended, so its answer must no longer be
  // held, or the last wait would never finish.
  held = null;
  for (const answer of answers) answer();
  expect(await Promise.all(downloads)).not.toContain(null);
});

async function fillFolder(): Promise<void> {
  // The index serves as the time of change, so `photo` is the oldest. Four files of 10 bytes make
  // 40.
  for (const [modifiedAtMs, name] of ['photo', 'url-old', 'url-new', 'orphan'].entries()) {
    imageFiles.set(name, { name, path: `file:///${name}`, size: 10, modifiedAtMs });
  }
  await insertRow('product_images', { id: 'i', product_id: 'p', image_path: 'file:///photo' });
}

// At 40 the folder isn't over the limit. At 39, removing `url-old` leaves 30, which is enough. At
// 0 everything goes but `photo`, although its 10 bytes are still over.
it.each([
  [40, ['photo', 'url-old', 'url-new', 'orphan']],
  [39, ['photo', 'url-new', 'orphan']],
  [0, ['photo']],
])('trims to %i bytes from the oldest on, but never a product’s own photo', async (limit, left) => {
  await fillFolder();
  expect(await runImageCacheLru(limit)).toBe(4 - left.length);
  expect([...imageFiles.keys()]).toEqual(left);
});

it('cleans up only photos that no product names', async () => {
  await fillFolder();
  // `photo` is named by a row and the `url-` files count as downloads, so `orphan` alone is
  // removed.
  expect(await cleanupOrphanedFiles()).toBe(1);
  expect([...imageFiles.keys()]).toEqual(['photo', 'url-old', 'url-new']);
});
