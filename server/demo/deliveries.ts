/*
 * Writes the merchant's suppliers with their past deliveries, then leaves one delivery and two
 * transfers unfinished for the storekeeper. A delivery is written as an ordered consignment and
 * then received, which needs the clock set to its arrival. takeDeliveries has to run before
 * leaveUnderWay, which looks up a supplier that it wrote. Both use a Random with a fixed seed, and
 * packsOf gives consignments and transfers the same item columns. Neither puts the clock back
 * afterwards.
 */
import { setServedOutlets } from '../books/stock/serving';
import { floorOf } from '../books/stock/stock';
import { receiveConsignment, shipTransfer } from '../books/stock/stock-documents';
import type { Row } from '../data/rows';
import type { Writer } from '../data/store';
import type { Stocked } from './catalog';
import { Random } from './random';
import { DAY, type Shop, type Trade } from './trade';

/**
 * The pattern in brings is tested against product names to choose the goods, and daysAgo has one
 * entry per past delivery. An empty list gives a supplier without deliveries.
 */
const SUPPLIERS = [
  {
    name: 'Densu Beverages',
    address: 'Spintex Road, Accra',
    contact_name: 'Yaw Darko',
    contact_email: 'orders@densu.example',
    description: 'Pays back empty crates',
    brings: /water|star|juice|malt/i,
    daysAgo: [23, 9, 1],
  },
  {
    name: 'Harbour Foods Import',
    address: 'Community 1, Tema',
    contact_name: 'Efua Quansah',
    contact_email: 'efua@harbourfoods.example',
    description: 'Net 30',
    brings: /sardines|mackerel|tomato|rice/i,
    daysAgo: [16, 4],
  },
  {
    name: 'Kaneshie Home Care',
    address: 'North Industrial Area, Accra',
    contact_name: 'Issah Mumuni',
    brings: /soap|powder|bleach|toilet/i,
    daysAgo: [6],
  },
  {
    name: 'Volta Grains Cooperative',
    address: 'Ho, Volta Region',
    contact_name: 'Dzifa Agbeko',
    brings: /gari|flour/i,
    daysAgo: [],
    // The other shop bakes nothing.
    isForHomeOnly: true,
  },
  {
    name: 'Nkawkaw Candles',
    address: 'Nkawkaw, Eastern Region',
    contact_name: 'Kojo Frimpong',
    brings: /candle/i,
    daysAgo: [],
    // Closed down.
    is_active: false,
  },
];
/** The one that has come this morning and waits to be posted. */
const WAITING = 'Harbour Foods Import';
const LORRY_COMES_AT = 10 * 60 * 60_000;

/** The merchant's suppliers, and what their lorries brought to the warehouse lately. */
export function takeDeliveries({ store, write, setClock }: Trade, shop: Shop, today: Date): void {
  // Ids of its own, so that the rest of the demo stays as it is.
  const random = new Random(1202);
  const warehouse = store
    .all('inventory_locations')
    .find((place) => place.location_type === 'warehouse' && place.is_default);
  // Deliveries go supplier by supplier, not by date, so the clock jumps back and forth: Densu ends
  // one day ago, and Harbour then starts 16 days ago.
  SUPPLIERS.forEach(({ brings, daysAgo, isForHomeOnly, ...contact }, index) => {
    // The default comes before the contact, so that an is_active of false in the list wins over
    // it.
    const supplier = { is_active: true, ...contact, id: random.id(), contact_phone: `+23330277010${index}` };
    write.put('suppliers', { ...supplier, merchant_id: shop.outlet.merchant_id });
    // Suppliers without this mark get no such limit here.
    if (isForHomeOnly) setServedOutlets(store, 'supplier', supplier.id, [shop.outlet.id]);
    for (const days of daysAgo) {
      const at = new Date(today.getTime() - days * DAY + LORRY_COMES_AT);
      setClock(at);
      // Loose goods are skipped because lorries bring packs, and five products at most go on one
      // consignment.
      const goods = shop.products.filter(({ name, pack }) => pack && brings.test(name)).slice(0, 5);
      const consignment = writeDelivery(write, random, { shop, supplier, goods, warehouse, at });
      // Receives the row just written, which still has the status ordered; leaveUnderWay omits
      // this step for the delivery that waits.
      receiveConsignment(write, store, consignment, { by: shop.team.storekeeper, newId: random.id });
    }
  });
}

