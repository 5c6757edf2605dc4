import { addCatalog } from '../books/catalog/catalogs';
import type { StoreRow } from '../data/rows';
import { addProduct } from './catalog';
import type { Trade } from './trade';

/** Large packs for kitchens: the family that they belong to, the size, and the price in cedis. */
const PACKS: readonly [family: string, size: string, price: number][] = [
  ['Adom jasmine rice', '50 kg', 1010],
  ['Savanna brown rice', '25 kg', 470],
  ['Sunhill vegetable oil', '20 l', 640],
  ['Red palm oil', '20 l', 575],
  ['Nkunim tomato paste', '4.5 kg', 152],
  ['Creamy Day mayonnaise', '5 l', 310],
  ['Creamy Day ketchup', '5 kg', 265],
  ['Volta Fire hot pepper sauce', '5 l', 290],
  ['Golden Sheaf flour', '25 kg', 325],
  // Somebody still has to price it.
  ['Kwahu margarine', '15 kg', 0],
];
/** Behind the SKUs and barcodes of the main catalogue. */
const FIRST_NUMBER = 900;

/** What a planned shop for caterers will sell. Until then no outlet does. */
export function addCateringCatalog({ store, write, random }: Trade, home: StoreRow): void {
  const catalog = addCatalog(write, { merchantId: home.merchant_id, name: 'Catering packs', code: 'CATER' }, random.id);
  const units = new Map(store.all('global_units').map((unit) => [String(unit.name), String(unit.id)]));
  PACKS.forEach(([family, size, price], index) => {
    const product = { shelf: 'Catering', name: `${family} ${size}`, family, isWeighed: false, isTaxExempt: false };
    const place = { shelfId: null, units, home: { ...home, catalog_id: catalog.id }, store };
    addProduct(write, random, { ...product, price: price * 100 }, FIRST_NUMBER + index, place);
  });
}
