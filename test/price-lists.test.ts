/*
 * Runs shop price lists through the intake, from raw text to what would be sold, and compares the
 * outcome with plain lines of text. The large table goes through read, which sniffs the columns,
 * lays the person's answers over the guesses, parses, merges into an empty draft, fills in counts
 * and units, reviews, and prints each row as sold or as waiting. The later tests call the same
 * steps directly: a second import must find products the first one named, a stored draft must keep
 * two pack sizes apart, and generated lists must not mix up carton and piece amounts.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { type CatalogKey, matchCatalog, outerPackFactor } from '@/lib/intake/catalog-check';
import { withChoice } from '@/lib/intake/columns';
import { BULK_IMPORT_FIELDS } from '@/lib/intake/headings';
import { type IntakeImportOptions, mergeIntoDraft, parseIntakeUpload, prepareForDraft } from '@/lib/intake/landing';
import { planDraftMerge } from '@/lib/intake/merge';
import { applyNameStyleToRows, NAME_STYLES } from '@/lib/intake/name-styles';
import { openColumns, sniffBulkProductsCsv } from '@/lib/intake/product-list';
import { reviewIntakeDraft } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { type AmountUnits, unitQuestion } from '@/lib/intake/row-packaging';
import { preparePackagingPublish } from '@/lib/intake/row-problems';
import { applyRowUnits, asSingleUnit, canApplyUnitsInBulk, withPackText } from '@/lib/intake/unit-fixes';

// Price lists as shops have them, read as the screens read them, by somebody who takes whatever is proposed.

interface Person {
  /** What an open column holds, by its heading: an answer that is offered there, or a field. */
  columns?: Record<string, string>;
  /** Answers to what the list leaves open. */
  answers?: Pick<IntakeImportOptions, keyof AmountUnits | 'points'>;
  /** Typed where a row asks how many are in its carton. */
  count?: string;
  /** Presses "Sell as single items" for the rows that ask so. */
  isSingle?: true;
  /** The outlet's. */
  currency?: string;
  /**
   * Products the outlet already has, given by just the parts a case cares about; keyOf fills in
   * the rest. Left out, the catalog is empty and no row can wait for being in it already.
   */
  catalog?: readonly Partial<CatalogKey>[];
}

/**
 * Completes a catalog key so that a case can name a product and nothing more. The given parts are
 * spread last and win over the defaults: { name: 'Kola Star 500 ml' } keeps the pack of 24, while
 * the batteries of list 94 bring their own 48. With sku and barcode null by default, a match has
 * to rest on name and pack. Keys that bring no id all share 'p', so a test that compares product
 * ids must pass its own.
 */
const keyOf = (key: Partial<CatalogKey>): CatalogKey => ({
  id: 'p',
  name: null,
  sku: null,
  barcode: null,
  catalogId: 'main',
  packFactor: 24,
  ...key,
});

/** Letter by letter, as the field hears of it. */
const counted = (row: BulkProductRow, text: string): BulkProductRow =>
  [...text].reduce((now, _, at) => withPackText(now, text.slice(0, at + 1)), row);

/** What will stand on the till, and what waits, each product as one line. */
async function read(file: string, person: Person): Promise<string[]> {
  // Everything a person can say is optional, and {} stands for somebody who answers nothing. The
  // defaults keep the lookups and spreads below free of checks; count, isSingle and currency have
  // none, because undefined there means that nothing was typed, pressed or set.
  const { columns: told = {}, answers = {}, count, isSingle, currency, catalog = [] } = person;
  // The path starts from the folder of this test, so the working directory of the test run doesn't
  // matter. A file name with a slip in it makes the read throw, which rejects the promise and
  // fails that case alone.
  const text = readFileSync(`${import.meta.dirname}/price-lists/${file}`, 'utf8');
  // The sniff sees the whole text before any field is fixed. It gives three things the rest
  // depends on: the columns with a guessed field each, whether the list goes without headings, and
  // an error for text that can't be read as a list.
  const { columns, headerless, error } = sniffBulkProductsCsv(text);
  // A refused text ends here with the refusal as its one line, as for 02-message.txt and
  // 135-commas-between-columns.txt. Nothing is parsed, so such a case can expect neither questions
  // nor products beside it.
  if (error) return [error];
  // Starts from the guessed fields and lays the answers over them, column by column from the left.
  // Each turn works on the list the turn before returned, so a later answer is laid over what the
  // earlier ones have already changed. The result has to stay in step with the columns, one field
  // at each position, since parsing takes it by position.
  const fields = columns.reduce(
    (now, { header, choices }, at) => {
      // Answers are looked up by the heading exactly as the sniff gives it, capitals included.
      // Columns of a list without headings go by names such as “Column 2”. Each column is looked
      // up, not just the open ones: list 159 sets “Column 2” to packaging although no question is
      // asked about it.
      const answer = told[header];
      // An answer is first sought among the labels offered at this column, then among the field
      // names. So 'The price of one' for “Sell one” in list 141 is found as a label, and
      // 'quantity' for “Left” in list 139 as a field. A column without choices goes straight to
      // the fields. An answer that fits neither gives undefined and leaves the guess in place
      // without any error, so a typing slip in a case shows up only in its lines.
      const choice =
        choices?.find(({ label }) => label === answer) ?? BULK_IMPORT_FIELDS.find(({ field }) => field === answer);
      // withChoice gets the whole list of fields and all columns, not just the one field at this
      // position, and returns the list to go on with. Without an answer the list is handed on as
      // it was.
      return choice ? withChoice(now, columns, at, choice) : now;
    },
    columns.map(({ field }) => field),
  );
  // Tells the parser what the sniff found out about the first line. The two have to agree: were a
  // list without headings parsed as one that has them, its first product would be taken for the
  // headings.
  const headerMode = headerless ? 'absent' : 'present';
  // The questions come from the columns as they were sniffed, not from the fields after the
  // answers. A question is therefore listed even when the person has answered it, as “Left” in
  // list 139 shows, and each case records what was asked as well as what came of it.
  const open = openColumns(columns).map(({ header }) => `What is “${header}”?`);

  // One fixed id in place of a fresh one for each call, so that two runs over the same list give
  // the same rows. Both steps that take this function below get the same one. The id doesn't
  // appear in the printed lines.
  const newPublicationId = () => 'request';
  // The parser gets the settled fields together with the answers about units and decimal points.
  // leftOut and unnamed have defaults because a result may come without them; the code below can
  // then count and list them without a check. The currency is undefined where the person names
  // none, and the option is passed all the same.
  const {
    rows,
    leftOut = [],
    unnamed = {},
  } = parseIntakeUpload({ text, fields, headerMode, options: { ...answers, currency } });
  // unnamed holds, under each amount whose unit the list leaves open, one row to ask about. That
  // gives one question for each kind of amount and not one for each product: list 35 asks about
  // price, cost and stock, each time with Paracetamol as the example. The questions stay in the
  // lines when the person has answered them, as the second case of list 01 shows. Object.entries
  // turns the keys into plain strings, hence the cast.
  const asked = Object.entries(unnamed).map(([unit, row]) => unitQuestion(row, unit as keyof AmountUnits).title);
  // The draft starts empty, so no earlier row can mix with those of this list. The rows have to be
  // prepared first, and that step is awaited. The catalog is handed over here and not to the
  // review, which gets just the rows, so a reason such as “Already in your catalog” in list 12
  // depends on what this step does with the keys. Its catalogId has to be 'main', the one keyOf
  // gives its keys.
  const merged = mergeIntoDraft([], await prepareForDraft(rows, { newPublicationId }), {
    merge: true,
    dropBlanks: true,
    newPublicationId,
    catalog: { keys: catalog.map(keyOf), localOnly: false, catalogId: 'main' },
  });
  // Does what the person would do on the rows, in an order that matters. A count is typed first,
  // where a row asks for one, and '24' reaches withPackText as '2' and then as '24', each time on
  // the row the last call returned. Then whatever still lacks a count may become a single item;
  // the check is made afresh, so a row whose count was taken is left alone. Units come last,
  // because a typed count can be what makes them ready to apply.
  const settled = merged.next
    .map((row) => (count && row.packaging?.uncounted ? counted(row, count) : row))
    .map((row) => (isSingle && row.packaging?.uncounted ? asSingleUnit(row) : row))
    .map((row) => (canApplyUnitsInBulk(row) ? applyRowUnits(row) : row));
  // The review sorts the finished rows into those that can be published and those that wait. It
  // has to come after the steps above, which can replace a row by a new object: a review of the
  // earlier rows would give reasons for objects that are no longer in the list.
  const { ready, reasons } = reviewIntakeDraft(settled, true);
  // Keyed by the row object itself and not by name, since two rows may share a name, as “Asase
  // milk 48 pcs” does in list 94. This works as long as the review hands back the very objects it
  // was given. Were a row to have several reasons, the last one would stand.
  const why = new Map(reasons.map(({ row, message }) => [row, message]));
  // The order here is the order in which a case has to write its lines: open columns, questions
  // about units, products as they stand in the draft, then the lines left out. Those share a
  // single line, and there is none when nothing was left out. A row that is neither ready nor
  // given a reason would print “waits: undefined” and so fail its case instead of slipping by.
  return [
    ...open,
    ...asked,
    ...settled.map((row) => (ready.includes(row) ? onTill(row) : `${row.name} waits: ${why.get(row)}`)),
    ...(leftOut.length ? [`Left out: ${leftOut.map((line) => line.text).join(', ')}`] : []),
  ];
}

/**
 * Prints one ready product the way the cases write it: name, price of each level, then cost, stock
 * and tax where there is something to say. List 39 with its price given by the carton becomes
 * “Candles: carton of 8 12, piece 1.5, cost 1.13”. The last test uses it too, to show what became
 * of a list that was read wrongly. It expects a row the review has let through.
 */
function onTill(row: BulkProductRow): string {
  // The figures come from what would be published, not from the cells of the list. Cost and stock
  // arrive counted in the smallest unit sold: in list 35 a stock of 5, answered as boxes of 100,
  // turns into 500 tablets, and a cost of 18.00 a box into 18 cents a tablet.
  const { levels, stockQuantity, costCents } = preparePackagingPublish(row);
  // A factor of 1 is left unsaid, so “carton 672” in list 05 means that the carton itself is the
  // smallest thing sold, while “carton of 24 132” has pieces below it. The order of the levels is
  // kept, larger packs first in the expected lines. Prices are plain numbers, so 5.50 prints as
  // 5.5.
  const prices = levels.map(
    ({ name, factor, sell }) => `${name.toLowerCase()}${factor > 1 ? ` of ${factor}` : ''} ${sell}`,
  );
  // The cost comes in hundredths and is divided back: 9.00 for a carton of 8 is 1.125 a piece,
  // held as 113 and printed as 1.13. The same holds for a currency without cents, where 7 500 for
  // a pack of 12 prints as 625. No cost and a cost of zero both print nothing, so a case can't
  // tell them apart.
  const cost = costCents ? `, cost ${costCents / 100}` : '';
  // A stock of zero is left out just like one that isn't known. A case that has to prove a zero
  // was read can't do so through these lines.
  const stock = stockQuantity ? `, ${stockQuantity} in stock` : '';
  // The tax mark is taken from the row, while everything before it comes from the publish data. It
  // closes the line, so the expected text has “no tax” behind the stock, as in list 175.
  return `${row.name}: ${prices.join(', ')}${cost}${stock}${row.taxExempt ? ', no tax' : ''}`;
}

