/*
 * Drives the selling actions of the register against the real cart store and checks what lands in
 * the cart, what the cashier is told and which dialogs are asked for. Toasts and action sheets are
 * gathered in one list and opened dialogs in another, both emptied before a test. The sale lives
 * in the store and not in the actions, so a test may call till() anew for a tap and still go on
 * with the same sale. Typed quantities, quick adds and the marking of tiles are checked as plain
 * functions, without a cart.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { useToastStore } from '@/components/overlays/toast';
import { useCartStore } from '@/stores/cart';
import { productOf, unitOf } from '../testing';
import { productStockStressState } from '../tiles/stock-rules';
import { applyQuickAdd, judgeTypedQuantity } from './quantity-rules';
import { createSellActions, type SellDialog, upToDate } from './sell-actions';

const piece = unitOf('piece', 1);
const pack = unitOf('pack', 6);
const kilo = unitOf('kg', 1, { is_fractional: true, uom_type: 'mass' });
const milk = productOf('Milk', { sell_options: [piece, pack] });
const soap = productOf('Soap', { sell_options: [piece], stock_quantity: 2 });

/**
 * The getter itself and not a snapshot: cart() reads the state as it is after the latest tap.
 */
const cart = useCartStore.getState;
const lines = () => cart().items.map(({ id, quantity }) => `${quantity} ${id}`);
/**
 * With no hubAction the tests expect the stock of the van to cap the sale; with take_order they
 * expect no cap and no warning.
 */
const visit = (hubAction?: string) =>
  cart().startActiveVisit({ visitId: 'v', customerId: 'c', startedAt: '', hubAction });

let said: string[];
let opened: SellDialog['kind'][];
const till = (blockMessage: string | null = null) => createSellActions(blockMessage, ({ kind }) => opened.push(kind));

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // The store outlives a test, so without this the lines of one sale would count in the next.
  cart().clearLiveSale();
  said = [];
  opened = [];
  registerActionSheet((alert) => alert && said.push(`${alert.title}: ${alert.message}`));
  // Vitest calls the returned unsubscribe after the test. Without it old listeners would pile up
  // and one toast would be noted several times.
  return useToastStore.subscribe(({ visible, message }) => visible && said.push(message));
});

describe('stock', () => {
  it('caps a sale from the van, counting the other units of the product', () => {
    visit();
    till().addSellUnit(milk, piece, 8);
    // 8 pieces are taken and a pack needs 6 more, which makes 14 of 10. The 2 left are still sold
    // as pieces by the next taps, and the third tap is refused.
    expect(till().addSellUnit(milk, pack)).toBe(false);
    for (let tap = 0; tap < 3; tap++) till().stepUnit(milk, piece, 1);
    expect(lines()).toEqual(['10 Milk:piece']);
    expect(said).toEqual(['Milk is out of stock.', 'Only 10 of Milk available.']);
  });

  it.each(['tap', 'scan'] as const)('of a van is sold to the last half carton by %s', (by) => {
    visit();
    const carton = unitOf('carton', 1, { is_fractional: true });
    const cartons = productOf('Milk', { sell_options: [carton], stock_quantity: 1.5 });
    // The first adds 1, the second the 0.5 that is left, the third nothing.
    for (let time = 0; time < 3; time++) till()[by](cartons);
    expect(lines()).toEqual(['1.5 Milk:carton']);
    expect(said).toEqual(['Only 1.5 of Milk available.']);
  });

  it('lets a till sell past it, with one warning', () => {
    // Three of the five taps go past the stock of 2, yet the warning comes once.
    for (let tap = 0; tap < 5; tap++) till().tap(soap);
    expect(lines()).toEqual(['5 Soap:piece']);
    expect(said).toEqual(['Only 2 of Soap in stock. Choose Deliver later at checkout to book it.']);
  });

  it('has a last carton of fish while more than half of it is there', () => {
    const carton = unitOf('carton', 15, { is_weighed: true });
    // 43.1 kg at 15 a carton leaves 13.1 for the third, more than half of one. The 37 of the
    // mackerel leave 7, less than 7.5, so its third carton draws the warning.
    const fish = productOf('Fish', { sell_options: [kilo, carton], stock_quantity: 43.1 });
    till().addSellUnit(fish, carton, 3);
    till().addSellUnit(productOf('Mackerel', { sell_options: [kilo, carton], stock_quantity: 37 }), carton, 3);
    expect(said).toEqual(['Only 2 of Mackerel in stock. Choose Deliver later at checkout to book it.']);
    cart().clearLiveSale();
    visit();
    expect([till().addSellUnit(fish, carton, 3), till().addSellUnit(fish, carton)]).toEqual([true, false]);
  });

  it('of the van is no matter for a rep who books an order', () => {
    visit('take_order');
    till().addSellUnit(soap, piece, 9);
    till().tap(productOf('Salt', { stock_quantity: 0 }));
    expect(said).toEqual([]);
    expect(lines()).toHaveLength(2);
  });

  it.each([
    [2, 2, true, false],
    [2, 2, false, true],
    [0, 0, true, true],
    [9, 9, false, false],
    [9, 0, false, true],
  ])('of %d with %d free, cap ignored %s, marks the tile: %s', (stock, free, isIgnored, isMarked) => {
    // Nothing in stock is marked even where the cap is ignored, while a low 2 isn't. With 9 in
    // stock and 0 free the cart holds it all, and that is marked too.
    expect(productStockStressState(stock, milk, free, isIgnored).showLowStockStyle).toBe(isMarked);
  });
});

