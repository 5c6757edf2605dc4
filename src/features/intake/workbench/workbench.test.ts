/*
 * Drives the intake workbench from list text to products on a test server, and checks what ends up
 * in the draft, on the server and in the device's database. Tests open a draft under a name of
 * their own, add lists through addList, answer questions as a person would, and mostly end with
 * publish or with a look at what publishing would send. Products are found by the start of their
 * name, so the goods in a test need names that others don't begin with. Amounts in lists are whole
 * currency units, while the server's are cents.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { getLocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import { failedImportRowsCsv, getBulkImportTemplate } from '@/lib/intake/product-list';
import type { BulkProductRow } from '@/lib/intake/row';
import { type AmountUnits, unitQuestion, unnamedUnits } from '@/lib/intake/row-packaging';
import { packagingRowError, preparePackagingPublish } from '@/lib/intake/row-problems';
import { stackShapeGroupKey } from '@/lib/intake/stack-groups';
import { resolveRowUnitChoices, setGroupUnitChoice } from '@/lib/intake/unit-review';
import { imagePicker } from '@/platform/camera/image-picker';
import { createMerchantCatalog } from '@/services/catalog/business-api-service';
import { withOpenTill } from '@/services/sales/testing';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { signIn } from '../../../../server/test-client';
import { openSecondOutlet, TINY } from '../../../../server/testing';
import { furtherFixes } from '../table/further-fixes';
import { openUpload } from '../testing';
import { intakeCsvSelectionFromFile } from './adding';
import type { IntakeWorkbench } from './workbench';

/**
 * Called for its value at each use, since the server belongs to the running test.
 */
const server = withOpenTill();
const { merchantId, storeId, catalogId } = TINY;
/**
 * The route that each product is sent to. Tests aim faults at it, or post to it as a colleague.
 */
const PUBLISH = `/merchants/${merchantId}/product-intake/publish`;
const opened = (name: string, currency?: string) => openUpload(name, { currency }).then(({ workbench }) => workbench);

/**
 * Adds a list the way a file comes in and gives back the notice. The text also serves as the
 * file's hash, so the same text twice is the same file twice. The answers override what was
 * proposed for the units of the amounts.
 */
async function addList(workbench: IntakeWorkbench, text: string, answers: AmountUnits = {}): Promise<string> {
  const selection = intakeCsvSelectionFromFile(text, { name: 'list.csv', hash: text }, false);
  // What is proposed for a column is right.
  const settled = selection.fields.map((_, at) => at);
  workbench.setPending({ ...selection, settled, options: { ...selection.options, ...answers } });
  await workbench.importCsv();
  return workbench.store.getState().notice;
}

/**
 * Matches by prefix: "Lamp" finds "Lamp 0" to "Lamp 11", and would find "Lamp oil" too.
 */
const made = (name: string) =>
  server()
    .store.all('products')
    .filter((product) => String(product.name).startsWith(name));

// The whole way once: two template rows are added, imported and read back in cents, and the same
// template then matches both products instead of adding them again.
it('imports the template from the file to the till, without a warning', async () => {
  const workbench = await opened('template');
  expect(await addList(workbench, getBulkImportTemplate())).toContain('2 new.');
  const { units } = workbench.actions();
  workbench.applyUnits(units);
  expect(workbench.review().ready).toHaveLength(2);
  // One other outlet picks its products itself, which adds the second sentence to the notice.
  workbench.store.setState({ choosingOutlets: 1 });
  let failed = 0;
  // Adds up the failed rows at each change of the draft. A row that was marked as sent but has no
  // answer yet must not count, so the sum stays 0 over the whole run.
  const end = workbench.draft.subscribe(() => {
    failed += workbench.review().buckets.failed;
  });
  await workbench.publish();
  end();
  expect(failed, 'products on their way that stood there as failed').toBe(0);
  const notice =
    '2 imported · 0 failed. Not yet on sale at 1 other outlet: turn them on in Catalog listings, or all at once in Outlets, under Catalog.';
  expect(workbench.store.getState()).toMatchObject({ notice, error: '', busy: false });
  expect(await readRows("SELECT price_cents, cost_cents FROM products WHERE sku = 'EXAMPLE-1'")).toEqual([
    { price_cents: 2000, cost_cents: 1500 },
  ]);
  expect(await addList(workbench, getBulkImportTemplate())).toContain('0 new · 2 already imported.');
});

// The list says "pcs" for two of three goods in a shop that weighs. The answer for kilograms must
// leave a fix that covers just those two, while Goat, without a unit, is sold by weight.
it('sells all that a butcher’s till wrote “pcs” beside by the piece, with one press', async () => {
  const workbench = await opened('butcher');
  workbench.setWizard((now) => ({ ...now, profile: 'weighed' }));
  await addList(workbench, 'Item,Unit,Price\nWhole chicken,pcs,90\nGuinea fowl,pcs,120\nGoat,,70');
  workbench.weighIn('Kilogram');
  const { rows } = workbench.draft.latest();
  const fixes = furtherFixes('units', workbench.actions(), workbench.review(), workbench, rows);
  fixes.find(({ title }) => title === 'Sell 2 by the piece, as the list says')?.run();
  const { ready } = workbench.review();
  expect(ready.map(({ name, packaging }) => `${name}: ${packaging?.singleUnit}`)).toEqual([
    'Whole chicken: Piece',
    'Guinea fowl: Piece',
    'Goat: Kilogram',
  ]);
});

