/*
 * Runs the library search against a fake catalog whose answers each test gives or holds back by
 * hand. A helper records every request together with the means to end it, so a test can let
 * requests finish in an order of its choice and then read the store. The cases cover late answers,
 * barcodes, products that can't be picked twice, and how further pages load, pause and fail.
 */
import { expect, it } from 'vitest';
import type { LibraryProduct } from '@/lib/intake/library';
import type { LibraryPage, LibraryQuery } from '@/services/catalog/intake/api';
import { createLibrarySearch } from './search';

interface Asked {
  query: Omit<LibraryQuery, 'catalogId'>;
  answer(products: Partial<LibraryProduct>[], next?: string): void;
  fail(message: string): void;
}

/**
 * `sheet` holds the barcodes that count as already in the sheet. Nothing is answered until a test
 * does it.
 */
function library(sheet: string[] = []) {
  const asked: Asked[] = [];
  const search = createLibrarySearch(
    (query) =>
      new Promise<LibraryPage>((resolve, reject) =>
        asked.push({
          query,
          // A product without an id gets its position on the page, so two such products on
          // different pages would share an id and count as one.
          answer: (products, next) =>
            resolve({
              products: products.map((product, at) => ({ id: `${at}`, name: `Product ${at}`, ...product })),
              next_cursor: next ?? null,
              has_more: Boolean(next),
              country: 'GH',
              all_countries: false,
            }),
          fail: (message) => reject(new Error(message)),
        }),
      ),
    () => new Set(sheet),
  );
  const look = () => search.store.getState();
  // Passes at once when nothing is loading, so it belongs after the call that starts a request.
  const settled = () => expect.poll(() => look().loading).toBe('idle');
  const latest = (): Asked => {
    const last = asked.at(-1);
    if (!last) throw new Error('Nothing was asked.');
    return last;
  };
  return { search, asked, look, settled, latest };
}

const many = (count: number, from = 0) => Array.from({ length: count }, (_, at) => ({ id: `p${from + at}` }));
const CODE = '6031234567890';

it('shows the answer of the latest search, whatever comes later', async () => {
  const { search, asked, look, settled } = library();
  search.again();
  search.filter({ hideAdded: true });
  asked[1]?.answer([{ name: 'New' }]);
  await settled();
  asked[0]?.answer([{ name: 'Old' }]);
  // Gives the late answer its turn. Without this wait the check would run before the old answer
  // could do harm.
  await Promise.resolve();
  expect(look().products.map(({ name }) => name)).toEqual(['New']);
});

it('asks once for a scanned barcode, puts its product first and selects it', async () => {
  const { search, asked, look, settled, latest } = library();
  search.filter({ hideAdded: true });
  latest().answer([]);
  await settled();
  search.scan('603-1234 567890');
  // One request is the filter's and one the scan's: the search waits for the lookup's answer and
  // doesn't ask again.
  expect(asked).toHaveLength(2);
  // Hidden, a product of the catalog would seem to be in no library.
  expect(latest().query).toMatchObject({ text: CODE });
  expect(latest().query.hideAdded).toBeUndefined();
  // The barcode has a leading zero here, 14 digits against the 13 scanned, and has to be found all
  // the same.
  latest().answer([{ id: 'a' }, { id: 'b', name: 'Malt', barcode: `0${CODE}` }]);
  await settled();
  expect(look()).toMatchObject({ message: 'Malt selected', highlightedId: 'b' });
  expect(look().products.map(({ id }) => id)).toEqual(['b', 'a']);
  expect([...look().selection.keys()]).toEqual(['b']);
});

it.each([
  [{ in_catalog: true }, 'Malt is already in your catalog'],
  [{}, 'Malt is already in your sheet'],
])('doesn’t select a product twice', async (product, message) => {
  // The sheet has the barcode in both cases, so the first one also shows that the catalog is named
  // before the sheet.
  const { search, look, settled, latest } = library([`0${CODE}`]);
  search.type(CODE);
  search.submit();
  latest().answer([{ name: 'Malt', barcode: CODE, ...product }]);
  await settled();
  expect(look().message).toBe(message);
  expect(look().selection.size).toBe(0);
});

it('a scan that failed can be told from a product that isn’t there', async () => {
  const { search, look, settled, latest } = library();
  search.scan(CODE);
  latest().fail('No connection');
  await settled();
  // The failed search empties the message before the failed lookup writes its own, so being idle
  // isn't enough to wait for.
  await expect.poll(() => look().message).toBe(`Could not look up barcode ${CODE}. Scan it again.`);
  expect(look().failedScans).toEqual([CODE]);
  search.scan(CODE);
  latest().answer([]);
  await settled();
  expect(look()).toMatchObject({ message: `No library product has barcode ${CODE}`, failedScans: [], error: '' });
});

it('loads further pages by itself while there is little to pick, and gives up after three', async () => {
  const { search, asked, look, settled } = library();
  search.again();
  const sold = [{ id: 'sold', in_catalog: true }];
  // Page 1 is the search's own and pages 2 to 4 follow by themselves, since none brings a product
  // that can be picked.
  for (const page of [1, 2, 3, 4]) {
    await expect.poll(() => asked.length).toBe(page);
    expect(asked[page - 1]?.query.page).toBe(page);
    asked[page - 1]?.answer(sold, `after-${page}`);
  }
  await settled();
  expect(look()).toMatchObject({ paused: true, hasMore: true });
  // The same id came four times and is shown once.
  expect(look().products).toHaveLength(1);
  search.loadMore();
  expect(asked).toHaveLength(5);
  asked[4]?.answer(many(20));
  await settled();
  expect(look()).toMatchObject({ paused: false, hasMore: false });
  expect(look().products).toHaveLength(21);
});

it('keeps the list when a further page fails, and asks for no more of it', async () => {
  const { search, asked, look, settled } = library();
  search.again();
  asked[0]?.answer(many(20), 'next');
  await settled();
  search.loadMore();
  asked[1]?.fail('No connection');
  await settled();
  // After the failure this asks for nothing, so the count below stays at two.
  search.loadMore();
  expect(asked).toHaveLength(2);
  expect(look()).toMatchObject({ moreError: 'No connection', error: '' });
  expect(look().products).toHaveLength(20);
});
