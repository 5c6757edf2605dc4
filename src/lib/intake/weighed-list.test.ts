import { expect, test } from 'vitest';
import { mergeIntoDraft } from './landing';
import { parseBulkProductsWithMapping, sniffBulkProductsCsv } from './product-list';
import type { BulkProductRow } from './row';
import { type IntakeProfile, preparePackagingPublish } from './row-problems';

/** The first product of a list, added by a business that sells so. */
function added(list: string, profile: IntakeProfile): BulkProductRow {
  const fields = sniffBulkProductsCsv(list).columns.map(({ field }) => field);
  const { rows } = parseBulkProductsWithMapping(list, fields, { keepInvalidRows: true, profile });
  const [row] = mergeIntoDraft([], rows, { profile, newPublicationId: () => 'request' }).next;
  if (!row) throw new Error('Nothing was read.');
  return row;
}

/** "Bag 850, Kg 18, cost 15.6": of what is ready the prices, and the cost of the smallest unit. */
function onTill(row: BulkProductRow): string {
  const { levels, costCents } = preparePackagingPublish(row);
  return [...levels.map(({ name, sell }) => `${name} ${sell}`), `cost ${(costCents ?? 0) / 100}`].join(', ');
}

test.each<[list: string, profile: IntakeProfile, sold: string]>([
  // Who sells single items needs no carton's price.
  ['Item,Price per piece,Price per carton\nMalt,11,240', 'single', 'Piece 11, cost 0'],
  ['Item,Price per piece,Price per carton,Cost per piece\nMalt,11,240,8', 'single', 'Piece 11, cost 8'],
  ['Item,Price,Cost,Cost per carton\nMalt,11,8,190', 'single', 'Piece 11, cost 8'],
  ['Rice,Price per kg,Cost per kg,Cost per bag\nJasmine rice,18,15,700', 'weighed', 'Kg 18, cost 15'],
])('a cost for one item stays, whatever the list says of the carton: %s', (list, profile, sold) => {
  expect(onTill(added(list, profile))).toBe(sold);
});
