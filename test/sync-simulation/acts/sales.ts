/*
 * Makes sales and the two ways to undo them, and works out how each moved the stock. Goods sold
 * count as negative changes, goods that come back as positive ones. A sale takes its changes from
 * the lines it was asked for, while voids and returns read them from the till's stored items. All
 * three ask placeOf where the goods left or came back, and give null when nothing was recorded.
 */
import { products } from '../shop';
import { type Act, finding, placeOf, type Scene } from './act';

export function sell({ random, mark, productId, customerId: knownCustomerId }: Scene): Act {
  const sold = random.chance(0.3) ? products.slice(0, 2).map(({ id }) => id) : [productId];
  const lines = sold.map((id) => ({ productId: id, quantity: random.between(1, 4) }));
  const tender = random.weighted({ cash: 6, on_account: 3, 'half in cash': 1 });
  // Whatever isn't paid wholly in cash needs a customer to owe the rest. A cash sale names one
  // only now and then.
  const customerId = tender !== 'cash' || random.chance(0.3) ? knownCustomerId : null;
  const isOnVisit = random.chance(0.5);
  return {
    title: `sells ${mark}, ${tender}, to ${customerId}`,
    run: (till) => till.sell({ mark, lines, customerId, tender, isOnVisit }),
    async find(till) {
      const sale = await finding('sales', 'notes = ?', [mark])(till);
      if (!sale) return null;
      const place = await placeOf(till, sale.id);
      // A line of 3 gives a change of -3. All lines of the sale share one place, and undefined
      // means the floor.
      return { ...sale, stock: lines.map(({ productId, quantity }) => ({ productId, change: -quantity, place })) };
    },
  };
}

/** Each sale is undone in one way only: a void that loses against another till's return is for a person to review. */
export const undo = (scene: Scene): Act => (scene.id < '6' ? voidSale(scene) : takeBack(scene));

function voidSale({ id }: Scene): Act {
  return {
    title: `voids ${id}`,
    run: (till) => till.voidSale(id),
    async find(till) {
      const lines = await till.read(
        `SELECT product_id, base_quantity FROM transaction_items JOIN transactions sale ON sale.id = transaction_id
         WHERE sale.id = ? AND payment_status = 'voided'`,
        [id],
      );
      const place = await placeOf(till, id);
      const stock = lines.map((line) => ({
        productId: String(line.product_id),
        change: Number(line.base_quantity),
        place,
      }));
      // The query gives lines only once the sale is voided, so an empty list means that the void
      // didn't happen.
      return stock.length > 0 ? { table: 'sales', id, stock, isVoid: true } : null;
    },
  };
}

/**
 * The mark serves as the id of the return, which has its own items, apart from those of the sale
 * it refers to.
 */
export function takeBack({ mark: id, id: saleId }: Scene): Act {
  return {
    title: `takes back goods of ${saleId} (${id})`,
    run: (till) => till.takeBack(id, saleId),
    async find(till) {
      const lines = await till.read('SELECT * FROM transaction_items WHERE transaction_id = ?', [id]);
      const place = await placeOf(till, id);
      // The sign is turned round, unlike in voidSale: an item stored as -2 gives a change of 2.
      const stock = lines.map((line) => ({
        productId: String(line.product_id),
        change: -Number(line.base_quantity),
        place,
      }));
      return stock.length > 0 ? { table: 'sales', id, stock, returnOf: saleId } : null;
    },
  };
}