test.each<[file: string, person: Person, lines: string[]]>([
  [
    '01-price-beside-pack.csv',
    {},
    [
      'Obra malt 330ml: is 5.50 the price of a piece or of a carton of 24?',
      'Obra malt 330ml waits: Say which unit the price is for.',
      'Obra cola 1.5L waits: Say which unit the price is for.',
      'Asase sardines 125g waits: Say which unit the price is for.',
      'Auntie Esi soap 150g waits: Say which unit the price is for.',
    ],
  ],
  [
    '01-price-beside-pack.csv',
    { answers: { priceUnit: 'each' } },
    [
      'Obra malt 330ml: is 5.50 the price of a piece or of a carton of 24?',
      'Obra malt 330ml: carton of 24 132, piece 5.5',
      'Obra cola 1.5L: carton of 6 72, piece 12',
      'Asase sardines 125g: carton of 50 675, piece 13.5',
      'Auntie Esi soap 150g: carton of 48 408, piece 8.5',
    ],
  ],
  [
    '02-message.txt',
    {},
    [
      'This is a text, not a list. Put the prices in a column of their own: one product a line, its name, then a semicolon or a tab, then its price.',
    ],
  ],
  [
    '03-typed-with-commas.txt',
    {},
    [
      'Maize flour 24kg bale: piece 1560, cost 1440, 10 in stock',
      'Cooking fat 10kg: piece 2150, cost 1980, 4 in stock',
      'Bread 400g: piece 60, cost 55, 20 in stock',
    ],
  ],
  [
    '04-carton-and-piece-price.csv',
    {},
    [
      'Obra orange 500ml: carton of 12 78, piece 7',
      'Asase mackerel 425g: carton of 24 648, piece 29',
      'Auntie Esi detergent 1kg: carton of 12 330, piece 30',
    ],
  ],
  [
    '05-one-carton.csv',
    {},
    [
      'Nkunim corned beef 198g: carton 672',
      'Nkunim luncheon meat 340g: carton 780',
      'Obra minerals: crate 96',
      'Sukuu pencils: dozen of 12 18, piece 1.5',
      'Kanea candles: box 45',
    ],
  ],
  [
    '06-carton-price-alone.csv',
    {},
    ['Obra apple juice 1L: carton 264, 10 in stock', 'Asase tuna 160g: carton 850, 4 in stock'],
  ],
  [
    '07-pieces-in-a-carton.csv',
    {},
    [
      'Eko noodles 70g: carton of 40 7200, piece 200',
      'Eko cocoa sachet 20g: carton of 120 11500, piece 110',
      'Eko bath soap 60g: carton of 72 14400, piece 220',
      'Eko peanut butter 500g: carton of 12 25800, piece 2300',
    ],
  ],
  [
    '08-carton-quantity.csv',
    { answers: { priceUnit: 'outer' } },
    [
      'What is “Carton Qty”?',
      'Obra ginger ale 330ml: is 228.00 the price of a piece or of a carton of 24?',
      'Obra ginger ale 330ml: carton of 24 228, piece 9.5',
      'Obra bitter lemon 500ml: carton of 12 66, piece 5.5',
      'Obra water 750ml: carton of 15 37.5, piece 2.5',
    ],
  ],
  [
    '09-stock-sheet.csv',
    {},
    [
      'What is “Opening stock”?',
      'What is “Purchases”?',
      'What is “Sales”?',
      'Cocoa tin 400g: piece 55, cost 48, 6 in stock',
      'Ginger tea tin: piece 24, cost 20, 3 in stock',
    ],
  ],
  [
    '10-stock-in-cartons-and-pieces.csv',
    {},
    [
      'Eko chicken noodles 70g: carton of 40 100, piece 2.5, cost 2.2, 415 in stock',
      'Eko wafers 50g: carton of 24 72, piece 3, cost 2.5, 96 in stock',
      'Eko pineapple juice 1L: carton of 12 252, piece 21, cost 18, 87 in stock',
    ],
  ],
  [
    '11-two-stocks.csv',
    {},
    [
      'What is “Stock (store)”?',
      'Kanea torch: piece 55, 6 in stock',
      'Kanea batteries AA: piece 24, 3 in stock',
      'Kanea matches: piece 1, 10 in stock',
    ],
  ],
  [
    '12-known-products.csv',
    {
      catalog: [{ name: 'Kola Star 500 ml' }, { name: 'Adom jasmine rice 5 kg' }, { name: 'Akoma milk powder 400 g' }],
    },
    [
      'Kola Star 500 ml waits: Already in your catalog as “Kola Star 500 ml” · same name and pack.',
      'Adom jasmine rice 5 kg waits: Already in your catalog as “Adom jasmine rice 5 kg” · same name and pack.',
      'Akoma milk powder 400 g waits: Already in your catalog as “Akoma milk powder 400 g” · same name and pack.',
      'Scholar crayons: piece 15, 10 in stock',
    ],
  ],
  [
    '13-one-product-on-two-lines.csv',
    {},
    [
      'Obra malt can 330ml waits: How many pieces are in one carton? Type it as the pack size.',
      'Auntie Esi soap 80g waits: How many pieces are in one carton? Type it as the pack size.',
    ],
  ],
  [
    '13-one-product-on-two-lines.csv',
    { count: '24' },
    [
      'Obra malt can 330ml: carton of 24 240, piece 11, 247 in stock',
      'Auntie Esi soap 80g: carton of 24 288, piece 4.5, 92 in stock',
    ],
  ],
  [
    '14-count-in-the-unit.csv',
    {},
    [
      'Obra tonic 300ml: carton of 24 240, piece 10',
      'Obra cola 500ml: carton of 24 168, piece 7',
      'Asase pilchards: carton of 48 480, piece 10',
      'Sukuu biros: box of 50 100, piece 2',
    ],
  ],
  [
    '15-other-currencies.csv',
    {},
    [
      'Odo perfume waits: The list says $18.00. Type the price in your own currency.',
      'Odo lotion waits: The list says €8.00. Type the price in your own currency.',
      'Odo face cream waits: The list says £5.00. Type the price in your own currency.',
      'Odo soap waits: The list says ₦1,500. Type the price in your own currency.',
      'Odo powder: piece 4, cost 3',
    ],
  ],
  ['16-old-and-new-price.csv', {}, ['What is “Price”?', 'Odo shampoo 400ml: piece 36', 'Odo comb: piece 2.5']],
  ['17-supplier-and-retail.csv', {}, ['What is “Price”?', 'Odo body oil: piece 20', 'Odo hair food: piece 16']],
  ['37-price-and-retail.csv', {}, ['What is “Price”?', 'Evaporated milk 170g: piece 10', 'Corned beef 340g: piece 38']],
  [
    '18-invoice.csv',
    {},
    [
      'What is “Unit Price”?',
      'Milk tin 160g waits: Selling price must be greater than 0.',
      'Tea bags 100s waits: Selling price must be greater than 0.',
      'Sugar 1kg packet waits: Selling price must be greater than 0.',
      'Left out: INVOICE 2207, Sub total 932.00, VAT 15% 139.80 139.80, Delivery 50.00 50.00, Grand total 1,121.80 1,121.80',
    ],
  ],
  [
    '19-by-weight.csv',
    {},
    [
      'Loose beans (kg): kg 19, cost 15, 30.25 in stock',
      'Loose groundnuts per kg: kg 26, cost 21, 18.5 in stock',
      'Ntoma cloth: yard 32, cost 25, 44.5 in stock',
      'Coconut oil: litre 42, cost 34, 16.5 in stock',
      'Garden hose: metre 10, cost 7, 80 in stock',
    ],
  ],
  [
    '20-size-in-a-column.csv',
    {},
    [
      'Nkunim Milk powder 400g: piece 52, 10 in stock',
      'Nkunim Milk powder 900g: piece 110, 4 in stock',
      'Densu Milk powder 400g: piece 49, 6 in stock',
    ],
  ],
  [
    '21-no-headings.txt',
    {},
    [
      'Gino paste 70g: carton of 50 140, piece 2.8',
      'Obra malt 330ml: crate of 24 210, piece 8.75',
      'Kanea matches: packet 5',
    ],
  ],
  [
    '22-cases-and-bottles.txt',
    {},
    [
      'Obra malt 330ml: case of 24 264, piece 11, 77 in stock',
      'Eko juice 1L: case of 12 240, piece 20, 84 in stock',
      'Left out: SUB TOTAL',
    ],
  ],
  [
    '23-unit-and-conversion.csv',
    {},
    [
      'What is “Wholesale price”?',
      'Obra malt can: carton of 24 264, piece 11, 120 in stock',
      'Auntie Esi soap: piece 5.5, 50 in stock',
    ],
  ],
  [
    '24-units-at-odds.csv',
    {},
    [
      'Obra malt 330ml waits: How many pieces are in one carton? Type it as the pack size.',
      'Densu rice 5kg waits: How many pieces are in one bag? Type it as the pack size.',
      'Loose beans (kg): kg 19, 12.5 in stock',
      'Sukuu pens: piece 2, 60 in stock',
    ],
  ],
  ['25-tabs-and-commas.txt', {}, ['Obra malt: piece 5.5', 'Kanea matches: piece 1', 'Densu rice 25kg: piece 1250']],
  [
    '26-size-beside-two-prices.csv',
    {},
    [
      'Obra malt waits: How many pieces are in one carton? Type it as the pack size.',
      'Auntie Esi soap: carton of 24 110, piece 5',
    ],
  ],
  [
    '27-count-without-unit.csv',
    {},
    [
      'Obra malt: is 11.00 the price of a piece or of a carton of 24?',
      'Obra malt waits: Say which unit the price is for.',
      'Auntie Esi soap waits: Say which unit the price is for.',
    ],
  ],
  [
    '28-purchase-invoice.csv',
    { answers: { priceUnit: 'each' }, count: '24' },
    [
      'Obra malt 330ml x 24: is 11.00 the price of a piece or of a carton of 24?',
      'Obra malt 330ml x 24: carton of 24 264, piece 11, cost 8.33, 120 in stock',
      'Obra cola: carton of 24 264, piece 11, cost 8.33, 120 in stock',
      'Auntie Esi soap: piece 5, cost 4, 10 in stock',
    ],
  ],
  [
    '29-unit-price-of-cartons.csv',
    {},
    [
      'What is “Pack size”?',
      'Obra malt: is 240.00 the price of a piece or of a carton of 24?',
      'Obra malt waits: Say which unit the price is for.',
      'Auntie Esi soap: carton of 48 240, piece 5, 96 in stock',
      'Eko gin waits: Say which unit the price is for.',
    ],
  ],
  [
    '30-price-and-per.csv',
    {},
    ['Obra malt: carton 250, 5 in stock', 'Auntie Esi soap: piece 5, 48 in stock', 'Densu rice: kg 27, 100.5 in stock'],
  ],
  [
    '31-bought-and-sold-units.csv',
    { count: '24' },
    ['Obra malt waits: Choose the unit for opening stock.', 'Auntie Esi soap: bar 5, cost 4, 96 in stock'],
  ],
  [
    '32-sections-and-loose-pieces.csv',
    {},
    [
      'What is “PACKING”?',
      'Asase sardines 125g: carton of 50 675, piece 14, 212 in stock',
      'Baked beans 415g: carton of 24 288, piece 13, 48 in stock',
      'Densu milk sachet 14g: carton of 120 156, piece 1.5, 513 in stock',
      'Cream biscuits: carton of 72 72, pack of 12 12.5, piece 1, 145 in stock',
      'Sponge: piece 3, 25 in stock',
      'Gas cooker: piece 1500, 3 in stock',
      'Left out: TIN FOODS, MILK & COCOA, TOTAL',
    ],
  ],
  [
    '33-merged-names.csv',
    {},
    [
      'Polo shirt Red S: piece 85, cost 50, 4 in stock',
      'Polo shirt Red L: piece 90, cost 50, 3 in stock',
      'Polo shirt Blue L: piece 90, cost 50, 1 in stock',
      'Handbag Brown: piece 250, cost 150, 2 in stock',
      'Handbag Black: piece 250, cost 150, 3 in stock',
    ],
  ],
  [
    '34-hardware.csv',
    {},
    [
      'LED bulb (9W): piece 25, cost 15, 120 in stock',
      'Flash drive (32GB): piece 65, cost 40, 12 in stock',
      'Cable 2.5mm: roll 650, cost 560, 5 in stock',
      'Wire nails 2 inch: kg 20, cost 14, 52.5 in stock',
      'Screwdriver set 6pcs: set 70, cost 45, 8 in stock',
      'Wood screws 1.5" x 100: packet 24, cost 15, 21 in stock',
    ],
  ],
  [
    '35-medicines.csv',
    { answers: { priceUnit: 'each', costUnit: 'outer', stockUnit: 'outer' } },
    [
      'What is “Unit Price”?',
      'Paracetamol 500mg tabs: is 0.50 the price of a tablet or of a box of 100?',
      'Paracetamol 500mg tabs: is 18.00 the cost of a tablet or of a box of 100?',
      'Paracetamol 500mg tabs: does its stock of 5 count tablets or boxes of 100?',
      'Paracetamol 500mg tabs: box of 100 50, strip of 10 5, tablet 0.5, cost 0.18, 500 in stock',
      'Paracetamol syrup 125mg/5ml 100ml: bottle 12, cost 7.5, 12 in stock',
      'Artemether/Lumefantrine 20/120mg: carton of 24 22, piece 0.92, cost 0.58, 720 in stock',
      'Vitamin C 100mg tabs: box of 1000 200, tablet 0.2, cost 0.06, 1000 in stock',
      'Albendazole 400mg tab: piece 4, cost 2, 50 in stock',
      'Left out: INVOICE NO: 004518, GRAND TOTAL 762',
    ],
  ],
  [
    '36-abidjan.csv',
    { currency: 'XOF', answers: { priceUnit: 'outer', costUnit: 'outer', stockUnit: 'outer' } },
    [
      'Lait concentré 12 x 400g: is F\u00a0CFA\u00a09\u00a0250 the price of a piece or of a pack of 12?',
      'Lait concentré 12 x 400g: is F\u00a0CFA\u00a07\u00a0500 the cost of a piece or of a pack of 12?',
      'Lait concentré 12 x 400g: does its stock of 5 count pieces or packs of 12?',
      'Riz parfumé 25kg: piece 17200, cost 15500, 12 in stock',
      'Huile de palme 1L: piece 1350, cost 1100, 48 in stock',
      'Savon 400g: piece 450, cost 350, 1200 in stock',
      'Lait concentré 12 x 400g: pack of 12 9250, piece 771, cost 625, 60 in stock',
    ],
  ],
  [
    '38-medicines-by-pack.csv',
    {},
    [
      'What is “PACKING”?',
      'Ibuprofen 200mg: carton of 100 30, piece 0.4',
      'Ibuprofen 400mg: carton of 100 40, piece 0.5',
      'Diclofenac gel 20g: piece 12',
    ],
  ],
  [
    '39-price-of-a-pack.csv',
    { answers: { priceUnit: 'outer', costUnit: 'outer' } },
    [
      'Candles: is 12.00 the price of a piece or of a carton of 8?',
      'Candles: is 9.00 the cost of a piece or of a carton of 8?',
      'Candles: carton of 8 12, piece 1.5, cost 1.13',
      'Batteries AA: carton of 4 14, piece 3.5, cost 2.5',
    ],
  ],
  [
    '40-packing-and-carton-price.csv',
    {},
    [
      'What is “PACKING”?',
      'Malt can: carton of 24 240, piece 10, 72 in stock',
      'Key soap: carton of 50 375, piece 7.5, 100 in stock',
      'Sardine: carton of 72 720, piece 10, 144 in stock',
      'Juice: carton of 12 180, piece 15, 60 in stock',
    ],
  ],
  [
    '41-weight-in-names.csv',
    {},
    [
      'Ginger/kg: kg 30, 30.5 in stock',
      'Stockfish / kilo: kilo 95, 4.25 in stock',
      'Polo S/M: piece 85, 4 in stock',
      'Tomatoes waits: Opening stock for Piece must be a whole number. Sold by weight? Type kg as its unit.',
    ],
  ],
  [
    '42-price-per-kg.csv',
    {},
    ['Mackerel: kg 38, cost 31, 20.4 in stock', 'Chicken wings: kg 52, cost 44, 15.75 in stock'],
  ],
  ['43-price-by-the-yard.csv', {}, ['Ankara print: yard 22, 61.5 in stock', 'Lace: yard 140, 9.25 in stock']],
  [
    '44-dozen-price.csv',
    { answers: { stockUnit: 'each' } },
    [
      'Exercise book: does its stock of 30 count pieces or dozens of 12?',
      'Exercise book: dozen of 12 20, piece 2, 30 in stock',
      'Ballpoint pen blue: dozen of 12 15, piece 1.5, 48 in stock',
      'Eraser: piece 1, 60 in stock',
    ],
  ],
  [
    '45-boxes-and-strips.csv',
    { answers: { priceUnit: 'outer', costUnit: 'outer', stockUnit: 'outer' } },
    [
      'What is “Pack size”?',
      'Examination gloves: is 45.00 the price of a piece or of a carton of 100?',
      'Examination gloves: is 38.00 the cost of a piece or of a carton of 100?',
      'Examination gloves: does its stock of 5 count pieces or cartons of 100?',
      'Examination gloves: box of 100 45, piece 0.45, cost 0.38, 500 in stock',
      'Face masks: box of 50 18, piece 0.36, cost 0.24, 400 in stock',
      'Vitamin C tabs waits: Choose the unit for opening stock.',
      'Copy paper waits: “500” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.',
    ],
  ],
  [
    '46-large-packs.csv',
    { answers: { priceUnit: 'outer', stockUnit: 'outer' } },
    [
      'What is “Packing”?',
      'Stock cubes: is 24.00 the price of a piece or of a carton of 60?',
      'Stock cubes: does its stock of 5 count pieces or cartons of 60?',
      'Sardines: carton of 72 720, piece 10, 144 in stock',
      'Matches: carton of 100 90, piece 0.9, 300 in stock',
      'Stock cubes: box of 60 24, piece 0.4, 300 in stock',
      'Biscuits waits: “400” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.',
      'Milk drink waits: “500” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.',
    ],
  ],
  [
    '47-no-codes.csv',
    {},
    [
      'Torch: piece 55, 6 in stock',
      'Batteries: piece 24, 3 in stock',
      'Lantern: piece 90, 2 in stock',
      'Kettle: piece 120, 4 in stock',
    ],
  ],
  [
    '48-sizes-and-apostrophes.csv',
    {},
    ["Men's polo S: piece 60, 3 in stock", "Men's polo M: piece 60, 5 in stock", "Ladies' top L: piece 45, 2 in stock"],
  ],
  [
    '49-sizes-of-units.csv',
    {},
    [
      'Rice 25kg: bag 520, 10 in stock',
      'Milk powder 400g: tin 45, 24 in stock',
      'Charcoal 25 kg: bag 60, 8 in stock',
      'Wood glue waits: “TIN 24/CTN” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.',
    ],
  ],
  [
    '50-cold-store.csv',
    { count: '20 kg' },
    ['Chicken thighs: carton of 10 280, kg 30, 140 in stock', 'Mackerel: carton of 20 560, kg 30, 170 in stock'],
  ],
  [
    '51-rolls-of-cloth.csv',
    { count: '40' },
    [
      'What is “Packing”?',
      'Linen: roll of 50 2250, yard 45, 150 in stock',
      'Satin: roll of 40 1200, yard 30, 80 in stock',
    ],
  ],
  [
    '52-stock-in-other-units.csv',
    {},
    [
      'Hose waits: How many metres are in one roll? Type it as the pack size.',
      'Crab waits: Opening stock must be zero or greater.',
      'Beans waits: Opening stock must be zero or greater.',
      'Prawns: kg 150, 12 in stock',
      'Cement waits: Opening stock must be zero or greater.',
      'Pipe: length 85, 25 in stock',
    ],
  ],
  [
    '53-dozens-and-pieces.csv',
    {},
    ['Padlock: dozen of 12 300, piece 25, cost 20, 48 in stock', 'Zip: dozen 18, cost 12, 5 in stock'],
  ],
  [
    '54-units-of-issue.csv',
    {},
    [
      'What is “Pack qty”?',
      'Amlodipine 5mg: pack of 30 24, tablet 0.8, 900 in stock',
      'Ceftriaxone 1g: pack of 10 120, vial 12, 40 in stock',
      'Cough syrup: bottle 18, 24 in stock',
    ],
  ],
  [
    '55-rate-per-dozen.csv',
    {},
    ['Exercise book A4: dozen of 12 60, piece 5, 120 in stock', 'Ruler: dozen of 12 24, piece 2, 20 in stock'],
  ],
  [
    '56-bags-by-the-kilo.csv',
    { count: '50' },
    [
      'Local rice: bag of 50 700, kg 15, 600 in stock',
      'Gari 25kg: bag of 25 300, kg 13, 200 in stock',
      'Maize 50kg: bag of 50 450, kg 9, 150 in stock',
    ],
  ],
  [
    '57-warehouse-export.csv',
    { answers: { priceUnit: 'each' } },
    [
      'What is “Pack”?',
      'What is “Wholesale Price”?',
      'Obra cola 350ml PET: is 6.50 the price of a piece or of a carton of 12?',
      'Obra cola 350ml PET: carton of 12 78, piece 6.5, cost 5.17, 168 in stock',
      'Densu rice 25kg: bag 445, cost 410, 18 in stock',
      'Densu sugar 50kg: bag 1090, cost 1020, 4 in stock',
      'Densu oil 25L: tin 740, cost 690',
      'Left out: Stock & price report as at 30/11/2026',
    ],
  ],
  [
    '58-unit-beside-amount.csv',
    {},
    [
      'Obra malt 330ml x 24: is 9.00 the price of a piece or of a carton of 24?',
      'Nails 3 inch: kg 55, cost 41, 12.5 in stock',
      'Wire mesh: yard 25',
      'Binding wire waits: How many yards are in one roll? Type it as the pack size.',
      'Cement 50kg: bag 112, 40 in stock',
      'Paint 4L: tin 210, 6 in stock',
      'Obra malt 330ml x 24 waits: Say which unit the price is for.',
      'Asase sardines 125g x 50: carton of 50 700, piece 14, 100 in stock',
      'Asase mackerel waits: How many pieces are in one carton? Type it as the pack size.',
      'Rope: m 3, 100.5 in stock',
      'Black tea: packet 12, 40 in stock',
    ],
  ],
  [
    '59-old-till.csv',
    {},
    [
      'OBRA COLA 500ML: piece 7.5, cost 5.1, 48 in stock',
      'OBRA ORANGE 500ML waits: Opening stock must be zero or greater.',
      'ASASE COCOA 20G: piece 2, cost 1.2, 120 in stock',
    ],
  ],
  ['60-market.txt', {}, ['Ginger: kg 55', 'Garlic: kg 60', 'Onion: kg 18', 'Pepper: kg 25']],
  [
    '61-side-by-side.csv',
    {},
    [
      'Obra malt, 330ml: piece 11',
      'Asase milk 160g: piece 9',
      'Auntie Esi soap: piece 5.5',
      'Densu rice 25kg: piece 1052',
      'Matches: piece 0.8',
    ],
  ],
  [
    '62-price-of-another-unit.csv',
    { answers: { stockUnit: 'each' } },
    [
      'Exercise book: does its stock of 60 count pieces or dozens of 12?',
      'Exercise book: dozen of 12 24, piece 2, 60 in stock',
      'Pencil: dozen of 12 12, piece 1, 60 in stock',
      'Ruler: dozen 18, 5 in stock',
      'Soap waits: How many pieces are in one carton? Type it as the pack size.',
      'Nails waits: How many kgs are in one bag? Type it as the pack size.',
      'Noodles waits: How many packets are in one carton? Type it as the pack size.',
      'Biscuits waits: How many packets are in one carton? Type it as the pack size.',
      'Cement: bag 110, 40 in stock',
    ],
  ],
  [
    '63-unit-as-packing.csv',
    {},
    [
      'Malt: bottle 11, cost 9, 5 in stock',
      'Soap waits: How many pieces are in one carton? Type it as the pack size.',
      'Pen: dozen of 12 24, piece 2, cost 1.67, 24 in stock',
      'Noodles waits: How many packets are in one carton? Type it as the pack size.',
      'Tea: carton 200, cost 180, 5 in stock',
    ],
  ],
  [
    '64-piece-price-alone.csv',
    {},
    [
      'Soap waits: How many pieces are in one carton? Type it as the pack size.',
      'Milk: carton 240, 6 in stock',
      'Cement: bag 110, 40 in stock',
      'Candle waits: How many pieces are in one carton? Type it as the pack size.',
    ],
  ],
  [
    '65-units-without-headings.txt',
    { answers: { priceUnit: 'outer' } },
    [
      'Obra malt 33cl: is 240.00 the price of a piece or of a carton of 24?',
      'Obra cola 50cl: carton 60',
      'Obra malt 33cl: carton of 24 240, piece 10',
      'Cocoa tin 400g: tin 55',
      'Loose beans: kg 12',
    ],
  ],
  ['66-unit-behind-price.txt', {}, ['Obra cola 50cl: carton 60', 'Cocoa tin 400g: tin 55', 'Loose beans: kg 12']],
  [
    '67-pack-and-cartons-in-stock.csv',
    {},
    [
      'What is “PACK”?',
      'What is “QTY CTN”?',
      'Obra malt 330ml: carton of 24 240, piece 11, 72 in stock',
      'Asase coffee sachet 14g: carton of 210 252, piece 1.5, 420 in stock',
      'Auntie Esi soap: carton of 12 84, piece 7.5, 24 in stock',
    ],
  ],
  [
    '68-conditionnement.csv',
    { currency: 'XOF', answers: { priceUnit: 'outer', stockUnit: 'outer' } },
    [
      'Lait concentré 410g: is F\u00a0CFA\u00a018\u00a0500 the price of a piece or of a carton of 24?',
      'Lait concentré 410g: does its stock of 3 count pieces or cartons of 24?',
      'Lait concentré 410g: carton of 24 18500, piece 771, 72 in stock',
      'Cube bouillon: box of 100 4500, piece 45, 200 in stock',
      'Riz parfumé 25kg: bag 16500, 10 in stock',
      'Huile: bottle 1300, 12 in stock',
    ],
  ],
  [
    '69-cartons-in-stock.csv',
    {},
    [
      'What is “QTY CTN”?',
      'Obra malt 330ml: carton 252, 2 in stock',
      'Asase sardines 125g: carton 690, 1 in stock',
      'Auntie Esi soap: carton 88, 12 in stock',
    ],
  ],
  [
    '70-carton-price-alone.csv',
    {},
    [
      'Auntie Esi soap waits: How many pieces are in one carton? Type it as the pack size.',
      'Obra malt 330ml (ctn): carton 240',
      'Obra malt 330ml (btl): bottle 11, 40 in stock',
      'Kanea matches: piece 1, 60 in stock',
      'Asase coffee: carton 252',
    ],
  ],
  [
    '71-boxes-and-kilos.csv',
    {},
    ['Chicken thighs waits: How many kgs are in one box? Type it as the pack size.', 'Sausages: box 180'],
  ],
  [
    '72-cost-of-a-piece.csv',
    {},
    [
      'Obra malt 330ml waits: How many pieces are in one carton? Type it as the pack size.',
      'Densu rice 25kg: bag 420, cost 400, 10 in stock',
      'Sukuu pens: piece 6, cost 1, 50 in stock',
    ],
  ],
  [
    '73-sizes-as-packing.csv',
    {},
    [
      'Obra malt: carton 240, 6 in stock',
      'Densu oil 1L: piece 20, 24 in stock',
      'Densu oil 5L: piece 90, 10 in stock',
      'Adom sugar: piece 14, 50 in stock',
      'Cable waits: How many metres are in one roll? Type it as the pack size.',
    ],
  ],
  [
    '74-bought-by-the-carton.csv',
    {},
    [
      'Obra malt 330ml waits: How many pieces are in one carton? Type it as the pack size.',
      'Torch: piece 55, cost 40, 6 in stock',
      'Earrings: piece 15, cost 2, 20 in stock',
    ],
  ],
  [
    '75-cartons-and-pieces-mixed.csv',
    { answers: { priceUnit: 'outer' } },
    [
      'What is “Pack”?',
      'Obra malt 330ml: is 240.00 the price of a piece or of a carton of 24?',
      'Obra malt 330ml: carton of 24 240, piece 10',
      'Asase sardines 125g: carton of 50 700, piece 14',
      'Asase mackerel 425g waits: Say which unit the price is for.',
      'Auntie Esi soap waits: Say which unit the price is for.',
      'Densu oil 25L: carton of 4 1720, piece 430',
    ],
  ],
  [
    '76-sizes-and-carton-price.csv',
    {},
    [
      'What is “PACKING”?',
      'Obra malt waits: How many pieces are in one carton? Type it as the pack size.',
      'Obra water: carton of 24 36, bottle 1.8',
      'Gas cooker: piece 1500, 3 in stock',
    ],
  ],
  [
    '77-one-in-a-carton.csv',
    {},
    [
      'Obra malt 330ml: carton of 24 264, piece 11, cost 8.33, 48 in stock',
      'Kanea torch: piece 55, cost 40, 6 in stock',
    ],
  ],
  [
    '78-unit-price-in-a-pack.csv',
    { answers: { priceUnit: 'each', costUnit: 'each' } },
    [
      'What is “Qty/unit”?',
      'Obra malt: is 11.00 the price of a piece or of a carton of 24?',
      'Obra malt: is 9.00 the cost of a piece or of a carton of 24?',
      'Obra malt: carton of 24 264, piece 11, cost 9, 72 in stock',
      'Kanea torch: piece 35, cost 28, 4 in stock',
    ],
  ],
  [
    '79-cost-of-the-carton.csv',
    {},
    [
      'What is “Packing”?',
      'Obra malt: is 200.00 the cost of a piece or of a carton of 24?',
      'Obra malt waits: Say which unit the cost is for.',
      'Sukuu milk: carton of 48 456, piece 9.5, cost 7.2',
    ],
  ],
  [
    '80-carton-cost-beside-two-prices.csv',
    { count: '24' },
    [
      'Obra malt: carton of 24 240, bottle 11, cost 8.33, 77 in stock',
      'Eko noodles: carton of 24 109, packet 3, cost 3.96, 48 in stock',
    ],
  ],
  [
    '81-carton-quantity-beside-stock.csv',
    {},
    [
      'What is “Ctn qty”?',
      'Auntie Esi soap: carton of 36 276, piece 8, 77 in stock',
      'Kanea torch: piece 35, 2 in stock',
      'Sukuu ruler: piece 2, 30 in stock',
    ],
  ],
  [
    '82-points-between-thousands.csv',
    {},
    [
      'Densu rice 50kg waits: The list says 1.250. Type the price: 1250 or 1.25?',
      'Kanea fan: piece 450, 2 in stock',
      'Eko bread: piece 7.5, 20 in stock',
    ],
  ],
  [
    '82-points-between-thousands.csv',
    { answers: { points: 'thousands' } },
    [
      'Densu rice 50kg: piece 1250, 3 in stock',
      'Kanea fan: piece 450, 2 in stock',
      'Eko bread: piece 7.5, 20 in stock',
    ],
  ],
  [
    '83-three-decimals.csv',
    {},
    ['Sukuu milk: piece 55, cost 48, 12 in stock', 'Kanea television: piece 1300, cost 1150, 1 in stock'],
  ],
  [
    '83-three-decimals.csv',
    { currency: 'XOF' },
    ['Sukuu milk: piece 55, cost 48, 12 in stock', 'Kanea television: piece 1300, cost 1150, 1 in stock'],
  ],
  [
    '85-crate-and-each.txt',
    { currency: 'NGN' },
    [
      'What is “Column 2”?',
      'What is “Column 3”?',
      'Obra cola waits: How many pieces are in one crate? Type it as the pack size.',
      'Obra water: pack 1500, cost 150',
    ],
  ],
  [
    '86-boxes-of-kilos-alone.csv',
    {},
    [
      'Chicken thighs: box of 10 420, kg 45, 120 in stock',
      'Gizzard: box of 10 350, kg 35, 30 in stock',
      'Sausage (pkt) waits: How many kgs are in one packet? Type it as the pack size.',
      'Left out: B/F 770 15, Total stock value 1152',
    ],
  ],
  [
    '87-casiers.csv',
    { currency: 'XOF' },
    [
      'Eko bière 65cl: crate of 12 7200, bottle 650, 60 in stock',
      'Eko limonade: crate of 24 7800, bottle 350, 192 in stock',
    ],
  ],
  [
    '88-quantite-par-carton.csv',
    { currency: 'XOF', answers: { stockUnit: 'each' } },
    [
      'Eko lait: does its stock of 96 count pieces or cartons of 48?',
      'Eko lait: carton of 48 21000, piece 500, 96 in stock',
      'Eko savon: carton of 24 6500, piece 300, 30 in stock',
    ],
  ],
  [
    '89-kilos-of-bags-in-stock.csv',
    {},
    ['Densu rice: bag of 50 816, kg 18, 405 in stock', 'Densu maize: bag of 25 205, kg 9, 129.5 in stock'],
  ],
  [
    '90-kilo-price-beside-bags.csv',
    {},
    [
      'Densu beans: does its stock of 9 count kgs or cartons of 100?',
      'Densu beans waits: Choose the unit for opening stock.',
      'Densu salt: carton of 25 125, kg 5, 3 in stock',
    ],
  ],
  [
    '91-bags-and-kilos-in-stock.csv',
    {},
    [
      'Densu sugar: is 16.00 the price of a piece or of a carton of 50?',
      'Densu sugar waits: Opening stock must be zero or greater.',
    ],
  ],
  [
    '92-tablets-by-the-box.csv',
    { answers: { priceUnit: 'outer', costUnit: 'outer' } },
    [
      'What is “Pack size”?',
      'Paracetamol 500mg: is 46.00 the price of a tablet or of a box of 100?',
      'Paracetamol 500mg: is 39.00 the cost of a tablet or of a box of 100?',
      'Paracetamol 500mg: box of 100 46, tablet 0.46, cost 0.39, 200 in stock',
      'Cetirizine 10mg: box of 20 18, tablet 0.9, cost 0.75, 60 in stock',
    ],
  ],
  [
    '93-answer-beside-a-cost.csv',
    { answers: { priceUnit: 'outer' } },
    [
      'Paracetamol 500mg (100pcs): is 44.00 the price of a piece or of a pack of 100?',
      'Paracetamol 500mg (100pcs): is 37.00 the cost of a piece or of a pack of 100?',
      'Paracetamol 500mg (100pcs) waits: Say which unit the cost is for.',
      'Vitamin C (100pcs) waits: Say which unit the cost is for.',
    ],
  ],
  [
    '94-contents-in-names.csv',
    { catalog: [{ name: 'Asase batteries AA 4 pack', packFactor: 48 }] },
    [
      'Asase pads 10 pcs: piece 14, 27 in stock',
      'Asase batteries AA 4 pack waits: Already in your catalog as “Asase batteries AA 4 pack” · same name and pack.',
      'Nkunim vitamin 100mg x 1000: tin 90, 3 in stock',
      'Obra gloves 100 pcs: box 50, 12 in stock',
      'Asase milk 48 pcs: piece 10, 20 in stock',
      'Asase milk 48 pcs waits: Same name and pack as “Asase milk 48 pcs”.',
    ],
  ],
  [
    '95-contents-beside-cartons.csv',
    {},
    [
      'Obra tea 100 bags: carton of 24 1230, piece 55',
      'Obra tea 25 bags: carton of 24 1210, piece 55',
      'Kanea candles 8 pcs: carton of 50 560, piece 12',
      'Nkunim stock cubes 12x10g waits: Check the pack size, then apply the units.',
    ],
  ],
  [
    '96-shillings.txt',
    {},
    [
      'This is a text, not a list. Put the prices in a column of their own: one product a line, its name, then a semicolon or a tab, then its price.',
    ],
  ],
  ['97-bags-of-sachets.csv', {}, ['Densu water: bag of 30 12, sachet 0.5, 2400 in stock']],
  [
    '98-quincaillerie.csv',
    { currency: 'XOF' },
    ['Pointes 80: kg 900, 12.5 in stock', 'Ciment 50kg: bag 4500, 200 in stock'],
  ],
  [
    '99-box-weights.csv',
    {},
    [
      'What is “Weight”?',
      'Densu chicken thighs: box of 10 400, kg 42, 120 in stock',
      'Densu mackerel: box of 20 760, kg 40, 160 in stock',
    ],
  ],
  [
    '100-line-for-each-unit.csv',
    {},
    [
      'Obra cola 350ml: carton of 24 96, piece 4.5, cost 3.5, 247 in stock',
      'Densu water: crate of 12 144, piece 13',
      'Asase biscuits: carton of 48 90, piece 1.88',
      'Asase biscuits: packet 24',
    ],
  ],
  [
    '101-invoice-with-vat.csv',
    {},
    [
      'What is “Unit Price”?',
      'Nkunim milk 160g waits: Selling price must be greater than 0.',
      'Densu rice 5kg waits: Selling price must be greater than 0.',
    ],
  ],
  [
    '102-outers.csv',
    {},
    [
      'What is “Pack size”?',
      'Bic pens: is 140.00 the price of a piece or of a carton of 144?',
      'Bic pens: does its stock of 3 count pieces or cartons of 144?',
      'Kanea matches: carton of 10 55, piece 5.5, 40 in stock',
      'Auntie Esi soap 175g: carton of 24 1680, piece 70, 48 in stock',
      'Bic pens waits: Choose the unit for opening stock.',
      'Double A paper A4 waits: “500” isn’t a pack size. Write it like 12x1L or 6 packets x 10 pieces.',
      'Densu wafers: outer 220, 4 in stock',
    ],
  ],
  [
    '103-per-carton.csv',
    {},
    [
      'What is “Per carton”?',
      'Nkunim milk 160g waits: Check the pack size, then apply the units.',
      'Obra malt 330ml waits: How many pieces are in one carton? Type it as the pack size.',
    ],
  ],
  [
    '104-unit-price-of-packs.csv',
    { answers: { priceUnit: 'outer', costUnit: 'outer' } },
    [
      'Obra malt 24x330ml: is 180.00 the price of a piece or of a pack of 24?',
      'Obra malt 24x330ml: is 160.00 the cost of a piece or of a pack of 24?',
      'Obra malt 24x330ml: pack of 24 180, piece 7.5, cost 6.67',
      'Densu water 12x1.5L: pack of 12 42, piece 3.5, cost 3',
      'Auntie Esi soap 150g: piece 9, cost 7',
    ],
  ],
  ['105-two-columns.txt', {}, ['Obra malt: piece 8', 'Densu rice 5kg: piece 95']],
  [
    '106-quantite-par-unite.csv',
    { currency: 'XOF' },
    ['Savon: carton of 48 11500, piece 275', 'Lait: carton of 24 16500, piece 688'],
  ],
  [
    '107-sizes-below-qty.csv',
    {},
    [
      'What is “Qty”?',
      'Densu rice 5kg: piece 95',
      'Densu rice 25kg: piece 450',
      'Obra milk 400g: piece 45',
      'Kanea oil 1L: piece 42',
    ],
  ],
  [
    '108-carton-price-paid.csv',
    {},
    [
      'What is “Carton price”?',
      'Obra milk 160g: carton of 48 384, piece 8, cost 6.88',
      'Asase sardines: carton of 50 725, piece 14.5, cost 13',
    ],
  ],
  [
    '109-prices-with-tax.csv',
    {},
    [
      'What is “Selling price”?',
      'Obra lager 500ml: piece 250, cost 180, 120 in stock',
      'Densu water 1L: piece 70, cost 48, 200 in stock',
    ],
  ],
  [
    '110-facture.csv',
    { currency: 'XOF', answers: { costUnit: 'outer', stockUnit: 'outer' } },
    [
      'What is “P.U. HT”?',
      'Eko eau 1,5L x 6: is F\u00a0CFA\u00a01\u00a0800 the cost of a piece or of a pack of 6?',
      'Eko eau 1,5L x 6: does its stock of 30 count pieces or packs of 6?',
      'Eko eau 1,5L x 6 waits: Selling price must be greater than 0.',
      'Eko jus 33cl x 24 waits: Selling price must be greater than 0.',
      'Left out: Total HT 108000, TVA 18% 19440, Net à payer 127440',
    ],
  ],
  ['111-strips-per-box.csv', {}, ['Paracetamol 500mg: box of 10 18, strip 2, 120 in stock']],
  ['112-packs-in-cartons.csv', { currency: 'NGN' }, ['Eko noodles 70g: carton of 40 9500, pack 250, 320 in stock']],
  [
    '113-unit-of-sale.csv',
    {},
    [
      'Eggs: crate of 30 62, piece 2.07, cost 1.83, 600 in stock',
      'Kanea matches: packet 5, cost 4, 10 in stock',
      'Vitamin C 500mg tabs: strip of 10 2, piece 0.2, cost 0.15, 600 in stock',
    ],
  ],
  [
    '114-recommended-price.csv',
    {},
    ['What is “Case size”?', 'What is “Case price”?', 'Obra cola 500ml: case of 12 640, piece 70'],
  ],
  ['115-prix-de-la-bouteille.csv', { currency: 'XOF' }, ['Eko bière 65cl: crate of 12 7200, bottle 650, 60 in stock']],
  ['116-price-per-strip.csv', {}, ['Ibuprofen 400mg: box of 100 35, strip of 10 3.5, tablet 0.35, cost 0.28']],
  [
    '117-stock-summary.csv',
    {},
    [
      'What is “Rate”?',
      'Densu flour 2kg waits: Selling price must be greater than 0.',
      'Densu salt 1kg waits: Selling price must be greater than 0.',
    ],
  ],
  [
    '118-program-export.csv',
    {},
    ['Densu flour 2kg: piece 175, cost 150, 24 in stock', 'Densu salt 1kg: piece 35, cost 28, 60 in stock'],
  ],
  ['119-pack-of.csv', {}, ['Sukuu pens: pack of 50 45, piece 1']],
  [
    '120-carton-and-piece.csv',
    { currency: 'NGN' },
    [
      'What is “Carton”?',
      'What is “Piece”?',
      'Eko noodles 70g x 40: pack of 40 9500, piece 250',
      'Eko spaghetti 500g x 20: pack of 20 17500, piece 900',
    ],
  ],
  ['121-count-in-name-too.csv', {}, ['Obra malt 330ml x 24: carton of 24 240, piece 10']],
  [
    '122-roll-qty.csv',
    { currency: 'NGN' },
    [
      'What is “Roll Qty”?',
      'Eko milk sachet 14g: roll of 10 900, piece 100',
      'Eko detergent 30g: roll of 12 1100, piece 100',
    ],
  ],
  [
    '123-bag-qty.csv',
    {},
    ['What is “Bag Qty”?', 'Densu rice 50kg: bag 800, 18 in stock', 'Densu sugar 50kg: bag 950, 12 in stock'],
  ],
  ['124-dozen-qty.csv', {}, ['Sukuu pens: dozen of 12 20, piece 2, 120 in stock']],
  [
    '125-carton-de.csv',
    { currency: 'XOF', answers: { priceUnit: 'outer' } },
    [
      'Eko couscous 500g (carton de 20): is F\u00a0CFA\u00a09\u00a0500 the price of a piece or of a carton of 20?',
      'Eko couscous 500g (carton de 20): carton of 20 9500, piece 475',
      'Eko cubes boîte de 60: box of 60 1500, piece 25',
      'Densu riz sac de 25 kg: piece 15000',
    ],
  ],
  ['126-tax-in-headings.csv', {}, ['Eko bread 400g: piece 65, cost 56, 20 in stock']],
  ['127-discount.csv', {}, ['What is “Discount”?', 'Eko milk 160g: piece 12, cost 10, 10 in stock']],
  [
    '128-pack-beside-carton.csv',
    { currency: 'NGN' },
    [
      'What is “Pcs/pack”?',
      'Eko biscuits 30g waits: How many packs are in one carton? Type it as the pack size.',
      'Eko wafers 20g waits: How many packs are in one carton? Type it as the pack size.',
    ],
  ],
  [
    '129-tablets-and-strips.csv',
    { currency: 'NGN' },
    ['What is “Tablets per strip”?', 'Paracetamol 500mg: box of 3 340, strip 120'],
  ],
  [
    '130-prices-at-odds.csv',
    {},
    [
      'Obra malt 330ml waits: Check the pack size, then apply the units.',
      'Obra cola 500ml: carton of 24 105, piece 5.5',
    ],
  ],
  ['131-bought-with-tax.csv', {}, ['What is “Unit Price Incl VAT”?', 'Eko milk 160g: piece 70, cost 58, 10 in stock']],
  ['132-price-per-outer.csv', {}, ['Kanea matches: outer 55, cost 50, 3 in stock']],
  [
    '133-unknown-headings.csv',
    {},
    [
      'What is “Kg”?',
      'What is “Refill price”?',
      'What is “New cylinder price”?',
      'What is “Full”?',
      'What is “Empty”?',
      'Small: piece 96',
      'Medium: piece 232',
    ],
  ],
  [
    '134-shop-export.csv',
    {},
    [
      'What is “Variant Inventory Qty”?',
      'What is “Variant Price”?',
      'What is “Variant Compare At Price”?',
      'What is “Cost per item”?',
      'Linen shirt: piece 120, cost 70, 14 in stock',
      'Cap: piece 35, cost 18, 40 in stock',
    ],
  ],
  [
    '135-commas-between-columns.txt',
    {},
    [
      'Commas stand between the columns of this list and inside its amounts, so “1,250” may be one amount or two. Put semicolons between its columns, as in “Fan; 1,250; 12”, or copy it from a spreadsheet.',
    ],
  ],
  [
    '136-carton-weights.csv',
    { currency: 'XOF' },
    [
      'What is “Poids carton”?',
      'What is “Cartons”?',
      'Ailes de poulet: carton of 10 15500, kg 1650, 140 in stock',
      'Maquereau: carton of 20 26000, kg 1400, 120 in stock',
    ],
  ],
  [
    '137-dozen-and-each.csv',
    {},
    [
      'What is “Dozen”?',
      'What is “Each”?',
      'Shea butter 250ml: dozen of 12 300, piece 30',
      'Nail polish 15ml: dozen of 12 96, piece 10',
    ],
  ],
  ['138-strips.csv', {}, ['Amoxil cap 500mg: box of 100 450, strip of 10 45, capsule 4.5, 50 in stock']],
  [
    '139-same-as-above.txt',
    { columns: { Left: 'quantity' } },
    [
      'What is “Left”?',
      'White shirt 24: piece 380, 12 in stock',
      'White shirt 28: piece 430, 9 in stock',
      'White shirt 32: piece 480, 15 in stock',
      'School tie: piece 150, 25 in stock',
      'Grey socks (pair) all: piece 120, 40 in stock',
    ],
  ],
  [
    '140-prices-by-size.txt',
    { columns: { '4 litres': 'price' }, currency: 'NGN' },
    [
      'What is “4 litres”?',
      'What is “20 litres”?',
      'Emulsion white: piece 6500',
      'Emulsion colours: piece 7200',
      'Textcoat waits: Selling price must be greater than 0.',
    ],
  ],
  [
    '141-sell-one.csv',
    { columns: { 'Sell one': 'The price of one' } },
    [
      'What is “Sell one”?',
      '2,4-D Amine 1L: carton of 12 550, piece 50, cost 40, 24 in stock',
      'NPK 15-15-15 50kg bag: piece 480, cost 430, 31 in stock',
    ],
  ],
  [
    '142-same-unit-and-price.txt',
    {},
    [
      'Milk: carton 240',
      'Malt: carton 120',
      'Cola: carton 120',
      'Tonic: carton 120',
      'Soap: piece 5',
      'Left out: DRINKS',
    ],
  ],
  [
    '143-same-unit.csv',
    {},
    ['Milk, tinned: carton 240', 'Malt: carton 120', 'Cola: carton 96', 'Tonic: carton 96', 'Soap: piece 5'],
  ],
  [
    '144-costs-of-both.csv',
    { answers: { costUnit: 'outer' } },
    [
      'Tonic: is 110.00 the cost of a piece or of a carton of 24?',
      'Tonic: carton of 24 132, piece 6, cost 4.58',
      'Seltzer waits: Say which unit the cost is for.',
    ],
  ],
  [
    '145-unit-and-wholesale.csv',
    { columns: { 'Wholesale price': 'The price of a whole pack' } },
    [
      'What is “Wholesale price”?',
      'Eko noodles 70g: carton of 40 88, piece 2.5',
      'Eko spaghetti 500g: carton of 20 98, piece 5.5',
    ],
  ],
  [
    '146-packs-without-headings.txt',
    {
      columns: {
        'Column 2': 'How many are in a pack',
        'Column 3': 'What you sell at',
        'Column 4': 'What is in stock',
      },
      answers: { priceUnit: 'outer', stockUnit: 'outer' },
    },
    [
      'What is “Column 2”?',
      'What is “Column 3”?',
      'What is “Column 4”?',
      'Cocoa tin 400g: is 540.00 the price of a piece or of a carton of 12?',
      'Cocoa tin 400g: does its stock of 48 count pieces or cartons of 12?',
      'Cocoa tin 400g: carton of 12 540, piece 45, 576 in stock',
      'Milk tin 160g: carton of 48 336, piece 7, 384 in stock',
    ],
  ],
  [
    '147-cartons-and-what-is-in-them.csv',
    {},
    [
      'What is “Carton qty”?',
      'Obra malt: carton of 24 120, piece 5.5, 72 in stock',
      'Auntie Esi soap: carton of 48 264, piece 6, 192 in stock',
    ],
  ],
  [
    '148-carton-and-price.csv',
    { columns: { Carton: 'The price of one carton', Price: 'What you sell at' }, answers: { stockUnit: 'each' } },
    [
      'What is “Carton”?',
      'What is “Price”?',
      'Obra malt: does its stock of 72 count pieces or cartons of 24?',
      'Obra malt: carton of 24 120, piece 5.5, 72 in stock',
      'Auntie Esi soap: carton of 48 264, piece 6, 96 in stock',
    ],
  ],
  [
    '149-price-and-count.csv',
    {
      columns: { Price: 'What you sell at', 'Per ctn': 'How many are in one carton' },
      answers: { priceUnit: 'outer', stockUnit: 'each' },
    },
    [
      'What is “Price”?',
      'What is “Per ctn”?',
      'Obra malt: is 120.00 the price of a piece or of a carton of 24?',
      'Obra malt: does its stock of 72 count pieces or cartons of 24?',
      'Obra malt: carton of 24 120, piece 5, 72 in stock',
      'Auntie Esi soap: carton of 48 264, piece 5.5, 96 in stock',
    ],
  ],
  [
    '150-figures-without-headings.txt',
    {
      columns: {
        'Column 2': 'How many are in a pack',
        'Column 3': 'What you sell at',
        'Column 4': 'What you paid',
        'Column 5': 'What is in stock',
      },
      answers: { priceUnit: 'each', costUnit: 'outer', stockUnit: 'each' },
    },
    [
      'What is “Column 2”?',
      'What is “Column 3”?',
      'What is “Column 4”?',
      'What is “Column 5”?',
      'Baking flour 1kg: is 31.00 the price of a piece or of a carton of 24?',
      'Baking flour 1kg: is 630.00 the cost of a piece or of a carton of 24?',
      'Baking flour 1kg: does its stock of 24 count pieces or cartons of 24?',
      'Baking flour 1kg: carton of 24 744, piece 31, cost 26.25, 24 in stock',
      'Exercise book: carton of 12 378, piece 31.5, cost 22.51, 107 in stock',
      'Key soap: carton of 24 144, piece 6, cost 4.36, 193 in stock',
    ],
  ],
  [
    '151-thousands-without-headings.txt',
    {
      columns: { 'Column 3': 'What you sell at', 'Column 4': 'What is in stock' },
      answers: { priceUnit: 'outer', stockUnit: 'outer' },
    },
    [
      'What is “Column 3”?',
      'What is “Column 4”?',
      'Rice 1kg: is 1,719.00 the price of a piece or of a carton of 12?',
      'Rice 1kg: does its stock of 4 count pieces or cartons of 12?',
      'Rice 1kg: carton of 12 1719, piece 143.25, 48 in stock',
      'Sugar 1kg: carton of 10 950, piece 95, 20 in stock',
      'Key soap: carton of 48 480, piece 10, 144 in stock',
      'Salt 1kg: carton of 20 1100, piece 55, 100 in stock',
      'Kanea torch: piece 55, 7 in stock',
    ],
  ],
  [
    '152-letterhead-without-headings.txt',
    { columns: { 'Column 2': 'What you sell at', 'Column 3': 'What is in stock' } },
    [
      'What is “Column 2”?',
      'What is “Column 3”?',
      'Milo 400g: piece 55, 12 in stock',
      'Sugar 1kg: piece 18.5, 40 in stock',
      'Rice 5kg: piece 120, 3 in stock',
      'Left out: Adom Ventures 24 Hospital Road 0244123456',
    ],
  ],
  [
    '153-kg-per-bag.csv',
    { answers: { priceUnit: 'each', stockUnit: 'outer' } },
    [
      'Layer mash: is 7.50 the price of a kg or of a bag of 50?',
      'Layer mash: does its stock of 6 count kgs or bags of 50?',
      'Layer mash: bag of 50 375, kg 7.5, 300 in stock',
      'Broiler starter: bag of 25 237.5, kg 9.5, 100 in stock',
    ],
  ],
  [
    '154-carton-beside-wholesale.csv',
    { columns: { Carton: 'How many are in one carton', 'Wholesale Price': 'The price of a whole pack' } },
    [
      'What is “Carton”?',
      'What is “Wholesale Price”?',
      'Hair relaxer: carton of 12 354, piece 31.5',
      'Baby oil: carton of 24 549, piece 23.5',
    ],
  ],
  [
    '155-packs-without-headings.txt',
    { columns: { 'Column 3': 'What you sell at', 'Column 4': 'What you paid' } },
    [
      'What is “Column 3”?',
      'What is “Column 4”?',
      'Wood glue: piece 538, cost 493',
      'Padlock: piece 377, cost 331',
      'Door hinges: piece 117',
    ],
  ],
  [
    '157-prix-par-boite.txt',
    { currency: 'XOF' },
    ['Lait concentré: box 525', 'Huile 1L: bottle 1525', 'Savon: piece 425'],
  ],
  [
    '158-packs-of-one-without-headings.txt',
    {
      columns: { 'Column 2': 'How many are in a pack', 'Column 3': 'What you sell at' },
      answers: { priceUnit: 'outer' },
    },
    [
      'What is “Column 2”?',
      'What is “Column 3”?',
      'Earpiece: is 110.00 the price of a piece or of a carton of 10?',
      'Earpiece: carton of 10 110, piece 11',
      'Power bank: piece 190',
      'Memory card: piece 39',
    ],
  ],
  [
    '159-boxes-without-headings.txt',
    { columns: { 'Column 2': 'packaging', 'Column 3': 'What you sell at' }, answers: { priceUnit: 'outer' } },
    [
      'What is “Column 3”?',
      'Gauze: is 53.50 the price of a piece or of a box of 12?',
      'Gauze: box of 12 53.5, piece 4.46',
      'Cough syrup: piece 15.5',
      'Plaster: box of 100 39, piece 0.39',
      'Eye drops: piece 13',
    ],
  ],
  [
    '160-cedis-over-cartons-and-pieces.csv',
    {},
    [
      'What is “Ctn qty”?',
      'Nido 900g: carton of 12 1294, piece 112, 120 in stock',
      'Milo 400g: carton of 24 1103, piece 52.5, 504 in stock',
    ],
  ],
  [
    '162-headings-for-each-group.csv',
    {},
    [
      'What is “Packing”?',
      'What is “CTN”?',
      'Blue pen: carton of 50 90, piece 2',
      'Exercise book: carton of 120 383, piece 3.4',
      'Crayons: carton of 24 236, piece 10.5',
    ],
  ],
  [
    '163-sizes-of-one-kilogram.csv',
    { answers: { priceUnit: 'each', costUnit: 'each', stockUnit: 'each' } },
    [
      'Milo: is 45.00 the price of a piece or of a carton of 12?',
      'Milo: is 38.00 the cost of a piece or of a carton of 12?',
      'Milo: does its stock of 24 count pieces or cartons of 12?',
      'Milo: carton of 12 540, piece 45, cost 38, 24 in stock',
      'Sugar: carton of 20 280, piece 14, cost 12, 40 in stock',
      'Frytol oil: carton of 12 504, piece 42, cost 37, 24 in stock',
      'Salt: piece 5',
      'Tea: piece 6',
    ],
  ],
  [
    '164-boxes-in-cartons.csv',
    { answers: { priceUnit: 'each', stockUnit: 'each' } },
    [
      'What is “Pack size”?',
      'Cornflakes: is 45.00 the price of a piece or of a carton of 12?',
      'Cornflakes: does its stock of 30 count pieces or cartons of 12?',
      'Cornflakes: carton of 12 540, piece 45, 30 in stock',
      'Spaghetti: carton of 20 220, piece 11, 100 in stock',
      'Brown sugar: carton of 10 160, piece 16, 40 in stock',
    ],
  ],
  [
    '165-packs-in-cartons.csv',
    { answers: { priceUnit: 'each' } },
    [
      'What is “Carton size”?',
      'Noodles: is 3.50 the price of a piece or of a carton of 40?',
      'Noodles: carton of 40 140, piece 3.5',
      'Biscuits: carton of 24 216, piece 9',
    ],
  ],
  ['166-bags-of-a-base-unit.csv', {}, ['Rice: piece 350, 10 in stock', 'Frying oil: piece 120, 14 in stock']],
  [
    '167-boxes-of-tablets.csv',
    { answers: { priceUnit: 'each', stockUnit: 'each' } },
    [
      'What is “Pack size”?',
      'Gloves: is 0.60 the price of a piece or of a carton of 100?',
      'Gloves: does its stock of 400 count pieces or cartons of 100?',
      'Paracetamol 500mg tabs: box of 100 45, piece 0.45, 1200 in stock',
      'Gloves: carton of 100 60, piece 0.6, 400 in stock',
    ],
  ],
  [
    '168-cartons-of-packets.csv',
    { count: '24' },
    [
      'Eko chewing gum: carton of 24 240, packet 11, 36 in stock',
      'Eko peppermint: carton of 24 150, packet 7, 48 in stock',
    ],
  ],
  [
    '169-boxes-of-bags.csv',
    { columns: { 'Bag price': 'The price of one' }, count: '24' },
    ['What is “Bag price”?', 'Eko toffees: box of 24 240, piece 11, 36 in stock'],
  ],
  ['170-boxes-of-strips.csv', { count: '10' }, ['Eko paracetamol: box of 10 25, piece 3, 36 in stock']],
  [
    '171-cartons-alone.csv',
    { count: '24' },
    [
      'Eko chewing gum: carton of 24 240, packet 11, 72 in stock',
      'Eko peppermint: carton of 24 150, packet 6.25, 48 in stock',
      'Eko wafers: carton of 24 216, packet 9',
    ],
  ],
  [
    '172-packet-beside-plain-price.csv',
    { answers: { stockUnit: 'each' } },
    [
      'What is “Pack size”?',
      'What is “Packet price”?',
      'Eko washing powder 30g: does its stock of 36 count packets or cartons of 12?',
      'Eko washing powder 30g: carton of 12 125, packet 11, 36 in stock',
      'Eko tea 25s: carton of 24 502, packet 22, 36 in stock',
    ],
  ],
  [
    '173-packets-beside-larger-goods.csv',
    {},
    [
      'What is “Packet price”?',
      'Eko rice: bag 900, 7 in stock',
      'Eko pepper: kg 60, 36 in stock',
      'Eko milk powder: tin 45, 12 in stock',
      'Eko biscuits: carton of 10 96, packet 10, 40 in stock',
    ],
  ],
  [
    '174-packets-alone.csv',
    { count: '24' },
    ['Eko gum: packet 11, 7 in stock', 'Eko mints waits: Choose the unit for opening stock.'],
  ],
  [
    '175-chemist.csv',
    { isSingle: true },
    [
      'Amlodipine 10mg: box of 10 2000, strip 220, cost 150, 40 in stock, no tax',
      'Ibuprofen 400mg: box of 10 1400, strip 150, cost 100, 120 in stock, no tax',
      'Cough syrup 100ml: piece 2500, cost 1900, 12 in stock, no tax',
      'Nappies size 3: piece 6500, cost 5200, 90 in stock',
    ],
  ],
  [
    '176-strips-of-ten.csv',
    { isSingle: true },
    [
      'Amlodipine 10mg: box of 100 2200, strip of 10 220, tablet 25, cost 15, 400 in stock',
      'Artemether 20mg: box of 24 1920, strip of 4 320, tablet 85, cost 55, 240 in stock',
      'Gripe water: piece 2500, cost 1900, 12 in stock',
    ],
  ],
])('%s', async (file, person, lines) => {
  // Compares the whole array, so an extra line, a lost one or two in another order fails the case
  // as surely as a wrong price. What the intake asks is held as firmly as what it reads.
  expect(await read(file, person)).toEqual(lines);
});

