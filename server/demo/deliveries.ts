import { receiveConsignment } from '../books/stock-documents';
import { Random } from './random';
import { DAY, type Shop, type Trade } from './trade';

const SUPPLIERS = [
  {
    name: 'Densu Beverages',
    address: 'Spintex Road, Accra',
    contact_name: 'Yaw Darko',
    brings: /water|star|juice|malt/i,
    daysAgo: [23, 9, 1],
  },
  {
    name: 'Harbour Foods Import',
    address: 'Community 1, Tema',
    contact_name: 'Efua Quansah',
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
  },
];
const LORRY_COMES_AT = 10 * 60 * 60_000;

/** The merchant's suppliers, and what their lorries brought to the warehouse lately. */
export function takeDeliveries({ store, write, setClock }: Trade, shop: Shop, today: Date): void {
  // Ids of its own, so that the rest of the demo stays as it is.
  const random = new Random(1202);
  const warehouse = store
    .all('inventory_locations')
    .find((place) => place.location_type === 'warehouse' && place.is_default);
  SUPPLIERS.forEach(({ brings, daysAgo, ...contact }, index) => {
    const supplier = { ...contact, id: random.id(), contact_phone: `+23330277010${index}`, is_active: true };
    write.put('suppliers', { ...supplier, merchant_id: shop.outlet.merchant_id });
    for (const days of daysAgo) {
      const at = new Date(today.getTime() - days * DAY + LORRY_COMES_AT);
      setClock(at);
      const goods = shop.products.filter(({ name, pack }) => pack && brings.test(name)).slice(0, 5);
      const items = goods.map(({ id, packId, pack, cost }) => {
        const [packs, size] = [random.between(4, 20), pack?.size ?? 1];
        return {
          product_id: id,
          uom_id: packId ?? null,
          conversion_factor: size,
          quantity_ordered: packs,
          base_quantity_ordered: packs * size,
          cost_per_unit: cost * size,
        };
      });
      const consignment = write.put('consignments', {
        id: random.id(),
        store_id: shop.outlet.id,
        supplier_id: supplier.id,
        vendor_name: supplier.name,
        reference_number: `WB-${random.between(2000, 9000)}`,
        expected_delivery_date: at.toISOString().slice(0, 10),
        destination_location_id: warehouse?.id,
        status: 'ordered',
        items,
        total_cost: items.reduce((sum, item) => sum + item.cost_per_unit * item.quantity_ordered, 0),
      });
      receiveConsignment(write, store, consignment, { by: shop.team.storekeeper, newId: random.id });
    }
  });
}
