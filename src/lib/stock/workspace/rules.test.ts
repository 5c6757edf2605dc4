/*
 * Checks the stock rules through the functions that the workspace, receiving and transfer modules
 * export. Most tests are tables of cases over shared fixtures: Malt in pieces and crates of 12,
 * Rice in fractions of a kg, and three places. They run from packs, search and places through
 * ledger documents and deliveries to scanned lines and transfer notes.
 */
import { describe, expect, it } from 'vitest';
import { TRANSFER_WHOLE_UNIT_MESSAGE } from '@/lib/quantities/entry';
import {
  buildGrnDoc,
  buildReceiveGrnHtml,
  buildReceiveReceiptFromLines,
  buildReceiveStockPlain,
  firstReceiveError,
  flattenReceiveLines,
  receiveGrandTotalGhs,
  receiveSavedMessage,
} from '../receive';
import { buildTransferNoteHtml, firstTransferError, transferNoteFromTransfer } from '../transfer';
import {
  compareWithPosted,
  type DraftLine,
  documentsOfLedger,
  emptyDraftLine,
  findStockProducts,
  inOtherPack,
  openingDraftLines,
  placeSelectionLabel,
  type QtyByUom,
  qtyByUomFromBase,
  type StockloomPlace,
  type StockloomProduct,
  stockDetailLabel,
  typedBaseQty,
  withScan,
  withTyped,
} from '.';

/**
 * The id doubles as the name, so expected labels can be read off the fixtures.
 */
const product = (id: string, uoms: StockloomProduct['uoms']): StockloomProduct => ({
  id,
  name: id,
  sku: '',
  barcode: '',
  unitCostGhs: 0,
  unitPriceGhs: 0,
  reorderFloor: 10,
  uoms,
  imageUrl: null,
  imageThumbnailUrl: null,
  imagePath: null,
});
/**
 * The crate has a cost and the piece has none, which lets a Malt line be costed in full, in part
 * or not at all.
 */
const MALT = product('Malt', [
  { id: 'pc', label: 'pc', factor: 1 },
  { id: 'crate', label: 'Crate', factor: 12, buyCostGhs: 100.5 },
]);
/**
 * The name holds an escape character, which a receipt printer takes for the start of a command;
 * the delivery test expects none on the slip. The id holds it too, so cases write `RICE.id`.
 */
const RICE = product('Rice\x1bp', [{ id: 'kg', label: 'kg', factor: 1, isFractional: true, buyCostGhs: 10 }]);
const productsById = new Map([MALT, RICE].map((one) => [one.id, one]));
const place = (name: string, locationType: StockloomPlace['locationType']): StockloomPlace => ({
  id: name,
  name,
  code: '',
  locationType,
  isSellable: false,
});
/**
 * Deliberately not in the order that labels use: the Depot stands before the Floor here and after
 * it in the expected text.
 */
const PLACES = [place('Depot', 'warehouse'), place('Floor', 'floor'), place('Van', 'agent_bag')];
const line = (productId: string, qtyByUom: QtyByUom) => ({ key: productId, productId, qtyByUom });

it.each([
  [MALT, 27, '2 Crates · 3 pc (27 pc)'],
  [MALT, 5, '5 pc'],
  [MALT, 0, '0 pc'],
  [RICE, 2.5, '2.5 kg'],
])('splits a quantity into packs that add up to it again: %#', (of, qty, label) => {
  expect(stockDetailLabel(of, qty)).toBe(label);
  // The way back must lose nothing: 27 splits into 2 crates and 3 pieces, and 2 × 12 + 3 is 27
  // again.
  expect(typedBaseQty(of, qtyByUomFromBase(of, qty))).toBe(qty);
});

it('finds tinned tomatoes by “tin” before what is sold in tins', () => {
  const tin = { id: 'tin', label: 'Tin', factor: 1 };
  const carton = { id: 'carton', label: 'Carton', factor: 12 };
  // Sardines match by their unit alone and stand first in the input, so the expected order has to
  // come from the ranking.
  const sold = [product('Sardines', [tin, carton]), product('Tin tomatoes', [carton])];
  expect(findStockProducts(sold, 'tin', (one) => one).map(({ name }) => name)).toEqual(['Tin tomatoes', 'Sardines']);
});