// Imports a list, names its products in one style, and then reads the same list again to see
// whether each row leads back to its product. One test runs for each style on offer, so a style
// added to NAME_STYLES is covered without a change here.
test.each(NAME_STYLES.map(({ value }) => value))(
  'the next list finds what the first one brought, named in style %s',
  (style) => {
    // The lists run one after another inside a single test. The first that fails stops the loop,
    // so the later ones say nothing about themselves until it passes.
    for (const file of [
      '04-carton-and-piece-price.csv',
      '33-merged-names.csv',
      '34-hardware.csv',
      '35-medicines.csv',
    ]) {
      // The raw text is kept because it is used twice, once as it stands and once in capitals.
      const text = readFileSync(`${import.meta.dirname}/price-lists/${file}`, 'utf8');
      // Reads a list with the guessed fields and without any answers. That is enough here, as just
      // names and packs are compared, not prices. Each text is sniffed afresh, which matters for
      // the version in capitals: its headings have changed as well and have to be understood
      // again.
      const rowsOf = (list: string) =>
        parseIntakeUpload({
          text: list,
          fields: sniffBulkProductsCsv(list).columns.map(({ field }) => field),
          options: {},
        }).rows;
      // The style changes the names that go into the catalog. The rows read below keep the names
      // of the list, so the match has to bridge the difference between the two.
      const first = applyNameStyleToRows(rowsOf(text), style).rows;
      // Builds the catalog the first import would leave behind. The styled name doubles as the
      // product id, which lets the check below compare a found id directly with a name. The pack
      // is the row's own outer factor, because keyOf would otherwise put 24 on each product and
      // the packs would no longer agree.
      const keys = first.map((row) => keyOf({ id: row.name, name: row.name, packFactor: outerPackFactor(row) }));
      // Capitals stand for a list typed differently the next time. They change names, units and
      // headings alike, so a match that minds the case of letters fails here.
      const next = rowsOf(text.toUpperCase());
      // Gives a lookup from the id of a row to the product it was matched with. The catalogId has
      // to be the one keyOf puts on its keys.
      const found = matchCatalog(next, keys, { catalogId: 'main' });
      // Compares by position: the third row of the second reading has to find the product made
      // from the third row of the first. Both readings must therefore give the same rows in the
      // same order. A row without a match yields undefined and fails, and so does one that finds
      // its neighbour, as long as the two names differ.
      expect(next.map(({ id }) => found.get(id)?.productId)).toEqual(first.map(({ name }) => name));
    }
  },
);