// For two requests the answer gets lost, so the draft can't know whether those products were made.
// Sending them again must find what is there: 12 lamps in the list, 12 on the server, not 14.
it('sends rows whose answer was lost again, and each product is made once', async () => {
  const workbench = await opened('lost');
  await addList(workbench, ['name,price', ...Array.from({ length: 12 }, (_, n) => `Lamp ${n},${n + 1}`)].join('\n'));
  // Applies to the next two requests to the publish route; those after them are answered as usual.
  server().faults.next(PUBLISH, { kind: 'answer-lost' }, 2);
  await workbench.publish();
  const { retry } = workbench.actions();
  expect(retry.length).toBeGreaterThan(0);
  await workbench.publish(retry);
  // A run over whatever is still ready. It must neither add products nor leave the session in
  // another phase than 'done'.
  await workbench.publish();
  expect(made('Lamp')).toHaveLength(12);
  expect(workbench.draft.latest().rows.every(({ publishedProductId }) => publishedProductId)).toBe(true);
  expect(workbench.draft.latest().wizard.importSession?.phase).toBe('done');
});

// The colleague's Funnel reaches the server after this draft's list was added, so it comes to
// light only when importing. Ladle goes through, Funnel is held, and including it by hand makes a
// second one on purpose.
it('what a colleague imports at the same moment is made once, unless somebody wants it twice', async () => {
  const workbench = await opened('colleague');
  await addList(workbench, 'name,price\nFunnel,9\nLadle,12');
  const colleague = await signIn(server(), TINY.owner);
  // 900 cents is the 9 that the list asks for, so the two Funnels don't differ in price.
  const levels = [{ uom_id: TINY.pieceId, name: 'Piece', factor: 1, sell_price_cents: 900 }];
  const funnel = { request_id: 'theirs', catalog_id: catalogId, store_id: storeId, name: 'Funnel', levels };
  await colleague.post(PUBLISH, funnel);
  await workbench.publish();
  expect(workbench.store.getState().notice).toContain('1 imported · 0 failed. 1 held back: already in your catalog.');
  expect(made('Funnel')).toHaveLength(1);
  workbench.include(workbench.actions().include);
  await workbench.publish();
  expect(made('Funnel')).toHaveLength(2);
});

// Clearing takes the rows away but not the memory of what they became: the same list afterwards
// brings 0 new products and names Kettle as imported before.
it('a cleared draft still knows what it imported', async () => {
  const workbench = await opened('cleared');
  const list = 'name,price\nKettle,90';
  await addList(workbench, list);
  await workbench.publish();
  // Answers the question before clearing by pressing the last button of the sheet.
  const end = registerActionSheet((request) => {
    request?.buttons.at(-1)?.onPress?.();
  });
  workbench.clearDraft();
  // clearDraft isn't awaited here, so the notice is polled until the clearing is through.
  await expect.poll(() => workbench.store.getState().notice).toBe('Draft cleared.');
  end();
  expect(await addList(workbench, list)).toMatch(
    /^0 new · 1 already imported. Imported before: Kettle. Their prices and stock stay/,
  );
});

// The imported row still names its product. Once that is marked as deleted on the device and the
// catalog is checked again, the same line must count as new.
it('a product that was deleted since can come again', async () => {
  const workbench = await opened('deleted');
  await addList(workbench, 'name,price\nWok,90');
  await workbench.publish();
  const [wok] = workbench.draft.latest().rows;
  const db = await getLocalDb();
  // Marks the product as deleted in the device's database directly, without going through the
  // catalog screens.
  await db.runAsync('UPDATE products SET deleted_at = ? WHERE id = ?', [nowIso(), wok?.publishedProductId ?? null]);
  await workbench.checkCatalog();
  expect(await addList(workbench, 'name,price\nWok,90')).toContain('1 new');
});

// Anvil exists on the server alone. With no outlet selected, the check must still find it and hold
// the row for the reason 'catalog'.
it('a list is held against the server’s catalog where no outlet is open', async () => {
  const { currentStoreId, selectedStore } = useAuthStore.getState();
  server().store.change({}, (write) => {
    write.put('products', { id: crypto.randomUUID(), merchant_id: merchantId, catalog_id: catalogId, name: 'Anvil' });
  });
  useAuthStore.setState({ currentStoreId: null, selectedStore: null });
  const workbench = await opened('no outlet');
  await addList(workbench, 'name,price\nAnvil,90');
  await workbench.checkCatalog();
  // Put back before the expectation, so that a failure there doesn't leave the tests after it
  // without an outlet.
  useAuthStore.setState({ currentStoreId, selectedStore });
  expect(workbench.review().reasons).toMatchObject([{ code: 'catalog', row: { name: 'Anvil' } }]);
});

// A row fails because its code is taken, is exported as a list, gets another code there and comes
// back in a second draft. Cartons and prices must survive the trip: 2000 cents a bottle, and 12 ×
// 2000 = 24,000 for the carton.
it('a list of failed rows comes back with its cartons and its prices a bottle', async () => {
  const workbench = await opened('mended');
  await addList(workbench, getBulkImportTemplate().replaceAll('Example', 'Mended').replace('EXAMPLE-1', 'COCOA-400'));
  workbench.applyUnits(workbench.actions().units);
  // The server knows the code; this device is made to forget it.
  workbench.draft.setRows((rows) => rows.map(({ catalogMatch: _, ...row }) => row));
  // An empty check, dated later than any real one. With it and without the match on the row, the
  // clash is left for the server to report.
  workbench.store.setState({ catalogCheck: { keys: [], localOnly: false, catalogId, at: Number.MAX_SAFE_INTEGER } });
  await workbench.publish();
  const [failed] = workbench.draft.latest().rows.filter(({ publishError }) => publishError);
  expect(failed?.publishError?.kind).toBe('exists');

  // The exported text is changed as a person would change it in a spreadsheet: only the code
  // differs.
  const mended = failedImportRowsCsv(workbench.draft.latest().rows).replace('COCOA-400', 'JUICE-1');
  const again = await opened('mended again');
  await addList(again, mended);
  again.applyUnits(again.actions().units);
  await again.publish();
  const [juice] = made('Mended Juice');
  expect(juice).toMatchObject({ sku: 'JUICE-1', price_cents: 2000, cost_cents: 1500 });
  const packs = server().store.ofProduct('product_uom_stacks', String(juice?.id));
  expect(packs.map(({ conversion_factor, sell_price_cents }) => [conversion_factor, sell_price_cents])).toEqual(
    expect.arrayContaining([[12, 24_000]]),
  );
});

