/*
 * Checks how product lists, pasted or saved by spreadsheets, become draft rows, and which
 * questions are left for a person. Most tests send text through one helper that sniffs the columns
 * and parses with the proposed mapping, so a wrong guess about a heading shows up as a wrong row.
 * Others change the proposed fields with a person's answer before parsing, or look at the sniffed
 * columns alone. Results are compared as levels and amounts where a pack is involved, because a
 * carton and its bottles share one row. The lists are plain strings and no state passes between
 * tests.
 */
import { expect, test } from 'vitest';
import { decodeBulkImportBytes } from '@/lib/documents/decode-text';
import { parseNumericCell, splitDelimitedLine, unwrapExcelCell } from './cells';
import { withChoice } from './columns';
import type { ColumnField } from './headings';
import {
  analyzeBulkProductsCsv,
  bulkMappingIssues,
  getBulkImportTemplate,
  openColumns,
  parseBulkProductsCsv,
  parseBulkProductsWithMapping,
  parseBulkProductsWithMappingAsync,
  serializeBulkProductsCsv,
  sniffBulkProductsCsv,
} from './product-list';
import { type AmountUnits, levelAmounts, rowPackaging } from './row-packaging';
import { packagingRowError, preparePackagingPublish } from './row-problems';

/**
 * Takes the proposed mapping as it stands, as if a person had accepted it unseen. The header mode
 * found while sniffing is handed on, so both passes agree on whether the first line is data.
 * Invalid rows are kept so that tests can see what a row still asks. If sniffing refuses the text
 * there are no columns, so the parse stops at the missing product name and gives no rows.
 */
const read = (text: string, answers: AmountUnits = {}) => {
  const { columns, headerless } = sniffBulkProductsCsv(text);
  const fields = columns.map(({ field }) => field);
  return parseBulkProductsWithMapping(text, fields, {
    keepInvalidRows: true,
    headerMode: headerless ? 'absent' : 'present',
    ...answers,
  });
};

// The optional third value is the currency. Three digits after a comma make thousands ("1,234" is
// 1234), one digit makes a fraction ("1,5" is 1.5), and with both marks the last one is the
// decimal. In XOF "17.200" is 17200, yet "1250.000" stays 1250, since four digits before the point
// rule out grouping. A number with a unit or a second number is null rather than a guess.
test.each<[string, number | null, string?]>([
  ['1,234', 1234],
  ['1,5', 1.5],
  ['1.234,56', 1234.56],
  ['GH₵ 1,234.56', 1234.56],
  ['1,000,000', 1_000_000],
  ['(12)', -12],
  ["1'234", 1234],
  ['#1,200', 1200],
  ['12 #3', null],
  ['12 kg', null],
  [',', null],
  ['17.200', 17_200, 'XOF'],
  ['1250.000', 1250, 'XOF'],
])('reads the amount "%s"', (cell, amount, currency) => {
  expect(parseNumericCell(cell, currency)).toBe(amount);
});

test('gives back what a spreadsheet wrapped', () => {
  // The first three are ways to keep leading zeros in a spreadsheet cell, so the zeros have to
  // survive. A real formula is not such a wrapping and stays as it is.
  expect(['="0012"', '=0012', "'0012", '=SUM(A1:A3)'].map(unwrapExcelCell)).toEqual([
    '0012',
    '0012',
    '0012',
    '=SUM(A1:A3)',
  ]);
  // The comma inside quotes belongs to the cell, a doubled quote stands for one, and the delimiter
  // at the end still opens a last, empty cell. Dropping that cell would leave the line one column
  // short.
  expect(splitDelimitedLine('a,"b, ""c""",', ',')).toEqual(['a', 'b, "c"', '']);
});