it('adds nothing by tap, scan or typing while sales are blocked', () => {
  const blocked = till('Connect first.');
  blocked.tap(soap);
  expect([blocked.scan(milk), blocked.setQuantity(soap, piece, 2)]).toEqual([false, false]);
  expect(lines()).toEqual([]);
  // Three attempts, three messages: a refusal is told again, unlike the stock warning.
  expect(said).toEqual(Array(3).fill('Read-only: Connect first.'));
});

it('asks for the unit or the weight on a tap, and never on a scan', () => {
  till().tap(milk);
  till().tap(productOf('Rice', { sell_options: [kilo] }));
  // Milk has two units and its tap asks which. The scan takes the default pack at once and adds no
  // third dialog.
  till().scan({ ...milk, default_sell_option: pack });
  expect([opened, lines()]).toEqual([['units', 'quantity'], ['1 Milk:pack']]);
});

it.each([
  [{}, [1, 2, 2.25]],
  [{ min_sell_quantity: 3 }, [3, 4, 4.25]],
  [{ max_sell_quantity: 0.5 }, [0.5, 0.5, 0.5]],
])('adds a whole one by tap and scan, and a part by “+” (%o)', (rules, quantities) => {
  const oil = productOf('Oil', { sell_options: [unitOf('bottle', 1, { is_fractional: true, ...rules })] });
  const ways = [() => till().tap(oil), () => till().scan(oil), () => till().stepProduct(oil, 1)];
  // The three ways ring on the same line, so the quantities add up: 1, then 2, then 2.25. Array
  // entries are evaluated in order, so the quantity is read after the ring. A maximum of 0.5 cuts
  // the whole one and then holds.
  expect(ways.map((ring) => [ring(), cart().items[0]?.quantity].at(-1))).toEqual(quantities);
});

it('sells at the price of now from a dialog that stood open', () => {
  const dearer = { ...soap, sell_options: [{ ...piece, sell_price_cents: 120 }] };
  // The dialog still holds the soap at 100 cents. The fresh product of the same id puts 120 in its
  // place, and two make 240.
  const dialog = upToDate({ kind: 'quantity', product: soap, unit: piece }, [milk, dearer]);
  if (dialog.kind === 'quantity') till().setQuantity(dialog.product, dialog.unit, 2);
  expect(cart().getTotal()).toBe(240);
});

it('refuses a product of which the outlet sells no unit', () => {
  // An empty list with a unit row counted is refused. Salt above has no sell_options at all and is
  // sold.
  till().tap(productOf('Oil', { sell_options: [], sell_option_unit_rows: 1 }));
  expect([lines(), said]).toEqual([[], ['No unit of this product is sold at this outlet.']]);
});

it('steps down the only line whatever its unit, and removes it below its minimum', () => {
  const threes = unitOf('pack', 1, { min_sell_quantity: 3 });
  const pens = productOf('Pen', { sell_options: [piece, threes] });
  till().stepUnit(pens, threes, 1);
  till().stepUnit(pens, threes, 1);
  // The first step up gives the minimum of 3, the second 4. This step names no unit, so it must
  // find the line of packs; the next would make 2, below the minimum, and removes the line.
  till().stepProduct(pens, -1);
  expect(lines()).toEqual(['3 Pen:pack']);
  till().stepProduct(pens, -1);
  expect(lines()).toEqual([]);
});

it.each([
  ['', piece, null, 0],
  ['0.75', kilo, null, 0.75],
  ['2.5', piece, null, 'Whole units only'],
  ['4/', kilo, null, 'Invalid quantity'],
  ['0.1', kilo, null, 'Quantity too low'],
  ['11', unitOf('piece', 1, { max_sell_quantity: 10 }), null, 'Quantity too high'],
  ['3', piece, 2, 'Quantity too high'],
  ['1', piece, 0, 'Out of stock'],
])('a typed "%s"', (text, unit, stockMax, expected) => {
  const verdict = judgeTypedQuantity(text, { name: 'Milk', unit, stockMax });
  // A number is an accepted quantity, anything else a refusal with a title. Empty text is accepted
  // as 0, and a stock of 0 has its own title instead of "too high".
  expect(typeof verdict === 'number' ? verdict : verdict.title).toBe(expected);
});

it.each([
  [{ max_sell_quantity: 10 }, 8, 5, null, 10, 'At most 10.'],
  [{}, 4, 5, 6, 6, 'Only 6 in stock.'],
  [{}, 0, 1, 0.5, 0, 'Only 0.5 in stock.'],
  [{ is_fractional: true, min_sell_quantity: 0.75 }, 0, 0.25, null, 0.75, null],
])('a quick add to %o', (unit, current, amount, limit, quantity, notice) => {
  // 8 and 5 are cut to the maximum of 10, 4 and 5 to the stock of 6. Half a piece in stock gives 0
  // whole ones, though the notice still names 0.5. A quarter is raised to the minimum of 0.75
  // without a notice.
  expect(applyQuickAdd(unit, current, amount, limit)).toMatchObject({ quantity, notice });
});
