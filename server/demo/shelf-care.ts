/*
 * Adds stock oddities to an outlet that already has products: goods set aside, expiry dates, a
 * product without stock and one held in fractions of a carton. tendShelves hands the same Shop and
 * one private Random to four steps in turn. Stock changes go through moveStock as signed
 * quantities, while product and unit rows are written directly. A step that finds no suitable
 * product skips its work without an error.
 */
import { roundBaseQuantity } from '../../src/lib/quantities/base';
import { balanceAt, floorOf, isolationOf, moveStock } from '../books/stock/stock';
import { ean13 } from './catalog';
import { Random } from './random';
import { DAY, type Shop, type Trade } from './trade';

// What a storekeeper finds on a walk along the shelves: damage, dates that run out, a product that has never come in.

interface Isolated {
  name: RegExp;
  quantity: number;
  why: 'damage' | 'expiry';
  notes: string;
  /** Where it went since. Else it still waits. */
  end?: 'written off' | 'released';
}

/**
 * Entries run from top to bottom, and the floor balance is read again for each, so both flour
 * entries draw on the same product's stock.
 */
const ISOLATED: Isolated[] = [
  { name: /^Blue Anchor sardines in oil/i, quantity: 9, why: 'damage', notes: 'Dented tins' },
  { name: /^Hilltop yoghurt/i, quantity: 4, why: 'expiry', notes: 'Past its date' },
  { name: /^Golden Sheaf flour/i, quantity: 2, why: 'damage', notes: 'Wet in the rain' },
  { name: /^Golden Sheaf flour/i, quantity: 3, why: 'damage', notes: 'Torn bags', end: 'written off' },
  { name: /^Blue Anchor sardines in oil/i, quantity: 5, why: 'damage', notes: 'Labels came off', end: 'released' },
];
const DAYS_LEFT = [
  { name: /^Hilltop yoghurt/i, days: -2, kind: 'use_by' },
  { name: /^Butter bread/i, days: 3, kind: 'best_before' },
  { name: /^Hilltop butter/i, days: 21, kind: 'best_before' },
  { name: /^First Spoon baby milk/i, days: 240, kind: 'use_by' },
];
const NEVER_STOCKED = 'Zomi palm oil 1 l';
/** Kept by the carton and sold by the packet, so that its stock is no whole number. */
const BROKEN_DOWN = { name: 'Ohene digestive biscuits', packets: 24, left: 7, cost: 9_600, price: 500 };

export function tendShelves(trade: Trade, shop: Shop): void {
  // Ids of its own, so that the rest of the demo stays as it is.
  const own = { ...trade, random: new Random(22) };
  // The steps share one sequence of ids, so reordering them or adding a draw changes the ids that
  // follow.
  isolateGoods(own, shop);
  dateGoods(own, shop);
  addNeverStocked(own, shop);
  addBrokenDown(own, shop);
}

function isolateGoods({ store, write, random }: Trade, shop: Shop): void {
  const storeId = shop.outlet.id;
  for (const { name, quantity, why, notes, end } of ISOLATED) {
    const productId = shop.products.find((product) => name.test(product.name))?.id;
    // With too little on the floor the whole entry is skipped; nothing is set aside in part.
    if (!productId || balanceAt(store, storeId, productId, floorOf(store, storeId) ?? '') < quantity) continue;
    // A function rather than an object, because each movement needs an id of its own.
    const goods = (what: string) => ({
      id: random.id(),
      storeId,
      productId,
      by: shop.team.storekeeper,
      reason: `${what} (${why}): ${notes}`,
    });
    // This movement and the next cancel out: nine tins leave the floor and nine arrive in
    // isolation, so the outlet's total stays the same.
    moveStock(write, store, { ...goods('Floor removal'), type: 'damage', change: -quantity });
    const locationId = isolationOf(store, storeId);
    moveStock(write, store, { ...goods('Isolated from floor'), type: 'received', change: quantity, locationId });
    if (!end) continue;
    // A write-off only takes goods out of isolation, so the total falls by 3 for the torn bags. A
    // release adds a second movement without locationId, as in the floor removal, and the total is
    // unchanged.
    const type = end === 'released' ? 'correction' : 'damage';
    const reason = end === 'released' ? 'Released from isolation' : 'Written off';
    moveStock(write, store, { ...goods(reason), type, change: -quantity, locationId });
    if (end === 'released') moveStock(write, store, { ...goods(reason), type, change: quantity });
  }
}