// Each entry is a list of one product, a name the catalog may hold for it, and the pack in that
// catalog. The first two share one list: 'Sugar 1kg' in a pack of 10 has to be found both as
// “Carton of 10” and as “Bag of 10”. In the fourth the catalog name lacks the 160g of the list,
// and in the last a pack size of 1kg is a measure and not a count, so the factor is 1. %j prints
// the text as JSON, which keeps its line break from splitting the title.
test.each([
  ['Item,Unit,Pack size,Price\nSugar 1kg,Bag,10,140', 'Sugar 1kg (Carton of 10)', 10],
  ['Item,Unit,Pack size,Price\nSugar 1kg,Bag,10,140', 'Sugar 1kg (Bag of 10)', 10],
  ['Item,Unit,Pack size,Price\nZinc 20mg tabs,Pack,100,45', 'Zinc tabs 20mg (Box of 100)', 100],
  ['Item,Price\nMilk 160g (48),6', 'Milk (48)', 48],
  ['Item,Pack size,Price\nSalt 1kg,1kg,5', 'Salt Outer 1kg', 1],
])('%j finds “%s”, as an earlier version or another answer named it', (text, name, packFactor) => {
  // The fields are sniffed once, as they depend on the text and not on the answers tried below.
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  // The same name has to be found whether the price is left open or given to the whole pack. The
  // answer may change how a row is packed and named, and a product must not be lost to the catalog
  // because the person answered differently this time. as const keeps 'outer' a literal, which the
  // option's type asks for.
  for (const options of [{}, { priceUnit: 'outer' }] as const) {
    // Read again in each turn, so the rows of one answer can't leave anything behind for the
    // other.
    const { rows } = parseIntakeUpload({ text, fields, options });
    // One row against one key, so a size of 1 says that the row was matched. The key carries no
    // sku and no barcode, which leaves the name and the pack to match by. A failure doesn't say
    // which of the two answers it belongs to.
    expect(matchCatalog(rows, [keyOf({ name, packFactor })], { catalogId: 'main' }).size).toBe(1);
  }
});