// The id "gone" matches no place, so that selection counts 2 of 3 and lists names instead of "All
// warehouses".
it.each([
  [[], 'None'],
  [['Depot', 'Floor', 'gone'], 'Floor, Depot'],
  [['Depot', 'Floor', 'Van'], 'All warehouses'],
])('calls the places %j %s', (ids, label) => expect(placeSelectionLabel(PLACES, ids)).toBe(label));

// The drafted place isn't among the eligible ones, so its line goes, along with its quantity. The
// Floor is preferred although the Depot comes first in the list.
it('starts an opening anew on the Floor when its drafted place has taken stock', () => {
  expect(openingDraftLines(MALT, PLACES, [{ key: 'a', placeId: 'taken', qtyByUom: { pc: 1 } }], 'init')).toEqual([
    { key: 'init-default', placeId: 'Floor', qtyByUom: { pc: 0, crate: 0 } },
  ]);
});

it('makes one transfer of its two sides, without the copy of one', () => {
  const side = (
    id: string,
    location_id: string,
    quantity_before: number,
    quantity_change: number,
    adjusted_by: string,
  ) => ({
    id,
    product_id: 'Malt',
    reference_type: 'transfer',
    reference_id: 'T',
    location_id,
    quantity_before,
    quantity_change,
    quantity_after: quantity_before + quantity_change,
    adjusted_by,
  });
  // The first row, 0 → 5, is the copy of the second, 7 → 12, at the same place. Without it two
  // lines remain, and the actor is the one who sent the goods from the Floor.
  const rows = [side('1', 'Depot', 0, 5, 'yaw'), side('2', 'Depot', 7, 5, 'yaw'), side('3', 'Floor', 9, -5, 'ama')];
  expect(documentsOfLedger(rows, new Map([['ama', 'Ama']]))).toMatchObject([
    {
      id: 'T',
      type: 'transfer',
      actor: 'Ama',
      fromPlaceId: 'Floor',
      toPlaceId: 'Depot',
      placeId: undefined,
      lines: [{ quantityAfter: 12 }, { qty: -5 }],
    },
  ]);
});