// Plate is imported, while Waiting cup has no price and stays. The decisions end with that import,
// so Bowl keeps its 3 cartons and sells them; the cup keeps what was decided for it, no stock and
// no sale by the carton.
it('what was decided about a list ends with its import; a row that still waits keeps it', async () => {
  const workbench = await opened('next list');
  await addList(
    workbench,
    'name,pack size,carton price,piece price,stock (ctn)\nPlate,12 pcs,90,8,4\nWaiting cup,12 pcs,,,5',
  );
  const { rows } = workbench.draft.latest();
  const group = stackShapeGroupKey(rows[0] as BulkProductRow);
  // Two decisions for the first list: its stock isn't taken over, and the carton of this pack
  // shape isn't sold by itself.
  workbench.setWizard((wizard) => ({
    ...wizard,
    decisions: { stockMode: 'none' },
    unitReview: setGroupUnitChoice(undefined, group, rows, 'Carton', { sell: false }),
  }));
  // Says that the server can keep which units are sold, which the unsold carton depends on.
  workbench.store.setState({ reviewedUnitFlags: true });
  await workbench.publish();
  expect(workbench.store.getState().notice).toContain('1 imported');

  await addList(workbench, 'name,pack size,carton price,piece price,stock (ctn)\nBowl,12 pcs,60,6,3');
  const { rows: after, wizard } = workbench.draft.latest();
  // Looks at the quantity and at the first unit of the row, here the carton.
  const told = (name: string) => {
    const row = after.find((each) => each.name === name) as BulkProductRow;
    return [row.stockQty, resolveRowUnitChoices(row, wizard.unitReview)?.[0]?.sell];
  };
  expect(wizard.decisions).toEqual({});
  expect([told('Waiting cup'), told('Bowl')]).toEqual([
    ['0', false],
    ['3', true],
  ]);
});

/**
 * Place and quantity for the first product whose name begins so. If there is none, the list is
 * empty too, so an empty answer alone doesn't show that the product was made.
 */
const stockOf = (name: string) =>
  server()
    .store.having('inventory_balances', 'product_id', String(made(name)[0]?.id))
    .map(({ location_id, quantity_base }) => [location_id, quantity_base]);

/**
 * Writes a warehouse straight into the server's store and gives back its id, to be used as a place
 * for stock.
 */
function openWarehouse(name: string): string {
  const id = crypto.randomUUID();
  server().store.change({}, (write) => {
    const place = { merchant_id: merchantId, name, code: name, location_type: 'warehouse', is_active: true };
    write.put('inventory_locations', { id, ...place });
  });
  return id;
}

// Left clock lacks a price, so the first import leaves it behind with 9 in stock meant for the
// warehouse. The later decision against stock is for Mirror alone: the clock must still arrive
// with its 9, Mirror with none.
it('what an import left behind keeps its stock and its place, whatever is decided about the next list', async () => {
  const warehouse = openWarehouse('Tema');
  const workbench = await opened('left behind');
  await addList(workbench, 'name,price,stock\nVase,90,4\nLeft clock,,9');
  workbench.decideStock({ stockMode: 'add', stockPlace: warehouse, stockOutlet: storeId });
  await workbench.publish();
  await addList(workbench, 'name,price,stock\nMirror,60,3');
  workbench.decideStock({ stockMode: 'none' });
  const clock = workbench.draft.latest().rows.find(({ name }) => name === 'Left clock');
  // The price is all that was missing; with it the clock goes along in the second import.
  workbench.editRow(clock?.id ?? '', { price: '45' });
  await workbench.publish();
  expect([stockOf('Vase'), stockOf('Left clock'), stockOf('Mirror')]).toEqual([[[warehouse, 4]], [[warehouse, 9]], []]);
});

// The first attempt notes its outlet and place on the row. Although another outlet and its floor
// are chosen before the retry, the 4 teapots must arrive in the first warehouse, and only once.
it('goods that are sent again go where they were sent first, also once another outlet was chosen', async () => {
  const warehouse = openWarehouse('Kumasi');
  const workbench = await opened('other outlet');
  await addList(workbench, 'name,price,stock\nTeapot,90,4');
  workbench.decideStock({ stockMode: 'add', stockPlace: warehouse, stockOutlet: storeId });
  // The first request gets no answer, which leaves the row in doubt and offers it for a retry.
  server().faults.next(PUBLISH, { kind: 'no-answer' }, 1);
  await workbench.publish();
  const second = String(openSecondOutlet(server().store).id);
  workbench.store.setState({ storeId: second });
  workbench.decideStock({ stockPlace: 'floor', stockOutlet: second });
  await workbench.publish(workbench.actions().retry);
  expect(stockOf('Teapot')).toEqual([[warehouse, 4]]);
});

// With a quantity the row fails, since the outlet can't have stock from this catalog. Once
// keepsStock is false, the retry sends no stock: one Ladder is made and no balance is written.
it('a catalog that the outlet doesn’t sell from takes a list without its quantities', async () => {
  const { id } = await createMerchantCatalog(merchantId, { name: 'Wholesale' });
  const { workbench } = await openUpload('new catalog', { catalogId: id });
  await addList(workbench, 'name,price,stock\nLadder,90,4');
  await workbench.publish();
  expect(workbench.actions().retry).toHaveLength(1);
  workbench.store.setState({ keepsStock: false });
  await workbench.publish(workbench.actions().retry);
  expect(made('Ladder')).toHaveLength(1);
  expect(stockOf('Ladder')).toEqual([]);
});