// Two lines share the name Toilet Roll and differ in their pack, 10 or 20. One has been imported,
// the other still waits in the draft, and the same list is then read again. The test fails if the
// two sizes are taken for each other or if one of them comes in a second time.
test('a draft from before packs had names knows which of two sizes has been imported', () => {
  // Unit and name are the same on both lines, so nothing but the pack size and the price tells the
  // two products apart.
  const text = 'Item,Unit,Pack Size,Price\nToilet Roll,pack,10,45\nToilet Roll,pack,20,85';
  // The guesses are used as they are; none of the columns gets an answer here.
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  // The price is said to be that of the whole pack, so 45 belongs to the pack of 10 and 85 to the
  // pack of 20. These rows serve twice: as the new upload, and as the base for the stored rows
  // below.
  const { rows } = parseIntakeUpload({ text, fields, options: { priceUnit: 'outer' } });
  // Makes the stored versions of both rows: first key with the first row, second key with the
  // second. The order of the keys must follow the order of the lines in the text. They are written
  // out and not computed, so that a change in how keys are made can't change them along with it
  // and hide that stored drafts are no longer recognised. The spread comes first, so that id and
  // sourceKey replace those the parser gave.
  const [ten, twenty] = ['5045073857960400', '4507570059790273'].map((sourceKey, at) => ({
    ...(rows[at] as BulkProductRow),
    id: sourceKey,
    sourceKey,
  }));
  // The pack of 10 counts as imported because it carries the id of a published product. It is
  // passed apart from the draft, which holds the pack of 20 alone.
  const imported = [{ ...ten, publishedProductId: 'ten' } as BulkProductRow];
  // The arguments run from old to new: what the draft holds, what the upload brings, and what has
  // been imported before. The uploaded rows have the parser's keys while the stored ones have the
  // older keys, so the plan has to see through that difference.
  const plan = planDraftMerge([twenty as BulkProductRow], rows, { imported });
  // Both lines must be accounted for without touching the draft: one is the same as the row that
  // waits, the other has been imported. Were the older keys not recognised, the rows would turn up
  // under add. toMatchObject lets the plan hold more than these four entries, but the two empty
  // arrays have to be truly empty.
  expect(plan).toMatchObject({ add: [], update: [], skippedSame: 1, alreadyImported: 1 });
});