// The template gives cost per carton, price per bottle and stock in cartons, so each figure has to
// be converted by the 12 of "12x1L": 180 / 12 = 15, 20 x 12 = 240 and 2 x 12 = 24.
test('the template’s juice costs 15 a bottle, sells at 20 and 240, and brings 24 bottles', () => {
  const [juice, rice] = read(getBulkImportTemplate()).rows;
  if (!juice?.packaging || !rice) throw new Error('no rows');
  // Stands for a person who has accepted the units. It is a copy, so the levels below are still
  // read from the row as the parser made it.
  const confirmed = { ...juice, packaging: { ...juice.packaging, confirmed: true } };
  expect(rowPackaging(juice).levels.map((level) => [level.name, levelAmounts(juice, level)])).toMatchObject([
    ['Carton', { cost: 180, sell: 240 }],
    ['Bottle', { cost: 15, sell: 20 }],
  ]);
  // Publishing counts in the smallest unit and in cents: 24 bottles at 2000, bought at 1500.
  expect(preparePackagingPublish(confirmed)).toMatchObject({ stockQuantity: 24, priceCents: 2000, costCents: 1500 });
  // Rice has no pack size, so its bag is the only unit and nothing is multiplied: 10 bags at 110
  // give 10 and 11000.
  expect(preparePackagingPublish(rice)).toMatchObject({ baseName: 'Bag', stockQuantity: 10, priceCents: 11_000 });
});

test('a product has the barcode of its pieces, not that of their carton', () => {
  // The carton's code stands first, so taking the first column that mentions a barcode would give
  // the wrong one.
  expect(read('Item,Carton barcode,Barcode,Price\nMalt,16034000011118,6034000011111,8').rows[0]?.barcode).toBe(
    '6034000011111',
  );
});

test('a product is called what “ItemName” says, not by the code before it', () => {
  const [row] = read('ItemCode,ItemName,CostPrice,SellingPrice\nTAR-1,Tarpaulin,140,210').rows;
  expect(row).toMatchObject({ name: 'Tarpaulin', sku: 'TAR-1' });
});

/**
 * Two title lines stand above the headings, and the amounts mix styles: "1,200.00" has a thousands
 * comma, "120,00" a decimal one. Each product line then has a pack size of its own kind, from the
 * plain "ctn/24" to "12 x 70", where 70 may be a count or a size.
 */
const LIST = `Adom Wholesale,,,,
Price list December,,,,
ITEM,PACKING,PRICE (GH₵),UNIT PRICE,QTY
Malt 330ml,ctn/24,"GH₵ 1,200.00",50,
Soap bar,12 x 6 packs,72,,
Juice 1L,12x1L,"120,00",10,3
Tomato paste,12 x 70,60,,`;

test.each([
  ['PART NUMBER,DESCRIPTION,PRICE\n04465-02221,Brake pad,330', '04465-02221'],
  ['OEM No.,Item,Price\n04465-02221,Brake pad,330', '04465-02221'],
  ['OE Number,Item,Price\n04465-02221,Brake pad,330', '04465-02221'],
  ['Catalogue No,Item,Price\n04465-02221,Brake pad,330', '04465-02221'],
  ['Part Number,Part Name,Price\n90915-YZZD2,Brake pad,330', '90915-YZZD2'],
  ['Part Number,SKU,Item,Price\n04465-02221,BP-1,Brake pad,330', 'BP-1'],
  // It only numbers the lines of one list.
  ['Ref No,Item,Price\n1,Brake pad,330', ''],
  ['Part Number,Price\nBrake pad,330', ''],
])('a part has its number as its code: %s', (list, sku) => {
  // An explicit SKU column wins over the part number. In the last case the part number column is
  // the only one that can name the product, so it becomes the name and the code stays empty.
  expect(read(list).rows).toMatchObject([{ name: 'Brake pad', sku }]);
});

test('a part that only has a number is called by it, and not by the car that it fits', () => {
  // The model column says what the part fits, so it may not fill in for the missing name.
  expect(read('Part Number,Model,Price\n90915-YZZD2,Corolla,330').rows).toMatchObject([{ name: '90915-YZZD2' }]);
});

test.each([
  ['Part Number,Item,Brand,Price\n04465-02221,Brake pad,Akebono,240', '04465-02221 (Akebono)'],
  ['Item,Make,OEM No,Price\nTie rod,555,45046-39335,240', '45046-39335 (555)'],
  ['Part Number,Item,Brand,Price\n04465-02221,Brake pad,N/A,240', '04465-02221'],
  // A supplier's own code is one product's already.
  ['Part No,Item,Brand,Price\nAK-2221,Brake pad,Akebono,240', 'AK-2221'],
])('a car maker’s number is a code only with its make: %s', (list, sku) => {
  // Several makes can share one car maker's number, so the make is added in brackets to keep their
  // codes apart. "N/A" counts as no make, and the number then stands alone.
  expect(read(list).rows).toMatchObject([{ sku }]);
});

