import type { Till } from './device';
import { finding } from './finding';
import { manage } from './manager-acts';
import type { Random } from './random';
import { BOOK_ID, products, VANS, WAREHOUSE_ID } from './shop';

/** Something a person does at a till. */
export interface Act {
  title: string;
  run: (till: Till) => Promise<unknown>;
  /** What the till shows of it afterwards, also after a crash; null when nothing came of it. */
  find: (till: Till) => Promise<Entry | null>;
}

/** What somebody saw recorded, and the shop relies on from then on. */
export interface Entry {
  table: 'sales' | 'inventory_adjustments' | 'credit_transactions' | 'customers' | 'products' | 'product_categories';
  id: string;
  /** How it moves the stock. */
  stock?: readonly { productId: string; change: number; place?: string }[];
  /** An order whose goods have left the floor. */
  isPacked?: boolean;
  /** Several tills may void one sale. Its goods come back once. */
  isVoid?: boolean;
  /** The sale whose goods came back. The server refuses that when another till was quicker. */
  returnOf?: string;
  /** The field that was changed. */
  edit?: { column: string; value: string | number; isOffice?: boolean };
  /** How the payment is split. */
  shares?: readonly Share[];
}

/** The part of a payment that goes to one sale, or without one to the customer's earlier balance. */
export interface Share {
  id: string;
  saleId: string | null;
  cents: number;
}

/** What a person can choose from at a till. */
export interface OnScreen {
  customerIds: readonly string[];
  shelfIds: readonly string[];
  debtorIds: readonly string[];
  /** Sales that still stand, without orders. */
  saleIds: readonly string[];
  /** Orders that somebody waits for. */
  orderIds: readonly string[];
  /** Sales that aren't paid, or not wholly. */
  owingIds: readonly string[];
  chequeIds: readonly string[];
}

const productIds = products.map(({ id }) => id);
const NAMES = ['Abena', 'Yaw', 'Efua', 'Kojo', 'Akosua', 'Kwame'];

export function chooseAct(random: Random, onScreen: OnScreen): Act {
  const { customerIds, debtorIds, shelfIds, saleIds, orderIds } = onScreen;
  const mark = random.uuid();
  const productId = random.pick(productIds);
  const customerId = random.pick(customerIds);
  const name = `${random.pick(NAMES)} ${mark.slice(0, 6)}`;
  const possible = {
    collect: debtorIds.length > 0 ? 4 : 0,
    undo: saleIds.length > 0 ? 2 : 0,
    serve: orderIds.length > 0 ? 8 : 0,
  };
  switch (
    random.weighted({
      sell: 10,
      book: 3,
      adjust: 3,
      fetch: 1,
      credit: 2,
      edit: 4,
      reprice: 4,
      rename: 2,
      add: 2,
      visit: 5,
      van: 3,
      manage: 14,
      ...possible,
    })
  ) {
    case 'sell':
      return sell(random, mark, random.chance(0.3) ? productIds.slice(0, 2) : [productId], customerId);
    case 'book':
      return book(random, mark, customerId);
    case 'serve':
      return serve(random.pick(orderIds), random.chance(0.3));
    case 'undo':
      return undo(mark, random.pick(saleIds));
    case 'collect':
      return collect(mark, random.pick(debtorIds), random.pick([1200, 3000, 4500, 9000, 15000]));
    case 'fetch': {
      const quantity = random.between(1, 6);
      const run = (till: Till) => till.fetchFromWarehouse(WAREHOUSE_ID, productId, quantity);
      return { title: `fetches ${quantity} of ${productId} from the warehouse`, run, find: async () => null };
    }
    case 'adjust': {
      const change = random.pick([-3, -1, 2, 12]);
      const place = random.chance(0.4) ? WAREHOUSE_ID : undefined;
      return {
        title: `adjusts ${productId} by ${change} ${place ? 'in the warehouse' : ''} (${mark})`,
        run: (till) => till.adjustStock(mark, productId, change, place),
        find: finding('inventory_adjustments', 'id = ?', [mark], { stock: [{ productId, change, place }] }),
      };
    }
    case 'credit': {
      const cents = random.pick([-5000, -1200, 700, 2500]);
      return {
        title: `enters ${cents} for ${customerId} (${mark})`,
        run: (till) => till.enterCredit(mark, customerId, cents),
        find: finding('credit_transactions', 'id = ?', [mark]),
      };
    }
    case 'edit': {
      const column = random.pick(['name', 'town', 'notes']);
      return edit('customers', customerId, column, name, (till) => till.editCustomer(customerId, { [column]: name }));
    }
    case 'reprice':
      return reprice(random, productId, random.between(500, 4500) * 2);
    case 'rename': {
      const shelfId = random.pick(shelfIds);
      return edit('product_categories', shelfId, 'name', name, (till) => till.renameShelf(shelfId, name));
    }
    case 'manage':
      return manage(random, mark, onScreen);
    case 'visit': {
      const step = random.weighted({ 'goes on': 8, discards: 3, 'ends the day': 1, 'ends the others’ days': 1 });
      // Visits that were thrown away leave nothing to find. The books of all devices are compared in the end.
      const find = async () => null;
      return { title: `${step} as a rep (${mark})`, run: (till) => till.workInField(customerId, step), find };
    }
    case 'van':
      return lookAfterVan(random, mark, productId);
    case 'add': {
      // So few numbers that two devices often add the same person.
      const phone = `+2332400002${random.between(10, 13)}`;
      return {
        title: `adds ${name} with ${phone}`,
        run: (till) => till.addCustomer(mark, name, phone),
        find: finding('customers', 'notes = ?', [mark]),
      };
    }
  }
}

