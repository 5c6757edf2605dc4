/*
 * Builds the demo merchant's catalog: units first, then shelves as products first name them, then
 * the products with their images, selling units and pack prices. Units and shelves come before the
 * products because product rows refer to their ids. The Stocked values returned carry ids, costs
 * and pack prices on to the code that sells and delivers, and listProducts puts them on sale in an
 * outlet. Ids and costs are drawn from the one Random passed in, so adding or moving a draw shifts
 * those that follow.
 */
import { addImage } from '../books/catalog/images';
import { classifiedByName } from '../books/catalog/taxonomy';
import type { StoreRow } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { type DemoProduct, demoProducts, pictureFileOf } from './products';
import type { Random } from './random';

/** The merchant has begun with these: all others wait for their category. */
const SORTED_SHELVES = new Set(['Milk and dairy', 'Tinned fish and meat', 'Rice and grains']);

/** A product with the ids that its sales need. */
export interface Stocked extends DemoProduct {
  id: string;
  sku: string;
  barcode: string;
  /**
   * Cents for one base unit; a pack's cost is this times its size.
   */
  cost: number;
  /**
   * The base unit, which is Kilogram for weighed goods.
   */
  pieceId: string;
  /**
   * Set together with packPrice, and absent when the product has no pack.
   */
  packId?: string;
  packPrice?: number;
}

export function addCatalog(write: Writer, store: Store, random: Random, home: StoreRow): Stocked[] {
  const products = demoProducts();
  const units = addUnits(write, random, [
    'Piece',
    'Kilogram',
    ...products.flatMap((product) => product.pack?.unit ?? []),
  ]);
  const shelves = new Map<string, string>();
  return products.map((product, index) => {
    const shelfId = shelves.get(product.shelf) ?? random.id();
    // Must run before the shelf is remembered: shelves.size is then the number of earlier shelves,
    // so the first gets sort order 0 and the next 1.
    if (!shelves.has(product.shelf)) addShelf(write, shelfId, product.shelf, shelves.size, home);
    shelves.set(product.shelf, shelfId);
    return addProduct(write, random, product, index, { shelfId, units, home, store });
  });
}

export const abbreviationOf = (unit: string) => ({ Piece: 'pc', Kilogram: 'kg' })[unit] ?? unit.toLowerCase();
export const baseUnitOf = (product: DemoProduct) => (product.isWeighed ? 'Kilogram' : 'Piece');

function addUnits(write: Writer, random: Random, names: readonly string[]): Map<string, string> {
  const units = new Map<string, string>();
  // Several products share a pack unit, and the Set keeps that unit from being written twice.
  for (const name of new Set(names)) {
    const type = name === 'Kilogram' ? 'weight' : 'count';
    const unit = { id: random.id(), name, abbreviation: abbreviationOf(name), type };
    write.put('global_units', { ...unit, is_active: true, conversion_factor: 1, parent_id: null });
    units.set(name, unit.id);
  }
  return units;
}

function addShelf(write: Writer, id: string, name: string, order: number, home: StoreRow): void {
  write.put('product_categories', { id, store_id: home.id, name, sort_order: order, is_active: true });
}