test('reads a list as shops have it: each line is right or asks its one question', () => {
  const { rows, errors } = read(LIST);
  expect(errors).toEqual([]);
  // The third value is the question that still blocks the row, or null. Malt passes because its
  // two prices agree: 1200 / 24 = 50. Juice has a clear pack, but its stock of 3 could be cartons
  // or bottles.
  expect(rows.map((row) => [row.name, row.price, packagingRowError(row)])).toEqual([
    ['Malt 330ml', '1200', null],
    ['Soap bar', '72', 'Check the pack size, then apply the units.'],
    ['Juice 1L', '120', 'Choose the unit for opening stock.'],
    ['Tomato paste', '60', 'Check the pack size, then apply the units.'],
  ]);
  expect(rowPackaging(rows[0] as never).levels).toMatchObject([{ factor: 24 }, { factor: 1 }]);
});

/**
 * A typical saved price list: a title, an empty line, an unused column, dashes for nothing, and a
 * total. The total, 4,054.56, is the true sum of the carton prices, and its line must not become a
 * product. Line ends are turned into CRLF as the last step, so the text above can stay readable.
 */
const SAVED = `ADOM WHOLESALE LTD;;;;;;;
;;;;;;;
S/N;ITEM DESCRIPTION;;PACK SIZE;CTN PRICE;UNIT PRICE;QTY;BARCODE
1;Malt 330ml;;ctn/24;GH₵ 1,234.56;GH₵ 51.44; -   ;6001234567890
2;Juice 1L;;12x1L;GH₵ 240.00;GH₵ 20.00;3;6.00123E+12
3;Cocoa 400g x 24;;;GH₵ 1,200.00;GH₵ 50.00;;
4;Akoma milk 170g 48x170g;;;GH₵ 480.00;GH₵ -   ;;
5;TV 32” LED;;;GH₵ 900.00;;1;
;TOTAL;;;GH₵ 4,054.56;;;
`.replaceAll('\n', '\r\n');

/** Spreadsheets save plain CSV files without the signs that Windows lacks. */
const inWindows1252 = (text: string) => Buffer.from(text.replaceAll('₵', '?').replaceAll('”', '\x94'), 'latin1');

test.each([
  ['semicolons in UTF-8', Buffer.from(`\ufeff${SAVED}`)],
  ['semicolons in the encoding of Windows', inWindows1252(SAVED)],
  ['tabs in UTF-16', Buffer.from(`\ufeff${SAVED.replaceAll(';', '\t')}`, 'utf16le')],
])('reads a list that a spreadsheet saved with %s', (_, file) => {
  const { rows, errors } = read(decodeBulkImportBytes(new Uint8Array(file)));
  // One expected result serves all three encodings. The currency sign may arrive as "?" without
  // touching the amount, and the curly inch mark comes out as a straight quote whichever way it
  // was stored. The dash under the milk's unit price is no price, so its units need a look.
  expect(rows.map((row) => [row.name, row.price, row.barcode, packagingRowError(row)])).toEqual([
    ['Malt 330ml', '1234.56', '6001234567890', null],
    ['Juice 1L', '240', '', 'Choose the unit for opening stock.'],
    ['Cocoa 400g x 24', '1200', '', null],
    ['Akoma milk 170g 48x170g', '480', '', 'Review and apply the generated units.'],
    ['TV 32" LED', '900', '', null],
  ]);
  // The first two packs come from the pack size column, and the third from the name "Cocoa 400g x
  // 24", whose pack size cell is empty.
  expect(rows.slice(0, 3).map((row) => rowPackaging(row).levels.map(({ factor }) => factor))).toEqual([
    [24, 1],
    [12, 1],
    [24, 1],
  ]);
  // The juice's barcode 6.00123E+12 has lost its digits for good. It is left out and counted,
  // which the merchant reads as a single notice.
  expect(errors).toEqual([expect.stringContaining('1 code was shortened')]);
});