function dateGoods({ store, write }: Trade, shop: Shop): void {
  for (const { name, days, kind } of DAYS_LEFT) {
    const expires_on = new Date(store.now().getTime() + days * DAY).toISOString().slice(0, 10);
    // Only the first match gets a date, so other sizes of the same family keep theirs.
    const product = shop.products.find((candidate) => name.test(candidate.name));
    if (product) write.put('products', { id: product.id, expires_on, expiry_kind: kind });
  }
}

function addNeverStocked({ store, write, random }: Trade, shop: Shop): void {
  const likeId = shop.products.find(({ name }) => name.startsWith('Red palm oil'))?.id;
  const like = likeId && store.get('products', likeId);
  if (!like) return;
  const id = random.id();
  const { version: _, ...columns } = like;
  write.put('products', { ...columns, id, name: NEVER_STOCKED, sku: 'COO-900', barcode: ean13(603_100_090_000) });
  // Units hang on the product id, so the new product needs its own copy of each. No movement
  // follows, which is what leaves it without stock.
  for (const { version: _, ...unit } of store.all('product_uom_stacks').filter((row) => row.product_id === likeId)) {
    write.put('product_uom_stacks', { ...unit, id: random.id(), product_id: id });
  }
  write.put('store_products', { store_id: shop.outlet.id, product_id: id, is_active: true, price_cents: null });
}

function addBrokenDown({ store, write, random }: Trade, shop: Shop): void {
  // The first product packed in cartons will do: it lends its columns, its carton unit and its
  // piece row as a template.
  const like = shop.products.find(({ pack }) => pack?.unit === 'Carton');
  if (!like?.packId) return;
  const product = store.get('products', like.id);
  const units = store.ofProduct('product_uom_stacks', like.id);
  const piece = units.find(({ uom_id }) => uom_id === like.pieceId);
  if (!product || !piece) return;
  const { name, packets, left, cost, price } = BROKEN_DOWN;
  const packet = { id: random.id(), name: 'Packet', abbreviation: 'pkt', type: 'count' };
  write.put('global_units', { ...packet, is_active: true, conversion_factor: 1, parent_id: null });
  // The carton becomes the base unit, so cost, price and stock are all expressed per carton.
  const [id, base_uom_id] = [random.id(), like.packId];
  const { version: _, ...columns } = product;
  const sku = 'BIS-900';
  const priceOfCarton = packets * price;
  write.put('products', {
    ...{ ...columns, id, name, sku, barcode: ean13(603_100_090_001), base_uom_id },
    ...{ cost_cents: cost, price_cents: priceOfCarton, low_stock_threshold: 1 },
  });
  const { version: _unit, ...unit } = piece;
  const [buy_cost_cents, sell_price_cents] = [cost, priceOfCarton];
  write.put('product_uom_stacks', {
    ...{ ...unit, id: random.id(), product_id: id, uom_id: base_uom_id, buy_cost_cents, sell_price_cents },
    ...{ is_default_sell: false, is_default_pos: false, is_default_marketplace: false, is_default_buy: true },
    allow_buying: true,
  });
  // One packet is 1/24 of a carton, costs 9600 / 24 = 400 and sells for 500; a whole carton sells
  // for 24 * 500 = 12000.
  write.put('product_uom_stacks', {
    ...{
      ...unit,
      id: random.id(),
      product_id: id,
      uom_id: packet.id,
      conversion_factor: 1 / packets,
      display_order: 1,
    },
    ...{ buy_cost_cents: cost / packets, sell_price_cents: price, allow_buying: false, is_default_buy: false },
  });
  write.put('store_products', { store_id: shop.outlet.id, product_id: id, is_active: true, price_cents: null });
  // Seven packets are 7 / 24, about 0.29 of a carton, rounded by the shared helper before the
  // movement is recorded.
  const change = roundBaseQuantity(left / packets);
  const goods = { storeId: shop.outlet.id, productId: id, by: shop.team.storekeeper };
  moveStock(write, store, { ...goods, id: random.id(), type: 'received', change, reason: 'Opening stock' });
}