describe('a delivery', () => {
  const delivery = {
    supplierId: 's',
    placeId: 'Depot',
    lines: [line('Malt', { crate: 2 }), line(RICE.id, { kg: 2.5 })],
  };

  // The first total is 2 × 100.5 + 2.5 × 10 = 226. In the second case the loose piece has no cost,
  // so the whole Malt line is left out and 1 × 10 remains. Null means that goods are there but
  // none can be costed; a blank line gives 0.
  it.each([
    [[line('Malt', { crate: 2 }), line(RICE.id, { kg: 2.5 })], 226],
    [[line('Malt', { crate: 2, pc: 1 }), line(RICE.id, { kg: 1 })], 10],
    [[line('Malt', { pc: 1 })], null],
    [[line('Malt', { gone: 3 })], null],
    [[line('', {})], 0],
  ])('is worth what its wholly costed lines are: %#', (lines, total) =>
    expect(receiveGrandTotalGhs(lines, productsById)).toBe(total),
  );

  // Each case changes the valid delivery above. The first lacks both quantity and supplier, which
  // fixes that the quantity is reported first. A unit that is gone is refused even beside a valid
  // one, and a blank line after filled ones does no harm.
  it.each([
    [{ lines: [line('Malt', {})], supplierId: '' }, 'Add at least one qty.'],
    [{ supplierId: '' }, 'Supplier is required.'],
    [{ lines: [...delivery.lines, line('gone', { pc: 1 })] }, 'Pick a product.'],
    [{ placeId: 'gone' }, 'Pick Floor or a warehouse.'],
    [{ lines: [...delivery.lines, line('Malt', { crate: 2.5 })] }, TRANSFER_WHOLE_UNIT_MESSAGE],
    [{ lines: [...delivery.lines, line(RICE.id, { kg: Number.NaN })] }, 'Enter a valid quantity.'],
    [{ lines: [line('Malt', { gone: 5 })] }, 'A product’s units have changed. Enter its quantity again.'],
    [{ lines: [line('Malt', { gone: 5, pc: 2 })] }, 'A product’s units have changed. Enter its quantity again.'],
    [{ lines: [...delivery.lines, line('', {})] }, null],
  ])('is checked: %#', (change, problem) =>
    expect(firstReceiveError({ ...delivery, ...change }, productsById, PLACES)).toBe(problem),
  );

  it.each([true, false])(
    'is printed in the outlet’s currency, with costs only when they may be seen: %s',
    (showsCosts) => {
      const names = {
        productsById,
        locations: PLACES,
        suppliers: [{ id: 's', name: 'A & B', area: '' }],
        currencyCode: 'NGN',
        showsCosts,
      };
      const head = { reference: 'WB-1', receivedAtIso: '2026-03-05T10:00:00Z', receivedBy: 'Ama', storeName: 'Shop' };
      const receipt = buildReceiveReceiptFromLines(
        { ...delivery, id: '1', invoiceRef: 'WB-1', receivedAt: head.receivedAtIso, actor: 'Ama' },
        names,
      );
      const slip = buildReceiveStockPlain({ receipt, storeName: 'Shop' });
      const page = buildReceiveGrnHtml(buildGrnDoc(head, flattenReceiveLines(delivery, productsById), names));
      // Slip and page are built along different paths but must end in the same total, 226.00.
      // Without costs the pattern finds no amount, and the optional chain yields undefined.
      for (const paper of [slip, page]) {
        expect(paper).toContain('2.5 kg');
        // A receipt printer has no naira sign.
        expect(
          paper
            .match(/(₦|NGN\s)[\d.]+/g)
            ?.at(-1)
            ?.slice(-6),
        ).toBe(showsCosts ? '226.00' : undefined);
      }
      expect(slip).not.toContain('\x1b');
      expect(receiveSavedMessage(receipt)).toBe('Received WB-1 from A & B into Depot.');
    },
  );
});

/**
 * A step in the life of a line; a case lists its steps, and the test applies them in order.
 */
type Act = (line: DraftLine) => DraftLine;
const scan: Act = (one) => withScan(one, 'crate');
const pack =
  (uomId: string): Act =>
  (one) =>
    inOtherPack(one, uomId);
/**
 * Hands over both units as a form would: 0 unless the line already has a quantity, with the typed
 * one replaced.
 */
const type =
  (uomId: string, qty: number): Act =>
  (one) =>
    withTyped(one, { pc: 0, crate: 0, ...one.qtyByUom, [uomId]: qty }, uomId);

// A single scan is taken back when another pack is typed: crate 1 - 1 = 0, beside 5 pieces. Two
// scans stay as a count. Choosing another pack moves the scans along, so one crate becomes one
// piece and the next scan makes it 2, whereas typed crates stay crates.
it.each([
  ['one that was scanned', [scan], { crate: 1 }],
  ['what is typed in its place', [scan, type('crate', 1)], { crate: 1, pc: 0 }],
  ['what is typed for another pack', [scan, type('pc', 5)], { crate: 0, pc: 5 }],
  ['several scans, and what is typed beside them', [scan, scan, type('pc', 5)], { crate: 2, pc: 5 }],
  ['scans of the pack that is chosen', [scan, pack('pc'), scan], { crate: 0, pc: 2 }],
  ['what was typed, and not its pack’s scan', [scan, pack('pc'), type('pc', 5)], { crate: 0, pc: 5 }],
  ['what was typed for the pack before', [type('crate', 2), pack('pc'), type('pc', 5)], { crate: 2, pc: 5 }],
])('a line counts %s', (_, acts, quantities) => {
  const line = acts.reduce<DraftLine>((one, act) => act(one), emptyDraftLine('Malt'));
  expect(line.qtyByUom).toEqual(quantities);
});

