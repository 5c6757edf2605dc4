/*
 * Feeds small price lists through the path of an upload, from guessing the columns to parsing the
 * rows and merging them into a draft, and checks what is asked before the product can be
 * published. The tables pair a list with the ways of selling under which the outcome has to hold.
 * Where a pack size is missing, the expected result is a question. Once it is answered through
 * `withPackText`, the prices and the cost of the smallest unit are compared as one string.
 */
import { expect, test } from 'vitest';
import { mergeIntoDraft, parseIntakeUpload } from './landing';
import { sniffBulkProductsCsv } from './product-list';
import { needsUnitsStage } from './profile';
import type { BulkProductRow } from './row';
import { type IntakeProfile, packagingRowError, preparePackagingPublish } from './row-problems';
import { canBeSingle, isWeighedBy, weighedIn, withPackText } from './unit-fixes';

/** The first product of a draft after a list was added by a business that sells so. */
function added(
  list: string,
  profile: IntakeProfile,
  weighedBaseUnit?: string,
  before: BulkProductRow[] = [],
): BulkProductRow {
  // The guessed fields go to the parser as they are, so a heading that is read wrongly shows up in
  // these tests as a wrong question or price.
  const fields = sniffBulkProductsCsv(list).columns.map(({ field }) => field);
  const { rows } = parseIntakeUpload({ text: list, fields, options: { profile } });
  // Merging matters where `before` has rows: a newer list then updates the product it names, and
  // the row read from `next` is the updated one.
  const options = { merge: true, profile, weighedBaseUnit, newPublicationId: () => 'request' };
  const [row] = mergeIntoDraft(before, rows, options).next;
  if (!row) throw new Error('Nothing was read.');
  return row;
}

/** "Bag 850, Kg 18, cost 15.6": of what is ready the prices, and the cost of the smallest unit. */
function onTill(row: BulkProductRow): string {
  // A missing cost prints as "cost 0". Costs are kept in cents, so 1560 becomes "cost 15.6".
  const { levels, costCents } = preparePackagingPublish(row);
  return [...levels.map(({ name, sell }) => `${name} ${sell}`), `cost ${(costCents ?? 0) / 100}`].join(', ');
}

/**
 * The unit is worded as the heading has it. A list that names none gets the word of the shop's
 * base unit instead, "kilograms" in the last test.
 */
const KILOS = 'How many kgs are in one bag?';

// In the first three lists the cost of 780 is for the whole pack, so the answer 50 makes it 780 /
// 50 = 15.6 for the smallest unit. In the fourth the cost is already per kg and has to stay 15.6.
test.each<[list: string, asked: string, profiles: IntakeProfile[]]>([
  ['Rice,Price per kg,Cost per bag,Stock kg\nJasmine rice,18,780,100', KILOS, ['packs', 'mix', 'weighed', 'single']],
  [
    'Cloth,Price per yard,Cost per roll\nCotton,18,780',
    'How many yards are in one roll?',
    ['packs', 'weighed', 'single'],
  ],
  ['Item,Price,Cost per carton\nMalt,18,780', 'How many pieces are in one carton?', ['packs', 'single']],
  ['Rice,Price per kg,Price per bag,Cost per kg\nJasmine rice,18,850,15.6', KILOS, ['packs', 'weighed']],
])('a cost waits for the size of its pack, however the shop sells: %s', (list, asked, profiles) => {
  for (const profile of profiles) {
    const row = added(list, profile);
    expect(packagingRowError(row)).toContain(asked);
    // The pattern is tied to the end of the text alone, because a price for the whole pack may
    // come before the smallest unit.
    expect(onTill(withPackText(row, '50'))).toMatch(/ 18, cost 15.6$/);
  }
});

