/*
 * Brings a test server into a fiscal state: switches the outlet's set-up on, records a cash sale,
 * and waits until no event is in flight.
 */
import { randomUUID } from 'node:crypto';
import { recordSale } from '../books/money/sales';
import type { Row } from '../data/rows';
import { type TestServer, TINY } from '../testing';
import { isInFlight } from './documents';
import { saveFiscalSetUp } from './set-up';

export function switchEvatOn({ store }: TestServer): void {
  const setUp = { store_id: TINY.storeId, enabled: true, mode: 'simulator', tin: 'C123' };
  store.change({}, (write) => saveFiscalSetUp(write, store, setUp));
}

/** A tin of cocoa for ₵45.00 in cash. Gives the sale's id. */
export function sell({ store }: TestServer, columns: Row = {}): string {
  const { id: product_id, name: product_name, price } = TINY.products[0];
  const sale = { store_id: TINY.storeId, total_cents: price, payment_method: 'cash', payment_status: 'completed' };
  // The id comes after the columns, so a caller can replace the total or the time but not the id
  // that is returned.
  const header = { ...sale, created_at: store.now().toISOString(), ...columns, id: randomUUID() };
  const line = { id: randomUUID(), product_id, product_name, quantity: 1, unit_price_cents: price };
  const lines = [{ ...line, subtotal_cents: price }];
  store.change({}, (write) => recordSale(write, store, { header, lines, movements: [], idempotencyKey: null }));
  return header.id;
}

/** Ends when the stand-in has answered every document. */
export function allAnswered({ store }: TestServer): Promise<void> {
  return new Promise((resolve) => {
    // With no events at all this resolves too.
    const check = () => store.all('fiscal_events').some(isInFlight) || resolve();
    // Listening comes before the first check by hand, which covers events that were answered
    // already and bring no further change.
    store.onChanged(check);
    check();
  });
}