// Rice got its unit from the shop's answer and follows the next one, as the blank row does. Oil
// was set to Litre by hand, is marked as touched, and stays.
it('another answer to what the shop weighs in changes what had the last one, and nothing that somebody chose', async () => {
  const workbench = await opened('weighed');
  workbench.setWizard((wizard) => ({ ...wizard, profile: 'weighed' }));
  await addList(workbench, 'name,price\nRice,12\nOil,15');
  workbench.weighIn('Gram');
  await addList(workbench, 'name,cost\nRice,9');
  workbench.setPackagingText(workbench.draft.latest().rows[1] as BulkProductRow, 'Litre');
  workbench.addBlankRow();
  workbench.weighIn('Kilogram');
  const { rows } = workbench.draft.latest();
  expect(rows.map(({ packaging }) => packaging?.singleUnit)).toEqual(['Kilogram', 'Litre', 'Kilogram']);
  expect(rows.map(({ touched = false }) => touched)).toEqual([false, true, false]);
});

// The answer for cartons fits Tonic, 132 / 24 = 5.50 a piece. Seltzer costs 4 and sells at 5.50,
// which can't be for a carton beside Tonic, so it waits for the second answer. Both end at 550
// cents.
it('the answer for a carton leaves what costs as little as a piece to a question of its own', async () => {
  const workbench = await opened('cartons and pieces');
  await addList(workbench, 'Item,Pack Size,Unit Cost,Price\nTonic,24,110,132\nSeltzer,24,4,5.50');
  for (const answer of ['outer', 'each'] as const)
    for (const unit of ['costUnit', 'priceUnit'] as const) workbench.answerUnit(unit, answer);
  await workbench.publish();
  expect([...made('Tonic'), ...made('Seltzer')].map(({ price_cents }) => price_cents)).toEqual([550, 550]);
});

// Gauze costs 100 × 0.40 = 40 a box and sells at 50, so a piece is 0.50, or 50 cents. Thermometer
// at 40 a box would be 3.33 a piece against a cost of 33, so its price must stay open until it is
// said to be for a piece.
it('the answer for a box leaves a price open whose cost, far from the others, isn’t known yet', async () => {
  const workbench = await opened('costs by the piece');
  const list = 'Item,Pcs per box,Cost,Price\nGauze,100,0.40,50\nThermometer,12,33,40';
  await addList(workbench, list, { priceUnit: 'outer', costUnit: 'each' });
  for (const unit of ['costUnit', 'priceUnit'] as const) workbench.answerUnit(unit, 'each');
  await workbench.publish();
  expect([...made('Gauze'), ...made('Thermometer')].map(({ price_cents }) => price_cents)).toEqual([50, 4000]);
});

// Soda costs 24 × 4.60 = 110.40 a carton, which suits 132 and gives 5.50 a piece. Olive oil sells
// at 25 and costs 20, a quite different relation, so the carton answer must not reach it and the
// later one makes it 2500 cents.
it('the answer for a carton, given before the costs are explained, leaves a price open that stands otherwise to its cost', async () => {
  const workbench = await opened('costs explained later');
  await addList(workbench, 'Item,Pack Size,Unit Cost,Price\nSoda,24,4.60,132\nOlive oil,12,20,25', {
    priceUnit: 'outer',
  });
  for (const unit of ['costUnit', 'priceUnit'] as const) workbench.answerUnit(unit, 'each');
  await workbench.publish();
  expect([...made('Soda'), ...made('Olive oil')].map(({ price_cents }) => price_cents)).toEqual([550, 2500]);
});

// The answer is given from the torch, which has no carton. It must settle that row only: 132 for
// Porter may still be for a carton of 24.
it('a torch sold by the piece leaves open what the price of a carton of 24 is for', async () => {
  const workbench = await opened('torch and cartons');
  await addList(workbench, 'Item,Pcs/ctn,Price,Cartons in stock\nPorter,24,132,10\nHead torch,,55,3');
  const [, torch] = workbench.draft.latest().rows;
  workbench.answerUnit('priceUnit', 'each', torch);
  expect(workbench.draft.latest().rows.map((row) => unnamedUnits(row))).toEqual([['priceUnit'], []]);
});

// Columns that a newer list lacks, and cells that it leaves empty, don't wipe what is there. Torch
// takes its price of 59 from the last list but keeps the cost of 40 and the stock of 6.
it('a second list leaves what it has no columns for', async () => {
  const workbench = await opened('second list');
  await addList(workbench, 'name,packing,ctn price,stock (ctn)\nMalt,24 pcs,240,10\nTorch,,55,6');
  expect(await addList(workbench, 'name,cost\nMalt,9\nTorch,40')).toContain('2 updated');
  const amounts = workbench.draft.latest().rows.map(({ price, cost, stockQty }) => [price, cost, stockQty]);
  expect(amounts).toEqual([
    ['240', '9', '10'],
    ['55', '40', '6'],
  ]);
  await addList(workbench, 'Torch, 58\nWhistle, 3');
  await addList(workbench, 'name,price,cost,stock\nTorch,59,,\nWhistle,4,2,');
  expect(workbench.draft.latest().rows[1]).toMatchObject({ price: '59', cost: '40', stockQty: '6' });
});

