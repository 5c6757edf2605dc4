import type { Till } from './device';
import type { Random } from './random';
import { products, type Shop } from './shop';
import type { Share } from './till-writes';

/** Something a person does at a till. */
export interface Act {
  title: string;
  run: (till: Till) => Promise<void>;
  entry?: Entry;
}

/** What somebody saw recorded, and the shop relies on from then on. */
export interface Entry {
  table: 'sales' | 'inventory_adjustments' | 'credit_transactions' | 'customers' | 'product_categories';
  id: string;
  /** How it moves the stock. */
  stock?: readonly { productId: string; change: number }[];
  /** The record's new name. */
  name?: string;
  /** How the payment is split. */
  shares?: readonly Share[];
}

/** What is still to pay of a sale on account. */
export interface Debt {
  saleId: string;
  customerId: string;
  cents: number;
}

/** What a person can choose from at a till. */
export interface OnScreen {
  customerIds: readonly string[];
  /** Oldest first. */
  debts: readonly Debt[];
}

const productIds = products.map(({ id }) => id);
const NAMES = ['Abena', 'Yaw', 'Efua', 'Kojo', 'Akosua', 'Kwame'];

export function chooseAct(random: Random, { shelfIds }: Shop, { customerIds, debts }: OnScreen): Act {
  const id = random.uuid();
  const productId = random.pick(productIds);
  const customerId = random.pick(customerIds);
  const collect = debts.length > 0 ? 4 : 0;
  const kind = random.weighted({ sell: 10, adjust: 3, credit: 2, collect, edit: 4, reprice: 2, rename: 2, add: 2 });
  switch (kind) {
    case 'sell': {
      const sold = random.chance(0.3) ? productIds.slice(0, 2) : [productId];
      const lines = sold.map((product) => ({ productId: product, quantity: random.between(1, 4) }));
      const isOnAccount = random.chance(0.3);
      const sale = { id, lines, isOnAccount, customerId: isOnAccount || random.chance(0.3) ? customerId : null };
      const stock = lines.map((line) => ({ productId: line.productId, change: -line.quantity }));
      return {
        title: `sells ${id}${isOnAccount ? ` on the account of ${customerId}` : ''}`,
        run: (till) => till.sell(sale),
        entry: { table: 'sales', id, stock },
      };
    }
    case 'adjust': {
      const change = random.pick([-3, -1, 2, 12]);
      return {
        title: `adjusts ${productId} by ${change} (${id})`,
        run: (till) => till.adjustStock({ id, productId, change, reason: 'Counted' }),
        entry: { table: 'inventory_adjustments', id, stock: [{ productId, change }] },
      };
    }
    case 'credit': {
      const cents = random.pick([-5000, -1200, 700, 2500]);
      return {
        title: `enters ${cents} for ${customerId} (${id})`,
        run: (till) => till.enterCredit({ id, customerId, cents }),
        entry: { table: 'credit_transactions', id },
      };
    }
    case 'collect':
      return collectDebts(random, id, debts);
    case 'edit': {
      const name = `${random.pick(NAMES)} ${random.between(1, 99)}`;
      const fields = random.pick([{ name }, { town: random.pick(['Accra', 'Tema']) }, { notes: `Asked for ${name}` }]);
      return {
        title: `edits ${customerId}: ${JSON.stringify(fields)}`,
        run: (till) => till.editCustomer(customerId, fields),
      };
    }
    case 'reprice': {
      const cents = random.between(10, 90) * 100;
      return { title: `prices ${productId} at ${cents}`, run: (till) => till.repriceProduct(productId, cents) };
    }
    case 'rename': {
      const shelfId = random.pick(shelfIds);
      const name = `Shelf ${random.between(1, 99)}`;
      return {
        title: `renames ${shelfId} to ${name}`,
        run: (till) => till.renameShelf(shelfId, name),
        entry: { table: 'product_categories', id: shelfId, name },
      };
    }
    case 'add': {
      // So few numbers that two devices often add the same person.
      const phone = `+2332400002${random.between(10, 13)}`;
      return {
        title: `adds ${id} with ${phone}`,
        run: (till) => till.addCustomer({ id, name: random.pick(NAMES), phone }),
        entry: { table: 'customers', id },
      };
    }
  }
}

/** A customer pays a part of their debts, all of them, or more. The oldest sale is paid first. */
function collectDebts(random: Random, id: string, debts: readonly Debt[]): Act {
  const { customerId } = random.pick(debts);
  const cents = random.pick([1200, 3000, 4500, 9000, 15000]);
  const shares: Share[] = [];
  let left = cents;
  for (const debt of debts) {
    if (debt.customerId !== customerId || left === 0) continue;
    const share = { id: random.uuid(), saleId: debt.saleId, cents: Math.min(left, debt.cents) };
    shares.push(share);
    left -= share.cents;
  }
  if (left > 0) shares.push({ id: random.uuid(), saleId: null, cents: left });
  return {
    title: `takes ${cents} from ${customerId} (${id}) for ${JSON.stringify(shares)}`,
    run: (till) => till.takePayment({ id, customerId, cents, shares }),
    entry: { table: 'credit_transactions', id, shares },
  };
}