it('goes on scanning in a pack that the product has, once the old one’s quantity was typed anew', () => {
  // The scanned pack isn't among the typed quantities, so the line forgets it. The next scan falls
  // back to the usual crate and makes 6 of 5.
  const typed = withTyped(withScan(emptyDraftLine('Malt'), 'gone'), { pc: 0, crate: 5 }, 'crate');
  expect(withScan(typed, 'crate').qtyByUom).toEqual({ pc: 0, crate: 6 });
});

it('leaves of a delivery what goes beyond the one that was posted, whatever its packs', () => {
  const flat = (productId: string, uomId: string, qty: number) => ({ productId, uomId, qty });
  const typed = [flat('Malt', 'crate', 3), flat('Malt', 'pc', 6), flat(RICE.id, 'kg', 1)];
  const posted = [flat('Malt', 'pc', 30), flat(RICE.id, 'kg', 2.5)];
  expect(compareWithPosted(typed, posted, productsById)).toEqual({ more: [['Malt', 12]], less: [[RICE.id, 1.5]] });
});

// The Depot holds 24 pieces. Two crates take exactly that and pass; one more piece on a second
// line is refused, since lines of the same product draw on the same stock.
it.each([
  [[line('Malt', { crate: 2 })], null],
  [
    [line('Malt', { crate: 2 }), line('Malt', { pc: 1 })],
    'Not enough qty in the source for that line (24 available). That is 2 Crates.',
  ],
  [[line('Malt', { crate: 1.5 })], TRANSFER_WHOLE_UNIT_MESSAGE],
  [[line('', {})], 'Add at least one qty.'],
])('checks a transfer: %#', (lines, problem) => {
  expect(
    firstTransferError(
      { fromPlaceId: 'Depot', toPlaceId: 'Floor', lines },
      productsById,
      new Map([['Malt', { Depot: 24 }]]),
    ),
  ).toBe(problem);
});

// The items carry a sent quantity in every case, so it is the status that decides what stays
// blank. The spaces and the capital in the first one mustn't matter.
it.each([
  [' Draft ', 2],
  ['shipped', 1],
  ['received', 0],
])('leaves a pen what a %s transfer hasn’t done yet', (status, blanks) => {
  const items = [{ product_id: 'Malt', quantity_ordered: '2', conversion_factor: 6, quantity_sent: 2 }];
  const page = buildTransferNoteHtml(transferNoteFromTransfer({ id: 'T', status, created_at: '', items }, 'Shop'));
  expect(page).toContain('2 × 6 (12 units)');
  expect(page.match(/<td class="num blank"/g) ?? []).toHaveLength(blanks);
});

// 7 / 24 is stored rounded as 0.2917, and 0.2917 × 24 gives 7.0008; the note must still say 7
// packets.
it('leaves the packets of a carton on the paper, not 0.2917 of it', () => {
  const packet = { product_id: 'Biscuits', selected_uom_name: 'Packet', conversion_factor: 1 / 24 };
  const items = [{ ...packet, quantity_ordered: 7, base_quantity_ordered: 0.2917, base_quantity_sent: 0.2917 }];
  const { lines } = transferNoteFromTransfer({ id: 'T', status: 'shipped', created_at: '', items }, 'Shop');
  expect(lines).toMatchObject([{ qtyLabel: '7 Packet', qtySent: 7, qtyReceived: null }]);
});

// Both shops begin with "Adom," so the part before the comma can't tell them apart. Seen from
// Makola the Floor needs its shop's name; seen from Osu it is their own.
it.each([
  ['Adom, Makola', 'Floor, Adom, Osu'],
  ['Adom, Osu', 'Floor'],
])('a transfer note of %s leads to the right shop', (storeName, toName) => {
  const ends = { source_location_name: 'Tema Warehouse', source_store_name: 'Adom, Makola' };
  const to = { destination_location_name: 'Floor', destination_store_name: 'Adom, Osu' };
  const note = transferNoteFromTransfer({ id: 'T', created_at: '', items: [], ...ends, ...to }, storeName);
  expect(note).toMatchObject({ fromName: 'Tema Warehouse', toName });
});