test.each(['Code', 'SKU', 'Reference', 'Barcode'])('leaves out what a spreadsheet shortened below “%s”', (heading) => {
  const { rows, errors } = read(`Item,${heading},Price\nMilk,6.03E+12,8\nRice,6.03E+12,90`);
  expect(rows).toMatchObject([
    { sku: '', barcode: '' },
    { sku: '', barcode: '' },
  ]);
  // Both products show the same 6.03E+12 although they differ. The exact match also proves that
  // the blanked codes bring no notice of a repeated SKU.
  expect(errors).toEqual([expect.stringContaining('2 codes were shortened')]);
});

test.each<[string, string, AmountUnits?]>([
  ['two lines', 'ITEM;PACKING;PRICE;;COST;\n;;CARTON;UNIT;CARTON;UNIT\nJuice;12x1L;240;20;180;15'],
  ['a merged line above', ';;SELLING PRICE;;\nITEM;PACK;CTN;PCS;CTN COST\nJuice;12x1L;240;20;180'],
  ['a merged line that ends nowhere', ';PRICE;;;\nITEM;CTN;PCS;PACK;CTN COST\nJuice;240;20;12x1L;180'],
  ['lines broken inside a cell', '"ITEM\nNAME";PACK;"PRICE PER\nCARTON";"CTN\nCOST"\nJuice;12x1L;240;180'],
  ['the price of a unit', 'ITEM;PACK;UNIT PRICE;UNIT COST\nJuice;12x1L;20;15', { priceUnit: 'each', costUnit: 'each' }],
  ['a plain price beside that of the carton', 'ITEM;PACK;PRICE;CTN PRICE;COST PER CTN\nJuice;12x1L;20;240;180'],
  ['what a price is for in brackets', 'ITEM;PACK;PRICE (PCS);PRICE (CTN);COST (GH₵ per ctn)\nJuice;12x1L;20;240;180'],
  ['the unit that the figures are for', 'ITEM;PACK;UOM;PRICE;COST\nJuice;12x1L;Bottle;20;15'],
  ['the pack that the figures are for', 'ITEM;PACK;UOM;PRICE;COST\nJuice;12x1L;CTN;240;180'],
])('a list whose headings have %s sells a bottle at 20 and a carton at 240', (_, text, answers) => {
  const { rows } = read(text, answers);
  // Outer level first. Where a list gives just one side, the other follows from 12x1L: 20 x 12 =
  // 240 and 180 / 12 = 15. A price assigned to the wrong unit would be off by a factor of 12.
  expect(rows.map((row) => rowPackaging(row).levels.map((level) => levelAmounts(row, level)))).toMatchObject([
    [
      { sell: 240, cost: 180 },
      { sell: 20, cost: 15 },
    ],
  ]);
});

test.each([
  ['semicolons', 'name;price;qty\nMilo;12,50;3'],
  ['tabs', 'qty\tprice\tname\n3\t12.5\tMilo'],
  ['a directive', 'sep=;\nMilo;12,50;;;;3'],
  ['no headings', 'Milo,12.50,,,,3'],
  ['a slip in a heading', 'product,sellng_price,quantiti\nMilo,12.5,3'],
  ['a single known heading above its amounts', 'What we sell,Unit price,Qty\nMilo,12.5,3'],
  ['names and sizes in one column', 'Item/size,Price,Qty\nMilo,12.5,3'],
  ['initials', 'Item,B.P,S.P,Qty\nMilo,9,12.5,3'],
  ['French initials', 'Article;P.A;P.V;Stock\nMilo;9;12,5;3'],
])('reads a list with %s', (_, text) => {
  // The array must match in length too, so a heading or the "sep=;" line read as a product would
  // fail here. Amounts come out in one form: "12,50" and "12.5" both give "12.5".
  expect(read(text).rows).toMatchObject([{ name: 'Milo', price: '12.5', stockQty: '3' }]);
});

