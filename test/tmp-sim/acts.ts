/*
 * Draws the next thing a person does at a till from the seeded random numbers. Apart from the name
 * of an added customer, all values are fixed when the act is chosen, so the title, the record and
 * what `run` hands to the till agree. Acts that create something carry a record with the new id
 * and any stock it moves, against which the server is checked at the end.
 */
import type { Till } from './device';
import type { Random } from './random';
import { products, type Shop } from './shop';

/** Something a person does at a till. */
export interface Act {
  title: string;
  run: (till: Till) => Promise<void>;
  /** The new record, when it makes one; whoever sees it recorded relies on it. */
  record?: NewRecord;
}

export interface NewRecord {
  table: 'sales' | 'inventory_adjustments' | 'credit_transactions' | 'customers';
  id: string;
  /** How it moves the stock, by product. */
  stock?: readonly (readonly [productId: string, change: number])[];
}

const productIds = products.map(({ id }) => id);
const NAMES = ['Abena', 'Yaw', 'Efua', 'Kojo', 'Akosua', 'Kwame'];

/**
 * Id, product and customer are drawn before the kind, whether the act needs them or not. With an
 * empty `customerIds` the pick throws, even for a sale without a customer.
 */
export function chooseAct(shop: Shop, customerIds: readonly string[], random: Random): Act {
  const id = random.uuid();
  const productId = random.pick(productIds);
  const customerId = random.pick(customerIds);
  // The weights add up to 24, so 10 of 24 acts are sales.
  const kind = random.weighted({ sell: 10, adjust: 3, credit: 3, edit: 4, add: 2, rename: 2 });
  switch (kind) {
    case 'sell': {
      const bought = random.chance(0.3) ? productIds.slice(0, 2) : [productId];
      const lines = bought.map((product) => ({ productId: product, quantity: random.between(1, 4) }));
      const isOnAccount = random.chance(0.3);
      // A sale on account must have somebody who owes the money; of the others, three in ten name
      // a customer.
      const sale = { id, lines, isOnAccount, customerId: isOnAccount || random.chance(0.3) ? customerId : null };
      // Sold goods leave the stock: a quantity of 3 is recorded as -3.
      const stock = lines.map((line) => [line.productId, -line.quantity] as const);
      return { title: `sells ${id}`, run: (till) => till.sell(sale), record: { table: 'sales', id, stock } };
    }
    case 'adjust': {
      const change = random.pick([-3, -1, 2, 12]);
      const record = { table: 'inventory_adjustments', id, stock: [[productId, change]] } as const;
      const run = (till: Till) => till.adjustStock({ id, productId, change, reason: 'Counted' });
      return { title: `adjusts ${productId} by ${change}`, run, record };
    }
    case 'credit': {
      const cents = random.pick([-5000, -1200, 700, 2500]);
      const run = (till: Till) => till.enterCredit({ id, customerId, cents });
      return { title: `enters ${cents} for ${customerId}`, run, record: { table: 'credit_transactions', id } };
    }
    case 'edit': {
      const name = `${random.pick(NAMES)} ${random.between(1, 99)}`;
      const fields = random.pick([{ name }, { town: random.pick(['Accra', 'Tema']) }, { notes: `Note of ${name}` }]);
      const run = (till: Till) => till.editCustomer({ id: customerId, fields });
      return { title: `edits ${customerId}: ${JSON.stringify(fields)}`, run };
    }
    case 'add': {
      // There are only three numbers to draw from, so several tills can add a customer with the
      // same phone, each under an id of its own.
      const phone = `+2332400002${random.between(10, 12)}`;
      const run = (till: Till) => till.addCustomer({ id, name: random.pick(NAMES), phone });
      return { title: `adds ${id} with ${phone}`, run, record: { table: 'customers', id } };
    }
    case 'rename': {
      const shelfId = random.pick(shop.shelfIds);
      const name = `Shelf ${random.between(1, 99)}`;
      // Like an edit, this makes no new row and so has no record; it is checked only by comparing
      // the tables.
      return { title: `renames ${shelfId} to ${name}`, run: (till) => till.renameShelf(shelfId, name) };
    }
  }
}