// One unit is left for sale in each case, and its own cost is in the list, or the list has no cost
// at all. The size of the pack would change nothing, so the row has to be ready without it.
test.each<[list: string, profile: IntakeProfile, sold: string]>([
  // Who sells single items needs no carton's price.
  ['Item,Price per piece,Price per carton\nMalt,11,240', 'single', 'Piece 11, cost 0'],
  ['Item,Price per piece,Price per carton,Cost per piece\nMalt,11,240,8', 'single', 'Piece 11, cost 8'],
  ['Item,Price,Cost,Cost per carton\nMalt,11,8,190', 'single', 'Piece 11, cost 8'],
  ['Item,Unit,Price,Cost\nMalt,ctn,240,200\nMalt,pcs,11,8', 'single', 'Piece 11, cost 8'],
  ['Item,Carton price,Carton cost,Piece cost\nMalt,240,200,8', 'single', 'Carton 240, cost 200'],
  ['Item,Unit,Price,Cost,Unit cost\nMalt,ctn,240,200,8', 'packs', 'Carton 240, cost 200'],
  ['Item,Unit,Unit price,Cost,Unit cost\nMalt,ctn,240,200,8', 'packs', 'Carton 240, cost 200'],
  [
    'Cloth,Price per roll,Cost per yard,Cost per roll,Stock (rolls)\nCotton,900,15,700,3',
    'weighed',
    'Roll 900, cost 700',
  ],
  ['Rice,Price per kg,Cost per kg,Cost per bag\nJasmine rice,18,15,700', 'weighed', 'Kg 18, cost 15'],
])('nothing is asked where no cost would be lost: %s', (list, profile, sold) => {
  expect(onTill(added(list, profile))).toBe(sold);
});

// The price is for a yard, while the cost of 780 and the stock of 3 are for rolls. As a single
// item the row would mix the two units.
test('a roll stays one while nobody has said how much it holds, and isn’t sold as a single item with others in stock', () => {
  for (const profile of ['packs', 'weighed', 'single'] as const) {
    const row = added('Cloth,Price per yard,Cost per roll,Stock (rolls)\nCotton,18,780,3', profile);
    expect(packagingRowError(row)).toContain('How many yards are in one roll?');
    expect(canBeSingle(row)).toBe(false);
  }
});

test('a bag that is sold whole doesn’t cost what one kilogram of it does', () => {
  const row = added('Rice,Price per kg,Price per bag,Cost per kg\nJasmine rice,18,850,15.6', 'weighed');
  // The pack text "Bag" leaves the bag as the one unit sold. The 15.6 belongs to a kilogram, so it
  // is dropped rather than shown as the cost of a bag that sells for 850.
  expect(onTill(withPackText(row, 'Bag'))).toBe('Bag 850, cost 0');
});

test('nothing is asked any more once a newer list has the cost of a piece', () => {
  const before = added('Item,Price,Cost per carton\nMalt,11,190', 'single');
  // The older row has to be waiting here, or the next line wouldn't show that the newer list
  // settles it.
  expect(needsUnitsStage('single', [before])).toBe(true);
  expect(onTill(added('Item,Price,Cost\nMalt,12,8', 'single', undefined, [before]))).toBe('Piece 12, cost 8');
});

test('the pack of what a list names no unit for is asked about in what the shop weighs in, also after another answer', () => {
  const list = 'Item,Price,Cost per bag\nJasmine rice,18,780';
  expect(packagingRowError(added(list, 'weighed', 'Kilogram'))).toContain('How many kilograms are in one bag?');
  const open = added(list, 'weighed');
  expect(packagingRowError(open)).toBe('Needs a unit.');
  // The second answer has to replace the first: `isWeighedBy` must still hold once "Kilogram" is
  // set, or "Yard" would be passed over.
  const answered = ['Kilogram', 'Yard'].reduce((row, unit) => (isWeighedBy(row) ? weighedIn(row, unit) : row), open);
  expect(packagingRowError(answered)).toContain('How many yards are in one bag?');
  // With 50 yards in a bag and no bag price in the list, the bag sells for 50 × 18 = 900, and a
  // yard costs 780 / 50 = 15.6.
  expect(onTill(withPackText(answered, '50'))).toBe('Bag 900, Yard 18, cost 15.6');
});