test.each(['Wholesale,Retail,45', 'Carton price,Price per pack,45', 'Carton price,Price per pack,0'])(
  'one piece for more than the whole comes singly, and sells for its own price: %s',
  (told) => {
    // Each case holds two headings and the price for the whole. That price, 45 or 0, lies below
    // the 55 for one piece, which no real pack would do.
    const [whole, one, price] = told.split(',');
    const text = `Item,${whole},${one},Stock\nTorch,${price},55,6`;
    // The mapping is given by hand, and invalid rows are dropped, so the torch must also be fit to
    // publish as it stands.
    const { rows } = parseBulkProductsWithMapping(text, ['name', 'price', 'unit_price', 'quantity']);
    expect(rows).toMatchObject([{ price: '55', stockQty: '6' }]);
    // Nothing may be left to ask about a pack of unknown size, since there is no pack.
    expect(rows[0]?.packaging?.uncounted).toBeUndefined();
  },
);

test('a column that somebody has to explain keeps the unit that its heading names', () => {
  const text = 'Item,Wholesale (ctn),Retail\nSoap,84,';
  // The retail column is skipped, so 84 is the one price left. The "(ctn)" in its heading still
  // has to name the unit, as a single level with factor 1.
  const { rows } = parseBulkProductsWithMapping(text, ['name', 'price', 'skip'], { keepInvalidRows: true });
  expect(rows.map((row) => rowPackaging(row).levels)).toMatchObject([[{ name: 'Carton', factor: 1 }]]);
});

test('a list in pieces gives the same rows, and stops when it is told to', async () => {
  const text = `name,price\n${Array.from({ length: 120 }, (_, n) => `Tin ${n},${n + 1}`).join('\n')}`;
  const fields = ['name', 'price'] as const;
  const seen: number[] = [];
  const onProgress = ({ dataRowsDone }: { dataRowsDone: number }) => seen.push(dataRowsDone);
  const { rows } = await parseBulkProductsWithMappingAsync(text, fields, {}, { onProgress });
  // Source keys identify rows across the two ways of reading, so they must not depend on where a
  // piece begins.
  const keys = (list: typeof rows) => list.map(({ sourceKey }) => sourceKey);
  expect(keys(rows)).toEqual(keys(parseBulkProductsWithMapping(text, fields).rows));
  // Keys that started over in each piece would collide here.
  expect(new Set(keys(rows)).size).toBe(120);
  // Pieces have 48 lines. The last one ends at 120 and not at 144, because progress is capped at
  // the number of lines.
  expect(seen).toEqual([48, 96, 120]);
  // A signal that is already aborted stops the reading before its first piece.
  const signal = AbortSignal.abort();
  await expect(parseBulkProductsWithMappingAsync(text, fields, {}, { signal })).rejects.toThrow('Aborted');
});

test('rows that failed come back with their cartons and their prices per bottle', () => {
  // Twelve pieces at 7 make 84 and not 78, so neither price can be worked out from the other, and
  // both must survive the round trip.
  const bothPriced = 'name,packaging,carton price,piece price\nCola,12 pcs,78,7';
  const boxed = 'Item,Unit,Pack size,Price\nGloves,box,100,45\nMalt,crate,24x330ml,120\nRice,pallet,40 bags,9000';
  const before = [getBulkImportTemplate(), bothPriced, boxed].flatMap(
    (list) => read(list, { priceUnit: 'outer' }).rows,
  );
  // The name holds a comma, a line break and a leading equals sign. Headings and one row must fill
  // exactly two lines, so whatever is left after them has to be empty.
  const [, , ...plain] = serializeBulkProductsCsv([{ ...before[0], name: '=Juice,\nred' } as never]).split('\n');
  expect(plain).toEqual([]);
  // No answers are given this time: the file itself has to say that the prices are for the outer
  // unit.
  const after = read(serializeBulkProductsCsv(before)).rows;
  // Compares what the rows mean and not their fields, because the same pack may come back with its
  // price written for another unit.
  const told = (rows: typeof before) =>
    rows.map((row) => [
      row.name,
      row.stockQty,
      rowPackaging(row).levels.map((level) => [level.name, levelAmounts(row, level)]),
    ]);
  expect(told(after)).toEqual(told(before));
});