function edit(table: Entry['table'], id: string, column: string, value: string | number, run: Act['run']): Act {
  return {
    title: `sets ${table}.${column} of ${id} to ${value}`,
    run,
    find: finding(table, `id = ? AND ${column} = ?`, [id, value], { edit: { column, value } }),
  };
}

/** On the product, for this outlet alone, or in the office. */
function reprice(random: Random, productId: string, cents: number): Act {
  const [where, what] = [random.weighted({ till: 3, outlet: 2, office: 2, book: 3 }), `${productId} to ${cents}`];
  // What each till asks in the end is compared with the server's prices.
  const find = async () => null;
  switch (where) {
    case 'till':
      return edit('products', productId, 'price_cents', cents, (till) => till.repriceProduct(productId, cents));
    case 'outlet':
      return { title: `sets ${what} here`, run: (till) => till.repriceHere(productId, cents), find };
    case 'book': {
      const run = (till: Till) => till.repriceInOffice(productId, cents, BOOK_ID);
      return { title: `sets ${what} in the price book`, run, find };
    }
    case 'office': {
      // Whether or not the answer arrived, it may have the last word.
      const set = {
        table: 'products',
        id: productId,
        edit: { column: 'price_cents', value: cents, isOffice: true },
      } as const;
      const run = (till: Till) => till.repriceInOffice(productId, cents);
      return { title: `sets ${what} in the office`, run, find: async () => set };
    }
  }
}

function sell(random: Random, mark: string, sold: readonly string[], knownCustomerId: string): Act {
  const lines = sold.map((productId) => ({ productId, quantity: random.between(1, 4) }));
  const tender = random.weighted({ cash: 6, on_account: 3, 'half in cash': 1 });
  const customerId = tender !== 'cash' || random.chance(0.3) ? knownCustomerId : null;
  const isOnVisit = random.chance(0.5);
  return {
    title: `sells ${mark}, ${tender}, to ${customerId}`,
    run: (till) => till.sell({ mark, lines, customerId, tender, isOnVisit }),
    async find(till) {
      const sale = await finding('sales', 'notes = ?', [mark])(till);
      if (!sale) return null;
      const place = await placeOf(till, sale.id);
      return { ...sale, stock: lines.map(({ productId, quantity }) => ({ productId, change: -quantity, place })) };
    },
  };
}