export function addProduct(
  write: Writer,
  random: Random,
  product: DemoProduct,
  index: number,
  { shelfId, units, home, store }: { shelfId: string | null; units: Map<string, string>; home: StoreRow; store: Store },
): Stocked {
  const id = random.id();
  const pieceId = units.get(baseUnitOf(product)) ?? '';
  // Starts at 78 percent of the price and adds up to a tenth of it, for next() between 0 and 1: a
  // price of 1,000 costs from 780 to 880.
  const cost = Math.round(product.price * (0.78 + random.next() * 0.1));
  const letters = product.shelf
    .replace(/[^A-Za-z]/g, '')
    .slice(0, 3)
    .toUpperCase();
  // The first product, if it stands on the shelf Milk and dairy, becomes MIL-001. The running
  // index keeps codes of one shelf apart.
  const sku = `${letters}-${String(index + 1).padStart(3, '0')}`;
  // The steps of 7 keep the twelve digits distinct; index 0 gives 603100000011, to which ean13
  // adds a 4.
  const barcode = ean13(603_100_000_000 + index * 7 + 11);
  write.put('products', {
    id,
    store_id: home.id,
    merchant_id: home.merchant_id,
    catalog_id: home.catalog_id,
    shelf_label_id: shelfId,
    name: product.name,
    description: null,
    sku,
    barcode,
    price_cents: product.price,
    cost_cents: cost,
    low_stock_threshold: 10,
    base_uom_id: pieceId,
    tracking_type: 'none',
    tax_exempt: product.isTaxExempt,
    classification_status: 'pending',
    ...(SORTED_SHELVES.has(product.shelf) && classifiedByName(product.name, 'provisions', store.now())),
    is_active: true,
  });
  // Without a host, as the server can't know by which name a device reaches it.
  const address = `/media/demo/${pictureFileOf(product.family)}`;
  addImage(write, store, { id: random.id(), product_id: id, image_url: address, image_thumbnail_url: address });
  const stacked = { ...product, id, sku, barcode, cost, pieceId };
  addUnit(write, random, stacked, { unitId: pieceId, size: 1, price: product.price });
  if (!product.pack) return stacked;

  const packId = units.get(product.pack.unit) ?? '';
  // A pack costs 6 percent less than its pieces: 12 at 255 cents make 3,060, then 2,876.4, rounded
  // to 2,880.
  const packPrice = roundPrice(product.price * product.pack.size * 0.94);
  addUnit(write, random, stacked, { unitId: packId, size: product.pack.size, price: packPrice });
  // From five packs on, a further 3 percent comes off: 2,880 becomes 2,793.6 and is rounded to
  // 2,790.
  write.put('product_price_tiers', {
    id: random.id(),
    product_id: id,
    uom_id: packId,
    store_id: null,
    price_book_id: null,
    min_quantity: 5,
    max_quantity: null,
    unit_price_cents: roundPrice(packPrice * 0.97),
    channel: 'both',
    display_order: 0,
  });
  return { ...stacked, packId, packPrice };
}

function addUnit(
  write: Writer,
  random: Random,
  product: Stocked,
  unit: { unitId: string; size: number; price: number },
): void {
  // Size 1 marks the base unit, which is the default for selling. Goods with a pack are bought by
  // the pack, so their base unit can't be bought; without a pack the base unit is both bought and
  // sold.
  const isBase = unit.size === 1;
  write.put('product_uom_stacks', {
    id: random.id(),
    product_id: product.id,
    uom_id: unit.unitId,
    conversion_factor: unit.size,
    display_name: null,
    display_order: isBase ? 0 : 1,
    allow_buying: !isBase || !product.pack,
    allow_selling: true,
    is_default_buy: isBase === !product.pack,
    is_default_sell: isBase,
    is_default_pos: isBase,
    is_default_marketplace: isBase,
    buy_cost_cents: product.cost * unit.size,
    sell_price_cents: unit.price,
    marketplace_enabled: true,
    pos_enabled: true,
    warehouse_enabled: true,
    is_fractional: product.isWeighed,
    min_sell_quantity: (isBase && product.least) || null,
  });
}

/** To ten pesewas, as prices are written on cartons. */
const roundPrice = (cents: number) => Math.round(cents / 10) * 10;

/** Twelve digits and the one that proves them. */
export function ean13(first12: number): string {
  const digits = String(first12).padStart(12, '0');
  // Weights alternate 1 and 3 from the left. For 603100000011 the sum is 16, and 4 more reach the
  // next multiple of ten.
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0);
  // The outer remainder turns a 10 into 0 when the sum already ends in 0, so that one digit is
  // added, not two.
  return digits + String((10 - (sum % 10)) % 10);
}

/** The corner shop takes what sells by the piece; the wholesale shop has everything. */
export function listProducts(write: Writer, outlet: StoreRow, products: readonly Stocked[]): void {
  for (const product of products) {
    write.put('store_products', { store_id: outlet.id, product_id: product.id, is_active: true, price_cents: null });
  }
}
