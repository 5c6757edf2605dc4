/*
 * Writes two extra price books with their sell options, and a few price corrections already marked
 * as replaced. Both functions work from the outlet and products in Shop, so these must be filled
 * beforehand. Each book is stored before its options because they carry its id.
 */
import { calendarYmd } from '../../src/lib/dates/calendar-date';
import { DAY, type Shop, type Trade } from './trade';

/**
 * Rounds to whole tens of cents: 2400 at 94 percent is 225.6 tens, so 226 and a price of 2260.
 */
const share = (cents: number, percent: number) => Math.round((cents * percent) / 1000) * 10;

/** Beside the co-op's: one that no partner has yet, and one whose time is over. */
export function addPriceBooks({ store, write, random }: Trade, { outlet, products }: Shop): void {
  const day = (offset: number) => calendarYmd(new Date(store.now().getTime() + offset * DAY));
  const books = [
    { name: 'Hotel rates', valid_from: day(-20), valid_to: null, shelf: /^(Drinks|Water|Rice)/, percent: 94 },
    { name: 'Harvest fair', valid_from: day(-60), valid_to: day(-30), shelf: /^(Rice|Tomato)/, percent: 90 },
  ];
  for (const { shelf, percent, ...fields } of books) {
    const of = { merchant_id: outlet.merchant_id, catalog_id: outlet.catalog_id, is_active: true };
    const { id } = write.put('price_books', { id: random.id(), ...of, ...fields });
    for (const product of products.filter((one) => shelf.test(one.shelf))) {
      const price = {
        product_id: product.id,
        uom_id: product.pieceId,
        sell_price_cents: share(product.price, percent),
      };
      write.put('price_book_sell_options', { id: random.id(), price_book_id: id, ...price });
    }
  }
}

/** Prices that were once typed for a pack, and gave way to the piece's. */
export function correctOldPrices({ write, random }: Trade, { outlet, products }: Shop): void {
  const packed = products.filter(({ name }) => /^(Kola Star 500|Akoma milk powder 400)/.test(name));
  // The position follows the order of products, not of the names in the pattern: the first match
  // gets 12 times its price and the outlet kind, a later one 6 times and no outlet.
  for (const [at, product] of packed.entries()) {
    write.put('price_corrections', {
      id: random.id(),
      merchant_id: outlet.merchant_id,
      product_id: product.id,
      uom_id: product.pieceId,
      old_price_cents: product.price * (at === 0 ? 12 : 6),
      kind: at === 0 ? 'outlet_price' : 'product_price',
      outlet_id: at === 0 ? outlet.id : null,
      status: 'replaced',
    });
  }
}