// A box of 10x10 holds 100, so 20 a box is 0.20 a piece, or 20 cents. Answering once more for the
// box must not multiply or divide the price a second time.
it('the price of a box stays that, beside a “unit cost” that is the box’s too', async () => {
  const workbench = await opened('price of a box');
  const list = 'Drug,Pack Size,Qty on Hand,Unit Cost,Selling Price\nZinc tabs,10x10,30,14,20\nIron tabs,10x10,8,16,24';
  await addList(workbench, list, { priceUnit: 'outer', stockUnit: 'outer' });
  // Whatever the table asks.
  for (const unit of ['costUnit', 'priceUnit'] as const) workbench.answerUnit(unit, 'outer');
  await workbench.publish();
  expect([...made('Zinc tabs'), ...made('Iron tabs')].map(({ price_cents }) => price_cents)).toEqual([20, 24]);
});

// The stock of 60 was counted when Soap was sold by the piece. A carton price and a size of 48
// must not turn it into 60 × 48 = 2880; the piece price of 5, equal to 240 / 48, stays as well.
// Cement has one unit and just takes the new price.
it('a second list by the carton leaves pieces in stock pieces', async () => {
  const workbench = await opened('second by the carton');
  await addList(workbench, 'name,price,stock\nSoap,5,60\nCement,110,40');
  await addList(workbench, 'name,price\nSoap,240/ctn\nCement,112/bag');
  workbench.setPackagingText(workbench.draft.latest().rows[0] as BulkProductRow, '48');
  const kept = workbench.draft.latest().rows.map((row) => preparePackagingPublish(row));
  expect(
    kept.map(({ levels, stockQuantity }) => [levels.map(({ name, sell }) => [name, sell]), stockQuantity]),
  ).toEqual([
    [
      [
        ['Carton', 240],
        ['Piece', 5],
      ],
      60,
    ],
    [[['Bag', 112]], 40],
  ]);
});

/**
 * The message for a row that knows both cartons and pieces but not how many of one make the other.
 */
const COUNT = 'How many pieces are in one carton? Type it as the pack size.';

// Each case gives two lists for the same product and what the row says afterwards: either a
// question or its prices and stock. In the second case 264 / 24 = 11 a piece, and 10 cartons are
// 10 × 24 = 240 in stock. Where no pack size was ever told, the row asks for it and doesn't guess.
it.each<[first: string, second: string, told: string, profile?: 'single']>([
  [
    'packing,ctn price,stock (ctn)\nMalt,24 pcs,240,10',
    'price,cost,stock\nMalt,264,220,9',
    'Choose the unit for opening stock.',
  ],
  ['packing,ctn price,stock (ctn)\nMalt,24 pcs,240,10', 'ctn price\nMalt,264', 'Carton 264, Piece 11, 240 in stock'],
  ['price,stock\nMalt,11,60', 'unit,cost\nMalt,ctn,220', COUNT],
  ['price,stock\nMalt,11,60', 'ctn price,pc price\nMalt,264,12.5', COUNT],
  ['unit,price,stock\nMalt,ctn,240,3', 'price\nMalt,11', COUNT],
  ['unit,price,stock\nMalt,ctn,240,3', 'price,stock\nMalt,264,2', 'Carton 264, 2 in stock'],
  ['unit,stock\nMalt,ctn,3', 'price\nMalt,11', COUNT],
  ['price\nMalt,11', 'unit,stock\nMalt,ctn,3', COUNT],
  ['price\nMalt,11', 'unit,stock\nMalt,ctn,3', COUNT, 'single'],
  ['price,stock\nMalt,11,48', 'cost\nMalt,200', COUNT],
  ['price\nMalt,11', 'packing,ctn price\nMalt,24,240', 'Carton 240, Piece 11, 0 in stock'],
  ['packing,ctn price,pc price\nMalt,24,240,11', 'price\nMalt,12', 'Carton 240, Piece 12, 0 in stock'],
  ['packing,ctn price,pc price\nMalt,24,240,11', 'ctn price\nMalt,252', 'Carton 252, Piece 11, 0 in stock'],
])('a newer list takes no carton for a piece: %j, then %j', async (first, second, told, profile) => {
  const workbench = await opened(`${first}${second}${profile}`);
  workbench.setWizard((wizard) => ({ ...wizard, profile }));
  await addList(workbench, `name,${first}`);
  await addList(workbench, `name,${second}`);
  const [row] = workbench.draft.latest().rows as [BulkProductRow];
  // Called only when the row has no error, since ?? skips it otherwise.
  const ready = () => {
    const { levels, stockQuantity } = preparePackagingPublish(row);
    return `${levels.map(({ name, sell }) => `${name} ${sell}`).join(', ')}, ${stockQuantity} in stock`;
  };
  expect(packagingRowError(row) ?? ready()).toBe(told);
});

// A line without a size updates the only Oil there is. A size that isn't in the draft makes a row
// of its own, and one that is there updates that row, leaving the other at 90.
it.each([
  ['packing,price\nOil,5L,90', 'price\nOil,95', ['Oil 95']],
  ['packing,price\nOil,5L,90', 'packing,price\nOil,1L,21', ['Oil 90', 'Oil 21']],
  ['packing,price\nOil,5L,90\nOil,1L,20', 'packing,price\nOil,1L,21', ['Oil 5L 90', 'Oil 1L 21']],
])('a newer list finds the size that it names: %j, then %j', async (first, second, told) => {
  const workbench = await opened(first + second);
  await addList(workbench, `name,${first}`);
  await addList(workbench, `name,${second}`);
  expect(workbench.draft.latest().rows.map(({ name, price }) => `${name} ${price}`)).toEqual(told);
});