interface Delivery {
  shop: Shop;
  supplier: { id: string; name: string };
  goods: readonly Stocked[];
  warehouse: Row | undefined;
  at: Date;
}

function writeDelivery(write: Writer, random: Random, { shop, supplier, goods, warehouse, at }: Delivery): Row {
  const items = goods.map((product) => {
    const { quantity_ordered, ...item } = packsOf(product, random.between(4, 20));
    // Products hold their cost per piece, while the quantity counts packs: 500 cents a piece in
    // packs of 12 makes 6,000 per unit.
    return { ...item, quantity_ordered, cost_per_unit: product.cost * item.conversion_factor };
  });
  return write.put('consignments', {
    id: random.id(),
    store_id: shop.outlet.id,
    supplier_id: supplier.id,
    vendor_name: supplier.name,
    reference_number: `WB-${random.between(2000, 9000)}`,
    expected_delivery_date: at.toISOString().slice(0, 10),
    destination_location_id: warehouse?.id,
    status: 'ordered',
    items,
  });
}

/**
 * Quantities are kept both in packs and in base units: 6 packs of 12 give 6 ordered and 72 in base
 * quantity. Without a pack the size is 1 and the two are equal.
 */
function packsOf({ id, name, sku, pieceId, packId, pack }: Stocked, packs: number) {
  const size = pack?.size ?? 1;
  return {
    product_id: id,
    product_name: name,
    sku,
    uom_id: packId ?? pieceId,
    selected_uom_name: pack?.unit ?? 'Piece',
    conversion_factor: size,
    quantity_ordered: packs,
    base_quantity_ordered: packs * size,
  };
}

/** What the storekeeper has begun: a delivery to post, and goods for the other shop, of which some have left. */
export function leaveUnderWay(
  { store, write, setClock }: Trade,
  [main, small]: readonly [Shop, Shop],
  now: Date,
): void {
  const random = new Random(2503);
  const warehouse = store
    .all('inventory_locations')
    .find((place) => place.location_type === 'warehouse' && place.is_default);
  const supplier = store.all('suppliers').find(({ name }) => name === WAITING);
  const floorId = floorOf(store, small.outlet.id);
  const packed = small.products.filter(({ pack }) => pack);
  // Does nothing at all unless the warehouse, the supplier and the small shop's floor are found,
  // as the rows below need their ids.
  if (!warehouse || !supplier || !floorId) return;

  // The work was begun 40 minutes before now, though the delivery's expected date is still that of
  // now.
  setClock(new Date(now.getTime() - 40 * 60_000));
  const from = { id: String(supplier.id), name: WAITING };
  // Positions 3 to 6 of the packed goods; the transfers below begin at 10 and so never share a
  // product with this delivery.
  writeDelivery(write, random, { shop: main, supplier: from, goods: packed.slice(3, 7), warehouse, at: now });
  // The first transfer takes positions 10 to 12 and the second 14 to 16, so they have no product
  // in common. A shorter list leaves them with fewer items.
  for (const [index, notes] of ['For the weekend', 'Needed before Friday'].entries()) {
    const transfer = write.put('stock_transfers', {
      id: random.id(),
      store_id: main.outlet.id,
      destination_store_id: small.outlet.id,
      reference_number: `TR-000${index + 1}`,
      source_location_id: warehouse.id,
      source_location_name: warehouse.name,
      destination_location_id: floorId,
      destination_location_name: 'Floor',
      notes,
      status: 'pending',
      items: packed.slice(10 + index * 4, 13 + index * 4).map((product) => packsOf(product, random.between(2, 4))),
      created_by: main.team.storekeeper,
    });
    // The second transfer keeps the status pending, so that there is one shipped and one still to
    // ship.
    if (index === 0) shipTransfer(write, store, transfer, { by: main.team.storekeeper, newId: random.id });
  }
}