/** A heading with what stands below it; nothing where a list lacks the column. */
type Column = [heading: string, cell: string] | [];

/** Malt by the carton of 24 for 240 or the piece for 11, bought at 190 or 8, as any list with these columns tells it. */
function* listsOfMalt(): Generator<Column[]> {
  // Gives six ways to write one amount, each as the columns it takes: a bare heading with the
  // carton's figure, the same with the piece's, a heading per carton, one per piece, both side by
  // side, and a “Unit” heading. For 'Price' these run from [['Price', '240']] to [['Unit price',
  // '11']]. The bare heading comes with either figure because nothing in it says which is meant.
  const amounts = (what: string, carton: string, piece: string): Column[][] => [
    [[what, carton]],
    [[what, piece]],
    [[`${what}/ctn`, carton]],
    [[`${what}/pc`, piece]],
    [
      [`${what}/ctn`, carton],
      [`${what}/pc`, piece],
    ],
    [[`Unit ${what.toLowerCase()}`, piece]],
  ];
  // The empty entry stands for a list without this column. Its length of 0 and its undefined cell
  // are what the conditions below go by.
  const units: Column[] = [[], ['Unit', 'ctn'], ['Unit', 'pcs']];
  // The count of 24 is what ties the two amounts together: 24 pieces at 11 make 264, near the 240
  // asked for a carton.
  const packs: Column[] = [[], ['Pcs/ctn', '24']];
  // Both figures tell of the same stock, as 3 cartons of 24 are 72 pieces. Whichever column a list
  // has, the right outcome is therefore known beforehand.
  const stocks: Column[] = [[], ['Stock (ctn)', '3'], ['Stock (pcs)', '72']];
  // Tries each combination: 3 units, 2 packs, 6 prices, 7 costs counting none at all, and 3 stocks
  // make 756 lists. The condition at the end keeps 630 of them. A further entry in any of these
  // arrays multiplies the total, since each is parsed and reviewed in the last test.
  for (const unit of units)
    for (const pack of packs)
      for (const price of amounts('Price', '240', '11'))
        for (const cost of [[], ...amounts('Cost', '190', '8')])
          for (const stock of stocks) {
            // Just the first price column is looked at. That is enough for the form with two
            // columns, as its first heading has a slash and so counts as known whatever the rest
            // of the list says. The default [] is there for the type; each form of a price has at
            // least one column.
            const [[heading, cell] = []] = price;
            // False both for a list that counts in pieces and for one without a unit column, where
            // unit[1] is undefined. Just the latter two are let through below on a true price
            // alone.
            const isByCarton = unit[1] === 'ctn';
            // What a list says wrongly, nobody can know better.
            const isTrue = heading === 'Price' && unit.length ? (cell === '240') === isByCarton : cell === '11';
            // Says whether the list itself settles what its price is for. A heading with a slash
            // names the unit. A bare “Price” beside a unit column belongs to that unit, so 240
            // beside ctn is known and 11 beside ctn is not. In the remaining cases, such as a bare
            // “Price” without units or a “Unit price”, a pack count has to stand in the list, so
            // that price and pack can be weighed against each other.
            const isKnown = heading?.includes('/') || (unit.length && heading === 'Price' ? isTrue : pack.length > 0);
            // Also keeps lists that settle nothing but quote the piece, unless their unit says
            // carton: “Price” 11 alone is fair, “Price” 240 alone is not, because nothing in that
            // list tells it from a dear piece. “Unit price” 11 beside ctn needs the pack count.
            // Costs and stocks aren't sifted, so a bare “Cost” of 190 may stand beside a price for
            // the piece, and the intake has to cope. Empty columns are yielded as they are and
            // drop out when the text is joined.
            if (isKnown || (isTrue && !isByCarton)) yield [['Item', 'Malt'], unit, pack, ...price, ...cost, stock];
          }
}