// Three cartons were counted before a price of 264 came without a unit. For a carton it is sold
// whole, 3 in stock; for a piece, 24 to the carton, it gives 24 × 264 = 6336 a carton and 3 × 24 =
// 72 in stock.
it.each([
  ['outer', 'Carton 264, 3 in stock'],
  ['each', 'Carton 6336, Piece 264, 72 in stock'],
] as const)('beside cartons that a storekeeper counted, a plain price is asked about: %s', async (answer, told) => {
  const workbench = await opened(`counted ${answer}`);
  await addList(workbench, 'name,unit,stock\nMalt,ctn,3');
  await addList(workbench, 'name,price\nMalt,264');
  const row = () => workbench.draft.latest().rows[0] as BulkProductRow;
  expect(unitQuestion(row(), 'priceUnit').title).toBe('Malt: is 264.00 the price of a piece or of a carton?');
  workbench.answerUnit('priceUnit', answer);
  if (answer === 'outer') workbench.sellWhole([row().id]);
  else workbench.setPackagingText(row(), '24');
  const { levels, stockQuantity } = preparePackagingPublish(row());
  expect(`${levels.map(({ name, sell }) => `${name} ${sell}`).join(', ')}, ${stockQuantity} in stock`).toBe(told);
});

// A "piece price" beside a tray may be the tray's: 2500 / 30 = 83.33 a piece, or 30 × 2500 =
// 75,000 a tray. Beside a carton it is taken as the piece's without asking, so Milk is 30 × 450 =
// 13,500 a carton under both answers.
it.each([
  ['outer', ['Tray 2500, Piece 83.33', 'Packet 800, Piece 26.67']],
  ['each', ['Tray 75000, Piece 2500', 'Packet 24000, Piece 800']],
] as const)('the “piece price” of a tray is asked about, and a carton’s is a piece’s: %s', async (answer, told) => {
  const workbench = await opened(`trays ${answer}`);
  const list = 'name,unit,piece price\nEggs,tray,2500\nDuck eggs,tray,3000\nMilk,ctn,450\nPads,pkt,800';
  await addList(workbench, list);
  const rows = () => workbench.draft.latest().rows;
  const asked = () => rows().flatMap((row) => (unnamedUnits(row).includes('priceUnit') ? row.name : []));
  expect(unitQuestion(rows()[0] as BulkProductRow, 'priceUnit').title).toBe(
    'Eggs: is 2,500.00 the price of a piece or of a tray?',
  );
  // The first answer covers both kinds of eggs, being trays. Pads come in packets and are asked
  // about by themselves, hence the second answer.
  workbench.answerUnit('priceUnit', answer);
  expect(asked()).toEqual(['Pads']);
  workbench.answerUnit('priceUnit', answer);
  for (const row of rows()) workbench.setPackagingText(row, '30');
  const [eggs, , milk, pads] = rows().map((row) =>
    preparePackagingPublish(row)
      .levels.map(({ name, sell }) => `${name} ${sell}`)
      .join(', '),
  );
  expect([eggs, pads, milk]).toEqual([...told, 'Carton 13500, Piece 450']);
  // The rows now hold other prices and sizes than the list, which must still be recognised as the
  // same four products.
  expect(await addList(workbench, list)).toContain('0 new · 4 already in draft');
});

// Dropping the tray while it is unclear whether 2500 is its price would sell one egg for that. The
// question must outlast the first press; once the price is said to be a piece's, the same press
// leaves a plain Piece at 2500.
it.each(['packs', 'single'] as const)('no egg is sold at what may be the price of its tray: %s', async (profile) => {
  const workbench = await opened(`eggs ${profile}`);
  workbench.setWizard((wizard) => ({ ...wizard, profile }));
  await addList(workbench, 'name,unit,piece price\nEggs,tray,2500');
  const eggs = () => workbench.draft.latest().rows[0] as BulkProductRow;
  workbench.ignorePack([eggs().id]);
  expect(unnamedUnits(eggs())).toEqual(['priceUnit']);
  workbench.answerUnit('priceUnit', 'each');
  workbench.ignorePack([eggs().id]);
  expect(preparePackagingPublish(eggs()).levels).toMatchObject([{ name: 'Piece', sell: 2500 }]);
});

// After the answer for the box, 900 belongs to the box. Ignoring the pack must then change
// nothing, and selling whole gives one unit, Box, with both its price and its cost.
it('what is priced by the whole box is sold so, and no press takes its price away', async () => {
  const workbench = await opened('whole boxes');
  await addList(workbench, 'name,unit,piece price,cost\nCoffee,box,900,700\nTea,box,800,600');
  const coffee = () => workbench.draft.latest().rows[0] as BulkProductRow;
  workbench.answerUnit('priceUnit', 'outer');
  workbench.ignorePack([coffee().id]);
  expect(coffee()).toMatchObject({ price: '900', packaging: { uncounted: { unit: 'Box' } } });
  workbench.sellWhole([coffee().id]);
  expect(preparePackagingPublish(coffee()).levels).toMatchObject([{ name: 'Box', sell: 900, cost: 700 }]);
});

// The answer is switched back and forth to show that it can be taken back as often as needed.
// Under 'each' only Coffee and Tea are ready, because the Safe at 90,000 is asked about
// separately; under 'outer' all three are sold as boxes.
it('who sells single items only says whether a price is the box’s, and may think better of it', async () => {
  const workbench = await opened('single boxes');
  workbench.setWizard((wizard) => ({ ...wizard, profile: 'single' }));
  const list = 'name,unit,piece price,cost\nCoffee,box,900,700\nTea,box,800,600\nSafe,box,90000,70000';
  await addList(workbench, list);
  const [coffee] = workbench.draft.latest().rows;
  const sold = () => workbench.review().ready.flatMap((row) => preparePackagingPublish(row).levels);
  const pieces = [
    { name: 'Piece', sell: 900, cost: 700 },
    { name: 'Piece', sell: 800, cost: 600 },
  ];
  // The same amounts under another unit: without a count in the box, the answer changes only what
  // the amounts are for.
  const boxes = [...pieces, { sell: 90000, cost: 70000 }].map((level) => ({ ...level, name: 'Box' }));
  for (const answer of ['each', 'outer', 'each', 'outer'] as const) {
    workbench.answerUnit('priceUnit', answer, coffee);
    // What costs a hundred times as much as a piece is asked about by itself, also the second time.
    expect(sold()).toMatchObject(answer === 'each' ? pieces : boxes);
  }
  // Neither the switching nor the last answer may hide that these are the list's own rows.
  expect(await addList(workbench, list)).toContain('0 new · 3 already in draft');
  expect(sold()).toMatchObject(boxes);
});

