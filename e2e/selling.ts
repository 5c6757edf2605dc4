import { randomUUID } from 'node:crypto';
import { expect, type Locator, type Page } from '@playwright/test';
import { postCredit } from '../server/books/money/credit';
import { recordSale } from '../server/books/money/sales';
import type { Row } from '../server/data/rows';
import { type TestServer, TINY } from '../server/testing';

/** What a cashier does at the register, for the tests that sell. */

export const RICE = { id: TINY.products[2].id, name: 'Rice, loose' };

/** Sugar also comes in cartons of 12 for 200.00, and rice costs 12.50 a kilogram. */
export function addPacksAndWeights({ store }: TestServer): void {
  const [, sugar] = TINY.products;
  const [carton, kilogram] = [randomUUID(), randomUUID()];
  const sold = { allow_selling: true, pos_enabled: true, conversion_factor: 1 };
  const base = { ...sold, is_default_sell: true, is_default_pos: true };
  store.change({}, (write) => {
    const stack = (row: object) => write.put('product_uom_stacks', { id: randomUUID(), ...row });
    write.put('global_units', { id: carton, name: 'Carton', abbreviation: 'ctn', type: 'count', is_active: true });
    write.put('global_units', { id: kilogram, name: 'Kilogram', abbreviation: 'kg', type: 'mass', is_active: true });
    stack({ ...base, product_id: sugar.id, uom_id: TINY.pieceId, sell_price_cents: sugar.price });
    stack({ ...sold, product_id: sugar.id, uom_id: carton, conversion_factor: 12, sell_price_cents: 20_000 });
    stack({ ...base, product_id: RICE.id, uom_id: kilogram, is_fractional: true, sell_price_cents: 1250 });
    write.put('products', { ...RICE, base_uom_id: kilogram, price_cents: 1250 });
  });
}

/** One of several answers. */
export const choice = (within: Page | Locator, name: string | RegExp): Locator =>
  within.getByRole('radio', { name }).last();

export const button = (within: Page | Locator, name: string | RegExp): Locator =>
  within.getByRole('button', { name, exact: true });

export const paymentSheet = (page: Page): Locator => page.getByRole('dialog', { name: 'Payment', exact: true });
export const receipt = (page: Page): Locator => page.getByRole('dialog', { name: 'Receipt', exact: true });

export const addToCart = (page: Page, product: { name: string }) => button(page, `Add ${product.name}`).click();

/** As a counter's scanner types it, which may falter in the middle. The events name their own times: a machine may be busy. */
export async function scan(page: Page, code: string, gapMs = 20, pauseMs = 0, end = 'Enter'): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  const began = Date.now() / 1000;
  for (const [at, key] of [...code, ...(end ? [end] : [])].entries()) {
    const timestamp = began + (at * gapMs + (at < code.length / 2 ? 0 : pauseMs)) / 1000;
    const text = { Enter: '\r', Tab: '' }[key] ?? key;
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text, timestamp });
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', key, timestamp });
  }
  await keyboard.detach();
  // Nobody presses a key before the scanner is done.
  await page.waitForTimeout(Math.max(0, began * 1000 + code.length * gapMs + pauseMs + 100 - Date.now()));
}

/** A phone has its cart on a page of its own. */
export async function showCart(page: Page): Promise<void> {
  if ((page.viewportSize()?.width ?? 0) < 768) await button(page, 'Open cart').click();
}

/** The cart is written a moment after the last tap, which no person is quick enough to notice. */
export const cartIsKept = (page: Page, lastAdded: string) =>
  expect.poll(() => page.evaluate(() => localStorage.getItem('pos-cart-storage'))).toContain(lastAdded);

export async function chooseCustomer(page: Page, name: string): Promise<void> {
  await button(page, /^Customer: /).click();
  await page.getByRole('dialog').getByRole('button', { name }).click();
  await expect(button(page, `Customer: ${name}`)).toBeVisible();
}

export async function payBy(page: Page, tender: string): Promise<Locator> {
  await button(page, 'Checkout').click();
  await button(paymentSheet(page), tender).click();
  return paymentSheet(page);
}

export async function placeOf(control: Locator): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await control.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return { x: x + width / 2, y: y + height / 2 };
}

type Place = Awaited<ReturnType<typeof placeOf>>;

/**
 * Two taps that are so far apart by their own times, however busy the machine is. Before the second, the screen shows what
 * the first has done.
 */
export async function tapInARow(page: Page, [first, second]: [Place, Place], apartMs = 300): Promise<void> {
  const mouse = await page.context().newCDPSession(page);
  const began = Date.now();
  const tap = async (place: Place, ms: number) => {
    const press = { ...place, button: 'left', clickCount: 1, timestamp: (began + ms) / 1000 } as const;
    for (const type of ['mousePressed', 'mouseReleased'] as const)
      await mouse.send('Input.dispatchMouseEvent', { ...press, type });
  };
  const under = await page.evaluateHandle(({ x, y }) => document.elementFromPoint(x, y), first);
  await tap(first, 0);
  const hasChanged = ([element, x, y]: [Element | null, number, number]) => document.elementFromPoint(x, y) !== element;
  const watched: [typeof under, number, number] = [under, first.x, first.y];
  await page.waitForFunction(hasChanged, watched, { timeout: 1000 }).catch(() => {});
  await page.waitForTimeout(Math.max(0, began + apartMs - Date.now()));
  await tap(second, apartMs);
  await mouse.detach();
}

/** As people in a hurry do it. */
export async function tapTwice(control: Locator): Promise<void> {
  await control.hover();
  const place = await placeOf(control);
  await tapInARow(control.page(), [place, place]);
}

export async function nextCustomer(page: Page): Promise<void> {
  // The second half must not add what lies below to the next sale.
  await tapTwice(button(receipt(page), /Next customer/));
  await expect(page).toHaveURL(/\/store$/);
}

export const salesOf = ({ store }: TestServer): Row[] => store.all('sales');

export const customerBalance = ({ store }: TestServer) => store.get('customers', TINY.customerId)?.credit_balance_cents;

export function giveStoreCredit({ store }: TestServer, cents: number, notes?: string): void {
  const row = { id: randomUUID(), store_id: TINY.storeId, customer_id: TINY.customerId, notes };
  store.change({}, (write) => postCredit(write, store, { ...row, type: 'payment', amount_cents: -cents }));
}

/** A sale on account that another till made. */
export function addDebt({ store }: TestServer, cents: number, daysAgo: number): string {
  const id = randomUUID();
  const created_at = new Date(Date.now() - daysAgo * 86_400_000).toISOString();
  const of = { store_id: TINY.storeId, customer_id: TINY.customerId, created_at };
  const header = { ...of, id, total_cents: cents, payment_method: 'on_account', payment_status: 'pending' };
  store.change({}, (write) => {
    recordSale(write, store, { header, lines: [], movements: [], idempotencyKey: null });
    const notes = `On account sale ${id}`;
    postCredit(write, store, {
      ...of,
      id: randomUUID(),
      transaction_id: id,
      type: 'debit',
      amount_cents: cents,
      notes,
    });
  });
  return id;
}