// Reads each generated list without answering anything and looks at the rows that would go on
// sale. A row that waits is as good as one read correctly, since nothing comes in at a false
// amount. So the test holds the intake to not guessing wrongly, while the table of lists above
// holds it to reading enough.
test('whatever units a list is in, no carton comes in at the price, the cost or the count of a piece', () => {
  // Allows a little under 15% either way, because the two prices don't divide evenly. A carton
  // worked out from the piece is 24 x 11 = 264, which is 1.1 times 240 and passes. A carton's 240
  // on a piece is about 23 times 10.5 and fails, and so does a piece's 11 on a carton. An amount
  // of null passes: leaving one out isn't the mistake looked for here.
  const isAbout = (amount: number | null, right: number) => amount === null || Math.abs(amount / right - 1) < 0.15;
  // Gathers what went wrong over all lists and not just the first case, so that a failure shows
  // the pattern, for example that each such list has the same heading. Lists that come out well
  // add nothing.
  const wrong = [...listsOfMalt()].flatMap((columns) => {
    const text = [0, 1].map((line) => columns.flatMap((column) => column[line] ?? []).join(';')).join('\n');
    // Just the columns are needed; each generated text has its line of headings, so nothing is
    // passed on about that.
    const sniff = sniffBulkProductsCsv(text).columns;
    // A column the sniff leaves open is skipped, as if the person had passed over the question.
    // Its field is replaced and not removed, since the fields have to stay in step with the
    // columns. What comes in is therefore the intake's own reading, with no help from an answer.
    const fields = sniff.map(({ field, isOpen }) => (isOpen ? 'skip' : field));
    // Goes straight from parsing to review, without the draft, the catalog and the units applied
    // in read. What is checked is the state right after an upload. The rows that wait are dropped
    // with the rest of the review's result.
    const { ready } = reviewIntakeDraft(parseIntakeUpload({ text, fields, options: {} }).rows, true);
    // Gives an empty array for a row that is right and a message for one that isn't, so the outer
    // flatMap ends up with messages alone. A list without a ready row adds nothing.
    return ready.flatMap((row) => {
      // Judges what would be published, with each level's own price and cost, and not the fields
      // of the row.
      const { levels, stockQuantity } = preparePackagingPublish(row);
      // The last level is the smallest one sold. When that is the carton, pieces aren't sold at
      // all, and the stock has to be counted in cartons.
      const isCarton = levels.at(-1)?.name === 'Carton';
      // Each level is held to the amounts of its own unit. Anything not named Carton counts as a
      // piece. Its price is measured against 10.5, halfway between the 11 a list may quote and the
      // 10 that 240 / 24 gives, so both pass. For the cost 8 will do, as 190 / 24 is about 7.92.
      const isRight = levels.every(({ name, sell, cost }) =>
        name === 'Carton' ? isAbout(sell, 240) && isAbout(cost, 190) : isAbout(sell, 10.5) && isAbout(cost, 8),
      );
      // The stock may be 0, for a list without one or one whose stock wasn't taken. Otherwise it
      // has to be 3 where the carton is the smallest unit and 72 where pieces are sold, so 3
      // cartons booked as 3 pieces fail, and so do 72 pieces booked as 72 cartons. The message
      // holds the whole list and the line for the till, enough to repeat the case by hand.
      return isRight && [0, isCarton ? 3 : 72].includes(stockQuantity) ? [] : [`${text}\n${onTill(row)}`];
    });
  });
  // Compared with an empty array and not by its length, so that a failure prints the lists
  // themselves with what became of them.
  expect(wrong).toEqual([]);
});
