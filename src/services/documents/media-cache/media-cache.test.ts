/*
 * Tests how cached media files are named, and how repeated caching passes over one folder treat
 * files that are unchanged, changed, unreachable or gone. The folder is a map in memory that
 * outlives each pass, so the manifest written by one pass is read by the next.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import type { MediaFolder } from '@/platform/files/media-folder';
import { newFileName } from './file-names';
import { cacheBootstrapMedia } from './index';

beforeEach(() => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

it.each([
  [{ filename: 'logo.png' }, 'https://h/x', 'logo-1.png'],
  [{ filename: 'sign', mimeType: 'image/png' }, 'https://h/x', 'sign.png'],
  [{ mimeType: 'image/jpeg' }, 'https://h/', 'asset-4.jpg'],
  [{ filename: 'a.b/c' }, 'https://h/x', 'a.b_c'],
  [{ filename: '../../x.PNG' }, 'https://h/x', '.._.._x.png'],
  [{ filename: '..' }, 'https://h/', '.-1'],
  [{ filename: 'manifest.json' }, 'https://h/x', 'manifest-1.json'],
])('names %o at %s %s', (asset, url, name) => {
  // Position 4 shows only where the asset offers no name at all, as in asset-4.jpg. The set makes
  // logo.png the one name already taken.
  expect(newFileName(asset, url, 4, new Set(['logo.png']))).toBe(name);
});

/** A downloaded file holds its address. */
function folderOf(files: Map<string, string>): MediaFolder {
  return {
    create: async () => {},
    pathOf: (name) => `/media/${name}`,
    has: async (name) => files.has(name),
    list: async () => [...files.keys()],
    readText: async (name) => files.get(name) ?? null,
    writeText: async (name, text) => void files.set(name, text),
    async download(url, name) {
      // The file is written before the error is thrown, as a download that breaks off midway would
      // leave it, so the cleanup has something to remove.
      files.set(name, url);
      if (url.includes('broken')) throw new Error('Cut off');
    },
    async rename(from, to) {
      files.set(to, files.get(from) ?? '');
      files.delete(from);
    },
    remove: async (name) => void files.delete(name),
  };
}

it('keeps what is unchanged and what it can’t fetch anew, and removes the rest', async () => {
  const files = new Map<string, string>();
  const asset = (id: string, url = `https://h/${id}.png`) => ({ id, url });
  const pass = (...assets: object[]) =>
    cacheBootstrapMedia(
      's',
      assets.map((one) => ({ ...one })),
      () => {},
      folderOf(files),
    );
  // The first pass fills the folder with four files, named after the last part of their addresses.
  await pass(asset('same'), asset('changed'), asset('failing'), asset('gone'));

  // One asset of each kind: same is reused, changed has a new checksum and is fetched again,
  // failing has a new address that breaks, and bare has no address. The asset gone is left out, so
  // its file must be pruned.
  const second = await pass(
    asset('same'),
    { ...asset('changed'), checksum: '2' },
    asset('failing', 'https://broken/f.png'),
    { id: 'bare' },
  );
  expect(second).toMatchObject({
    reused: 1,
    downloaded: 1,
    skipped: 1,
    finalMessage: "Cached 2/4 media files. 1 file will retry when you're back online.",
  });
  expect([...files.keys()].sort()).toEqual(['changed.png', 'failing.png', 'manifest.json', 'same.png']);
  // The old content shows that the broken download never reached the proper name.
  expect(files.get('failing.png')).toBe('https://h/failing.png');
  // The failed asset kept its old entry, so going back to the old address finds it unchanged and
  // downloads nothing.
  expect((await pass(asset('failing'))).reused).toBe(1);
});