test('asks about what a list leaves open', () => {
  const fields = ['name', 'packaging', 'quantity'] as const;
  // Five lines are the fewest for which a repeated quantity is reported as a placeholder.
  const list = (line: string) => `name,packaging,quantity\n${Array(5).fill(line).join('\n')}`;
  // The name says 12 and the cell says 6, so all five lines disagree, well above the limit of 30
  // percent. 999999 fills every quantity and passes the floor of 100,000.
  expect(analyzeBulkProductsCsv(list('Juice 12x1L,6x1L,999999'), fields)).toEqual({
    packaging: { compared: 5, disagree: 5 },
    placeholderQuantity: { value: '999999', rows: 5 },
  });
  // A stock of 4 may be packs or single items, and the question quotes the first product
  // concerned.
  expect(read(list('Juice,6x1L,4')).unnamed).toMatchObject({ stockUnit: { name: 'Juice' } });
  // A missing name is reported before fields that are mapped twice.
  expect(bulkMappingIssues(['price', 'price'])).toEqual([
    'Map a column to Product name.',
    'Selling price is mapped more than once.',
  ]);
});

test('“Price” is asked about again once the column beside it is no carton’s price after all', () => {
  const list = 'Item,Carton,Price\nMalt,24,132\nSoap,48,264';
  const { columns } = sniffBulkProductsCsv(list);
  // A person first calls "Carton" a pack's price by mistake, which settles "Price" beside it as
  // the price of one.
  const slip = withChoice(['name', 'skip', 'price'], columns, 1, { field: 'price', isOfPack: true });
  const fields = withChoice(slip, columns, 1, { field: 'packaging' });
  // With "Carton" corrected to a pack size, 132 may again be for 24 pieces or for one. If the
  // effect of the slip stayed, the question would be lost without a word.
  expect(parseBulkProductsWithMapping(list, fields).unnamed).toMatchObject({ priceUnit: { name: 'Malt' } });
});

test('“Price” is the price of one beside a carton’s that is only proposed yet', () => {
  const { columns } = sniffBulkProductsCsv('Item,Price,Carton,Qty,Total\nMalt,5.50,120,72,396');
  const proposed = columns.map(({ field }) => field);
  // 5.50 x 72 = 396 shows that "Price" goes with single items. Confirming it must not clash with
  // what was proposed for "Carton", so no field may end up mapped twice.
  expect(bulkMappingIssues(withChoice(proposed, columns, 1, { field: 'price' }))).toEqual([]);
});

test.each([
  ['Eggs,Price/crate,Crates in store\nLarge,62,54\nSmall,44.50,11', 'Crates in store'],
  [',Price,,\nFeed,Bag,Kg,Bags\nGari,570,12,34\nBeans,846,18.50,30', 'Price Bags'],
])('what seems to be money may be stock, and can be answered so: %j', (list, header) => {
  // In the second list the heading is spread over two lines, and is joined to "Price Bags".
  const open = sniffBulkProductsCsv(list).columns.find((column) => column.header === header);
  expect(open).toMatchObject({ field: 'skip', isOpen: true });
  expect(open?.choices).toBeUndefined();
});

test.each(['GH₵', '₦', 'N'])('asks what stands below “%s”, but not about numbered lines', (price) => {
  const { columns } = sniffBulkProductsCsv(`#,Item,Qty,${price}\n1,Mug,12,15\n2,Plate,20,12\n3,Spoon,48,3`);
  // The first column counts 1, 2, 3 and is only line numbering. The quantity is told by its
  // heading, which leaves the price at index 3.
  expect(openColumns(columns).map(({ index }) => index)).toEqual([3]);
});

test('beside “Rate”, “S.Price” is what the shop asks', () => {
  const { columns } = sniffBulkProductsCsv('Item,Unit,Qty,Rate,S.Price\nMilo,ctn,6,1180,1250\nPeak,ctn,10,430,460');
  // Both columns hold money and "Rate" is lower on each line, so it may not take the place of the
  // selling price.
  expect(columns.map(({ field }) => field)).toEqual(['name', 'uom', 'quantity', 'skip', 'price']);
});

