import type { StoreRow } from '../data/rows';
import type { Writer } from '../data/store';
import { type DemoProduct, demoProducts } from './products';
import type { Random } from './random';

/** A product with the ids that its sales need. */
export interface Stocked extends DemoProduct {
  id: string;
  sku: string;
  barcode: string;
  cost: number;
  pieceId: string;
  packId?: string;
  packPrice?: number;
}

export function addCatalog(write: Writer, random: Random, home: StoreRow): Stocked[] {
  const products = demoProducts();
  const units = addUnits(write, random, ['Piece', ...products.flatMap((product) => product.pack?.unit ?? [])]);
  const shelves = new Map<string, string>();
  return products.map((product, index) => {
    const shelfId = shelves.get(product.shelf) ?? random.id();
    if (!shelves.has(product.shelf)) addShelf(write, shelfId, product.shelf, shelves.size, home);
    shelves.set(product.shelf, shelfId);
    return addProduct(write, random, product, index, { shelfId, units, home });
  });
}

function addUnits(write: Writer, random: Random, names: readonly string[]): Map<string, string> {
  const units = new Map<string, string>();
  for (const name of new Set(names)) {
    const unit = { id: random.id(), name, abbreviation: name === 'Piece' ? 'pc' : name.toLowerCase(), type: 'count' };
    write.put('global_units', { ...unit, is_active: true, conversion_factor: 1, parent_id: null });
    units.set(name, unit.id);
  }
  return units;
}

function addShelf(write: Writer, id: string, name: string, order: number, home: StoreRow): void {
  write.put('product_categories', { id, store_id: home.id, name, sort_order: order, is_active: true });
}

function addProduct(
  write: Writer,
  random: Random,
  product: DemoProduct,
  index: number,
  { shelfId, units, home }: { shelfId: string; units: Map<string, string>; home: StoreRow },
): Stocked {
  const id = random.id();
  const pieceId = units.get('Piece') ?? '';
  const cost = Math.round(product.price * (0.78 + random.next() * 0.1));
  const letters = product.shelf
    .replace(/[^A-Za-z]/g, '')
    .slice(0, 3)
    .toUpperCase();
  const sku = `${letters}-${String(index + 1).padStart(3, '0')}`;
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
    tax_exempt: false,
    classification_status: 'pending',
    is_active: true,
  });
  const stacked = { ...product, id, sku, barcode, cost, pieceId };
  addUnit(write, random, stacked, { unitId: pieceId, size: 1, price: product.price });
  if (!product.pack) return stacked;

  const packId = units.get(product.pack.unit) ?? '';
  const packPrice = roundPrice(product.price * product.pack.size * 0.94);
  addUnit(write, random, stacked, { unitId: packId, size: product.pack.size, price: packPrice });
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
    is_fractional: false,
  });
}

/** To ten pesewas, as prices are written on cartons. */
const roundPrice = (cents: number) => Math.round(cents / 10) * 10;

/** Twelve digits and the one that proves them. */
export function ean13(first12: number): string {
  const digits = String(first12).padStart(12, '0');
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 === 0 ? 1 : 3), 0);
  return digits + String((10 - (sum % 10)) % 10);
}

/** The corner shop takes what sells by the piece; the wholesale shop has everything. */
export function listProducts(write: Writer, outlet: StoreRow, products: readonly Stocked[]): void {
  for (const product of products) {
    write.put('store_products', { store_id: outlet.id, product_id: product.id, is_active: true, price_cents: null });
  }
}