// Soap sells at 10 a box but its cost of 3 is for one piece, so it has to wait for the count and
// isn't ready. With 3 to the box the cost becomes 3 × 3 = 9, just under the price.
it.each(['piece', 'sachet'])('the cost of one %s is no whole box’s, also where single items are sold', async (item) => {
  const workbench = await opened(`cost of one ${item}`);
  workbench.setWizard((wizard) => ({ ...wizard, profile: 'single' }));
  await addList(workbench, `name,unit,unit price,cost per ${item},stock\nSoap,box,10,3,12\nTelevision,box,900,700,12`);
  const soap = () => workbench.draft.latest().rows[0] as BulkProductRow;
  workbench.answerUnit('priceUnit', 'outer');
  expect(workbench.review().ready).toMatchObject([{ name: 'Television', cost: '700' }]);
  workbench.setPackagingText(soap(), '3');
  expect(preparePackagingPublish(soap()).levels[0]).toMatchObject({ name: 'Box', sell: 10, cost: 9 });
});

// The count stands in the unit itself, in French or English, and the space in "2 500" only parts
// thousands. For the tray 2500 / 30 = 83.33, for the box 900 / 10 = 90, for the packet 1200 / 24 =
// 50. Milk by the carton isn't asked about.
it.each([
  ['Œufs;Plateau de 30;2 500', 'Tray 2500, Piece 83.33'],
  ['Eggs;Tray of 30;2 500', 'Tray 2500, Piece 83.33'],
  ['Thé;Boîte de 10;900', 'Box 900, Piece 90'],
  ['Pads;Paquet de 24;1 200', 'Packet 1200, Piece 50'],
])('a “piece price” beside a counted tray or box is asked about: %s', async (line, told) => {
  const workbench = await opened(line);
  await addList(workbench, `Produit;Unité;Prix pièce\n${line}\nLait;Carton de 24;450`);
  const row = () => workbench.draft.latest().rows[0] as BulkProductRow;
  expect(workbench.draft.latest().rows.map((one) => unnamedUnits(one))).toEqual([['priceUnit'], []]);
  workbench.answerUnit('priceUnit', 'outer');
  const { levels } = preparePackagingPublish(row());
  expect(levels.map(({ name, sell }) => `${name} ${sell}`).join(', ')).toBe(told);
});

// A packet that cost 900 isn't sold at 25, but 50 sachets at 25 bring 1250. So the price can only
// be a sachet's and there is nothing to ask.
it('a “piece price” far below what the counted packet cost is a piece’s', async () => {
  const workbench = await opened('sachets');
  await addList(workbench, 'Produit;Unité;Prix pièce;Prix achat\nBonbons;Sachet de 50;25;900');
  expect(unnamedUnits(workbench.draft.latest().rows[0] as BulkProductRow)).not.toContain('priceUnit');
});

// Price and cost are separate questions: after the price is settled and the count typed, the row
// still has an error about the cost. Only the second answer makes both belong to the tray.
it('the “piece cost” of a tray is asked about as well', async () => {
  const workbench = await opened('piece cost');
  await addList(workbench, 'name,unit,piece price,piece cost\nEggs,tray,60,50');
  const eggs = () => workbench.draft.latest().rows[0] as BulkProductRow;
  workbench.answerUnit('priceUnit', 'outer');
  workbench.setPackagingText(eggs(), '30');
  expect(packagingRowError(eggs())).toBe('Say which unit the cost is for.');
  workbench.answerUnit('costUnit', 'outer');
  expect(preparePackagingPublish(eggs()).levels[0]).toMatchObject({ name: 'Tray', sell: 60, cost: 50 });
});

// The prices were for the outer unit before its content was known: 410 / 48 = 8.54 and 240 / 12 =
// 20. In the last case 25 kg tells the weight of a bag and no number of pieces, so the bag stays
// the only unit.
it.each([
  ['Milk,ctn,410', '48', 'Carton 410, Piece 8.54'],
  ['Juice,ctn,240', '12 x 1L', 'Carton 240, Piece 20'],
  ['Rice,bag,420', '25 kg', 'Bag 420'],
])('what a carton holds can be typed where a list tells only its price: %s, then %s', async (line, typed, told) => {
  const workbench = await opened(line);
  await addList(workbench, `name,unit,price\n${line}`);
  const row = () => workbench.draft.latest().rows[0] as BulkProductRow;
  // Types one key after the other, as a person does: on the way to 48 the row holds 4 for a
  // moment, which must not stick.
  for (const at of typed.split('').keys()) workbench.setPackagingText(row(), typed.slice(0, at + 1));
  workbench.applyUnits([row().id]);
  const { levels } = preparePackagingPublish(row());
  expect(levels.map(({ name, sell }) => `${name} ${sell}`).join(', ')).toBe(told);
});

// The 50 in stock are packets, so the packet can't be dropped as a unit even after the press for
// selling whole. With 24 to the carton a packet is 240 / 24 = 10, and the stock stays 50.
it('packets in stock keep their carton from being sold whole only', async () => {
  const workbench = await opened('packets of a carton');
  await addList(workbench, 'name,unit,price,stock\nBiscuits,pkt,240/ctn,50');
  const row = () => workbench.draft.latest().rows[0] as BulkProductRow;
  workbench.sellWhole([row().id]);
  workbench.setPackagingText(row(), '24');
  const { levels, stockQuantity } = preparePackagingPublish(row());
  expect([levels.map(({ name, sell }) => `${name} ${sell}`), stockQuantity]).toEqual([['Carton 240', 'Packet 10'], 50]);
});