test.each([
  ['Fridge,250,000\nFan,25,000\nTV,1,320,000', true],
  ['TV,850,1,050\nIron,90,120\nBulb,9,14', true],
  ['Adom shop, Accra\nMilo,x24,1,150\nOmo,x24,1,320', true],
  ['Hisense TV 43, 4,057, 70\nSamsung A15, 1,906', true],
  ['Iron,90,120\nBulb,9,14', false],
  ['Fan,"1,250"\nTV,"1,050"', false],
])('without headings, commas between columns and inside amounts are asked about: %j', (list, isAsked) => {
  // Unquoted, "250,000" could be one amount or two cells. One line that is too long is enough to
  // ask, while quoted amounts leave no doubt. A list without an error gives undefined, which
  // counts as not asked.
  expect(Boolean(sniffBulkProductsCsv(list).error?.startsWith('Commas stand'))).toBe(isAsked);
});

test.each(['Wholesale Price', 'Old Price', 'Min Price'])(
  'bread sells at its retail price, whatever a shop may truly say of “%s”',
  (heading) => {
    const text = `Bread,${heading},Retail Price\nSugar bread,8,10`;
    const { columns } = sniffBulkProductsCsv(text);
    const proposed = columns.map(({ field }) => field);
    // It is neither a whole pack's price nor what the shop paid.
    const answers = columns[1]?.choices?.filter(({ label }) => !/pack|paid/i.test(label)) ?? [];
    // Tries the untouched proposal and then each remaining answer on its own. None of them may
    // move the selling price from 10 to 8.
    for (const fields of [proposed, ...answers.map((answer) => withChoice(proposed, columns, 1, answer))])
      expect(parseBulkProductsWithMapping(text, fields).rows).toMatchObject([{ price: '10' }]);
  },
);

test('a packet beside a carton is what that holds, whichever is answered last', () => {
  const { columns } = sniffBulkProductsCsv('Item,Carton,Packet\nNoodles,12.500,350');
  // Answers one column as a person would, and leaves the fields alone if that answer isn't
  // offered. The choices come from the first sniff, so only the fields carry the earlier answer
  // on.
  const answered = (fields: ColumnField[], at: number) => {
    const answer = columns[at]?.choices?.find(({ label }) => label.startsWith('The price of one'));
    return answer ? withChoice(fields, columns, at, answer) : fields;
  };
  const proposed = columns.map(({ field }) => field);
  // Answering one column may shift the other's field, so both orders have to end in the same
  // mapping.
  for (const order of [
    [1, 2],
    [2, 1],
  ])
    expect(order.reduce(answered, proposed)).toEqual(['name', 'price', 'unit_price']);
});

test.each(['Unité de mesure', 'Unit Name', 'Base Unit'])('beef is sold by the kg that stands below “%s”', (heading) => {
  const { rows } = read(`Item,${heading},Price\nBeef,kg,80`);
  // The heading may contain "Name" or "Base", but it still describes the unit and doesn't compete
  // with "Item".
  expect(rows).toMatchObject([{ price: '80', uom: 'Kg' }]);
});

test.each(['Units per carton', 'Unités par carton'])('“%s” are pieces', (heading) => {
  const [row] = read(`Item,${heading},Carton price,Price\nSoap,24,240,11`).rows;
  // The 24 is a count per carton. The smallest level needs a name of its own, and "Units" in the
  // heading makes it a piece.
  expect(row && rowPackaging(row).levels.map(({ name }) => name)).toEqual(['Carton', 'Piece']);
});

test.each(['Dose', 'Dosage'])('how much of a weedkiller one uses, below “%s”, is no part of its name', (heading) => {
  const list = `Product,Pack size,${heading},Price\nGlyphosate,1L,100ml/15L,55\nLambda,500ml,40ml,45`;
  // The amounts under the heading could mean several things, so the column is put to a person
  // rather than dropped silently.
  expect(openColumns(sniffBulkProductsCsv(list).columns).map(({ header }) => header)).toEqual([heading]);
  expect(read(list).rows).toMatchObject([{ name: 'Glyphosate' }, { name: 'Lambda' }]);
});