/** The van that the goods of a sale left, or where they came back to: the warehouse, if that was emptied. Undefined is the floor. */
async function placeOf(till: Till, documentId: string): Promise<string | undefined> {
  const moves = await till.read('SELECT location_id FROM inventory_adjustments WHERE reference_id = ?', [documentId]);
  const places = [...VANS.map(({ id }) => id), WAREHOUSE_ID];
  return places.find((id) => moves.some(({ location_id }) => location_id === id));
}

/** What becomes of it shows in the server's books, which all devices must share. */
function lookAfterVan(random: Random, mark: string, productId: string): Act {
  const find = async () => null;
  switch (random.weighted({ moves: 3, counts: 2, approves: 2 })) {
    case 'moves': {
      const quantity = random.pick([-4, -1, 2, 5]);
      const run = (till: Till) => till.moveVanStock(mark, productId, quantity);
      return { title: `moves ${quantity} of ${productId} into the van (${mark})`, run, find };
    }
    case 'counts': {
      const missing = random.between(0, 1);
      return {
        title: `counts the van, missing ${missing} (${mark})`,
        run: (till) => till.countVan(mark, missing),
        find,
      };
    }
    case 'approves':
      return { title: 'approves a van’s count', run: (till) => till.approveVan(), find };
  }
}

/** An order to be delivered. Its goods are on the floor until it is packed. */
function book(random: Random, mark: string, customerId: string): Act {
  const lines = productIds
    .slice(0, random.between(1, 2))
    .map((productId) => ({ productId, quantity: random.between(1, 3) }));
  const tender = random.pick(['cash', 'on_account', 'cod'] as const);
  return {
    title: `books ${mark}, ${tender}, for ${customerId}`,
    run: (till) => till.sell({ mark, lines, customerId, tender, isOrder: true }),
    find: finding('sales', 'notes = ?', [mark]),
  };
}

function serve(id: string, isShort: boolean): Act {
  return {
    title: `serves ${id}${isShort ? ', short' : ''}`,
    run: (till) => till.serveOrder(id, isShort),
    async find(till) {
      const moves = await till.read(
        "SELECT 1 FROM inventory_adjustments WHERE reference_id = ? AND reference_type = 'sale'",
        [id],
      );
      return { table: 'sales', id, isPacked: moves.length > 0 };
    },
  };
}

/** Each sale is undone in one way only: a void that loses against another till's return is for a person to review. */
const undo = (mark: string, saleId: string): Act => (saleId < '6' ? voidSale(saleId) : takeBack(mark, saleId));

function voidSale(id: string): Act {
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
      return stock.length > 0 ? { table: 'sales', id, stock, isVoid: true } : null;
    },
  };
}

function takeBack(id: string, saleId: string): Act {
  return {
    title: `takes back goods of ${saleId} (${id})`,
    run: (till) => till.takeBack(id, saleId),
    async find(till) {
      const lines = await till.read('SELECT * FROM transaction_items WHERE transaction_id = ?', [id]);
      const place = await placeOf(till, id);
      const stock = lines.map((line) => ({
        productId: String(line.product_id),
        change: -Number(line.base_quantity),
        place,
      }));
      return stock.length > 0 ? { table: 'sales', id, stock, returnOf: saleId } : null;
    },
  };
}

/** A customer pays a part of their debts, all of them, or more. */
function collect(mark: string, customerId: string, cents: number): Act {
  return {
    title: `takes ${cents} from ${customerId} (${mark})`,
    run: (till) => till.takePayment(mark, customerId, cents),
    async find(till) {
      const payment = await finding('credit_transactions', 'instr(notes, ?)', [mark])(till);
      if (!payment) return null;
      const rows = await till.read(
        `SELECT id, sale_id, amount_cents FROM payment_allocations WHERE credit_transaction_id = ?1 AND status = 'applied'
         UNION ALL
         SELECT id, NULL, amount_cents FROM payment_balance_allocations WHERE credit_transaction_id = ?1 AND status = 'applied'`,
        [payment.id],
      );
      const shares = rows.map(({ id, sale_id, amount_cents }) => ({
        id: String(id),
        saleId: sale_id === null ? null : String(sale_id),
        cents: Number(amount_cents),
      }));
      return { ...payment, shares };
    },
  };
}