// The first round says that amounts are for a piece, the second corrects that to the pack. A pack
// cost of 12 means 0.12 a piece, which makes 0.30 the price of one plaster and 30 that of the
// pack, while Aspirin at 25 a pack is 0.25 a piece.
it('a price that was answered by a wrong cost follows the right one', async () => {
  const workbench = await opened('corrected');
  await addList(workbench, 'Drug,Pack size,Cost,Price\nAspirin,100 tablets,18,25\nPlaster,100 pcs,12,0.30');
  for (const answer of ['each', 'outer'] as const)
    for (const unit of ['priceUnit', 'costUnit'] as const) workbench.answerUnit(unit, answer);
  const prices = workbench.draft
    .latest()
    .rows.map((row) => preparePackagingPublish(row).levels.map(({ sell }) => sell));
  expect(prices).toEqual([
    [25, 0.25],
    [30, 0.3],
  ]);
});

// Asking for the photos to be read must not close the row to further ones: the second save gives
// back the same row's id and doesn't start another product.
it('a photo for a product lands on it, also once its earlier photos were asked to be read', async () => {
  const workbench = await opened('photo');
  workbench.capture.run({ merchantId, storeId, canUploadMedia: true, canReadMedia: true })();
  const [id] = [workbench.addBlankRow()?.id ?? ''];
  const picture = 'data:image/jpeg;base64,/9j/4AAQSkZJRg==';
  await workbench.capture.savePhoto(picture, id);
  await workbench.processPhotos([id]);
  expect(await workbench.capture.savePhoto(picture, id)).toBe(id);
});

// Both pickers stay silent for good, as in browsers that don't report a closed one. The second
// click falls within a second and is ignored, but the silent picker must not block the button for
// ever.
it('a double click opens one picker, and another opens when that never told that it was closed', async () => {
  onTestFinished(() => void vi.useRealTimers());
  // A promise that never settles, so uploadPhotos hangs where it waits for the photos.
  const silence = new Promise<never>(() => {});
  const choose = vi.spyOn(imagePicker, 'chooseImages').mockReturnValueOnce(silence).mockReturnValueOnce(silence);
  const workbench = await opened('closed');
  void workbench.uploadPhotos(false);
  void workbench.uploadPhotos(false);
  await vi.waitFor(() => expect(choose).toHaveBeenCalledTimes(1));
  // Two seconds on is past the one second in which a further click is ignored.
  vi.setSystemTime(Date.now() + 2000);
  void workbench.uploadPhotos(false);
  await vi.waitFor(() => expect(choose).toHaveBeenCalledTimes(2));
});

// The outlet's own sign and a decimal comma are read, so "GH₵ 9,50" becomes 9.5. "$9.50" stays as
// typed and holds the row for its price, since taking it over would mix currencies.
it('an amount typed with the outlet’s sign is one; another currency’s waits', async () => {
  const workbench = await opened('typed');
  await addList(workbench, 'name,price\nFan,1\nLamp,1');
  const [fan, lamp] = workbench.draft.latest().rows;
  workbench.editRow(fan?.id ?? '', { price: 'GH₵ 9,50' });
  workbench.editRow(lamp?.id ?? '', { price: '$9.50' });
  expect(workbench.draft.latest().rows.map(({ price }) => price)).toEqual(['9.5', '$9.50']);
  expect(workbench.review().reasons).toMatchObject([{ row: { name: 'Lamp' }, code: 'price' }]);
  workbench.editRow(fan?.id ?? '', { price: '19,99', barcode: '5 449000 000996' });
  // The space parts thousands here: 1250 is 125,000 cents.
  workbench.editRow(lamp?.id ?? '', { price: '1 250' });
  await workbench.publish();
  const [sold] = made('Fan');
  expect(sold).toMatchObject({ price_cents: 1999, barcode: '5449000000996' });
  expect(made('Lamp').at(-1)?.price_cents).toBe(125_000);
  // The price must reach the product's unit of sale too, not only the product.
  expect(server().store.ofProduct('product_uom_stacks', String(sold?.id))).toMatchObject([{ sell_price_cents: 1999 }]);
});

// Where no decimals are in use, the point in "17.200" can't be one: it is 17,200 francs, not
// 17.20. The amounts to send are still counted in hundredths, hence 1,720,000 and 1,550,000.
it('francs that are typed with a point between thousands are thousands', async () => {
  const workbench = await opened('francs', 'XOF');
  await addList(workbench, 'name,price\nRiz,1');
  workbench.editRow(workbench.draft.latest().rows[0]?.id ?? '', { price: '17.200', cost: '15 500' });
  const [riz] = workbench.draft.latest().rows as [BulkProductRow];
  expect(preparePackagingPublish(riz)).toMatchObject({ priceCents: 1_720_000, costCents: 1_550_000 });
});

// First the carton is named, then the piece. The second round covers what the first may leave open
// as a question of its own, and both prices must end as typed, 5.50 and 45 a piece, with nothing
// left of the division by 24 or 12.
it('another answer about a list’s prices holds for all that had the first one', async () => {
  const workbench = await opened('slip');
  await addList(workbench, 'Item,Pack Size,Price\nStout,24,5.50\nLamp oil,12,45');
  workbench.answerUnit('priceUnit', 'outer');
  for (let asked = 0; asked < 2; asked += 1) workbench.answerUnit('priceUnit', 'each');
  await workbench.publish();
  expect([...made('Stout'), ...made('Lamp oil')].map(({ price_cents }) => price_cents)).toEqual([550, 4500]);
});
