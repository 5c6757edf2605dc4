import type { Till } from '../device';
import type { Request } from '../ledger/outcomes';
import type { Random } from '../random';
import { VANS, WAREHOUSE_ID } from '../shop';

/** Something a person does at a till. */
export interface Act {
  title: string;
  run: (till: Till) => Promise<unknown>;
  /** What the till shows of it afterwards, also after a crash; null when nothing came of it. */
  find?: (till: Till) => Promise<Entry | null>;
  /** What an order is asked to be, or to get. */
  request?: Request;
}

/** What somebody saw recorded, and the shop relies on from then on. */
export interface Entry {
  table: 'sales' | 'inventory_adjustments' | 'credit_transactions' | 'customers' | 'products' | 'product_categories';
  id: string;
  /** How it moves the stock. */
  stock?: readonly { productId: string; change: number; place?: string }[];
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
  customers: readonly string[];
  debtors: readonly string[];
  shelves: readonly string[];
  /** That still stand, without orders. */
  sales: readonly string[];
  /** That somebody waits for. */
  orders: readonly string[];
  delivered: readonly string[];
  /** Sales that aren't paid, or not wholly. */
  owing: readonly string[];
  cheques: readonly string[];
}

/** What an act begins with. */
export interface Scene {
  random: Random;
  /** By which what came of the act is found again. */
  mark: string;
  productId: string;
  customerId: string;
  /** Of those on the screen whom the act is about. */
  id: string;
}

/** The row in which a till shows what came of an act. */
export function finding(table: Entry['table'], where: string, params: (string | number)[], facts: Partial<Entry> = {}) {
  return async (till: Till): Promise<Entry | null> => {
    const [row] = await till.read(`SELECT id FROM ${table} WHERE ${where}`, params);
    return row ? { table, id: String(row.id), ...facts } : null;
  };
}

/** The van that the goods of a sale left, or where they came back to: the warehouse, if that was emptied. Undefined is the floor. */
export async function placeOf(till: Till, documentId: string): Promise<string | undefined> {
  const moves = await till.read('SELECT location_id FROM inventory_adjustments WHERE reference_id = ?', [documentId]);
  const places = [...VANS.map(({ id }) => id), WAREHOUSE_ID];
  return places.find((id) => moves.some(({ location_id }) => location_id === id));
}