test.each(['Strength/Size', 'Size / Strength', 'Dose', 'Dosage Strength'])(
  'what stands below “%s” joins a medicine’s name',
  (heading) => {
    const { rows } = read(`Medicine,${heading},Unité,Price\nIbuprofen,400mg,Unité,40`);
    // Here the strength tells one medicine from another, unlike the weedkiller's dose above.
    // "Unité" is both heading and cell, and has to be read as the unit in the cell.
    expect(rows).toMatchObject([{ name: 'Ibuprofen 400mg', uom: 'Unit' }]);
  },
);

test.each(['Pack size,25kg', 'Colisage,25', 'Weight,25kg', 'Sales UOM,bag', 'Price per bag,350'])(
  'a bag’s price is no kilogram’s, whatever its base unit is: %s',
  (column) => {
    const [heading, cell] = column.split(',');
    const { rows } = read(`Item,Base Unit,${heading},Price\nRice,kg,${cell},350`);
    // Rules out just one pairing, 350 with Kg. Which unit the row has instead, or whether it asks
    // for one, is left open.
    expect(rows).not.toMatchObject([{ price: '350', uom: 'Kg' }]);
  },
);

test.each([
  'Base Unit,Price (ctn)\nRice,kg,350',
  'Base Unit,Outer price\nRice,kg,350',
  'Base Unit,Price,Per\nRice,kg,350,bag',
])('a price whose unit the list names is for that, whatever the base unit is: %j', (list) => {
  const [rice] = read(`Item,${list}`).rows;
  // A missing row would give undefined, which is not null, so this also requires that the rice was
  // read.
  expect(rice && packagingRowError(rice)).toBeNull();
  expect(rice).not.toMatchObject({ uom: 'Kg' });
});

test.each([
  'Pack,Piece\nNoodles,130,5.80',
  'Box,Packet\nNoodles,130,5.80',
  'Carton,Pack,Pack size\nNoodles,130,5.80,40',
])('whoever says truly that a list prices packs sells no whole one as a piece: %j', (list) => {
  const { columns } = sniffBulkProductsCsv(`Item,${list}`);
  // Answers from left to right, each on top of the fields that the one before left behind. Columns
  // that don't offer this answer pass through unchanged.
  const fields = columns.reduce(
    (now, { choices }, at) => {
      const answer = choices?.find(({ label }) => label.startsWith('The price of one '));
      return answer ? withChoice(now, columns, at, answer) : now;
    },
    columns.map(({ field }) => field),
  );
  const [noodles] = parseBulkProductsWithMapping(`Item,${list}`, fields, { keepInvalidRows: true }).rows;
  // The row keeps 130 for the pack and 5.80 for one side by side. 130 / 5.80 is about 22.4, so no
  // whole count can be worked out, and 130 must not become the price of a piece.
  expect(noodles?.packaging?.uncounted).toMatchObject({ price: '130', each: '5.8' });
});

test('“Stock price” may be what was paid, and isn’t proposed as what is in stock', () => {
  const open = sniffBulkProductsCsv('Item;Stock price;Cash price\nBlender;399;469\nFan;333;392').columns[1];
  // The word "stock" alone would suggest a quantity, and 399 blenders would then go into stock.
  // The column stays unmapped until somebody answers.
  expect(open).toMatchObject({ field: 'skip', isOpen: true });
  expect(open?.choices?.map(({ label }) => label)).toContain('What you paid');
});

test('“Oil...1,049” in a message isn’t read as a price of 49', () => {
  const { rows } = read('Soap...8.40\nOil...1,049\nMilk...4.10');
  // Splitting at the comma would turn 1,049 into 1 and 49. The rule holds as well when the text is
  // refused, since there are no rows then.
  expect(rows.map(({ price }) => price)).not.toContain('49');
});

test('says which codes repeat, five at most', () => {
  const lines = ['K7', 'K7', 'K7', 'k7', 'k7'].map((sku) => `Tin,1,${sku}`);
  // Codes are compared with their case, so K7 and k7 are counted apart, in the order in which they
  // first appear.
  expect(parseBulkProductsCsv(`name,price,sku\n${lines.join('\n')}`).errors).toEqual([
    'SKU K7 appears on 3 rows.',
    'SKU k7 appears on 2 rows.',
  ]);
  // A web page saved under the name of a list is refused before any columns are looked for.
  expect(sniffBulkProductsCsv('<html><body>').error).toContain('web page');
});
