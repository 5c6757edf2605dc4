// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { useCartStore } from '@/stores/cart';
import { productOf, unitOf } from '../testing';
import { QuantityEditor } from './QuantityEditor';
import { SellDialogs } from './SellDialogs';
import { createSellActions, type SellDialog } from './sell-actions';
import { takeTypedQuantity } from './typed-quantity';

/**
 * Kilos are fractional, so the editor takes decimals for them and shows what the amount costs. The
 * tests below rely on both.
 */
const kilo = unitOf('kg', 1, { is_fractional: true, uom_type: 'mass' });
const fromTen = { id: 'ten', product_id: 'Onions', uom_id: 'kg', min_quantity: 10, max_quantity: null };
/**
 * From 10 kg upwards, with no upper end, a kilo costs 80 cents.
 */
const price_tiers = [{ ...fromTen, unit_price_cents: 80, channel: 'both' as const, display_order: 0 }];
const onions = productOf('Onions', { sell_options: [kilo], price_tiers });

/**
 * The same setter opens dialogs for the actions and closes them for the editor, so an accepted
 * quantity sets the state to null and unmounts the editor.
 */
function Editor() {
  const [dialog, setDialog] = useState<SellDialog | null>({
    kind: 'quantity',
    product: onions,
    unit: kilo,
    adds: true,
  });
  const actions = createSellActions(null, setDialog);
  return dialog && <SellDialogs dialog={dialog} actions={actions} currencyCode="GHS" onChange={setDialog} />;
}

it('adds a typed weight once, however many scans follow', () => {
  // 1.2 in the cart and 0.8 typed make 2. Taken twice, the text would make 2.8.
  useCartStore.getState().addToCart({ product: onions, sellOption: kilo, quantityToAdd: 1.2 });
  renderOnDevice(<Editor />);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: '0.8' } });
  // Each act flushes the closing before the next pass, so the second one comes when the editor is
  // already gone.
  for (let scan = 0; scan < 2; scan++) act(takeTypedQuantity);
  expect(useCartStore.getState().items).toMatchObject([{ quantity: 2 }]);
});

it('shows what a typed weight comes to, at the price from so many kilos', () => {
  // The cart store outlives a test. The 2 kg left by the one before would count towards the 10 kg
  // tier.
  useCartStore.getState().clearLiveSale();
  renderOnDevice(<Editor />);
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });
  type('1.32');
  screen.getByText('₵1.32');
  type('12');
  screen.getByText('₵9.60');
});

// With GHS the comma groups thousands. With XOF it is the decimal sign, and 1.255 is then rounded
// to 1.26.
it.each([
  ['1,255', 'GHS', 1255],
  ['1,255', 'XOF', 1.26],
  ['1 1/2', 'GHS', 1.5],
])('reads “%s” as people with %s write it', (value, currencyCode, quantity) => {
  const onUpdate = vi.fn(() => true);
  const line = { name: 'Onions', unit: kilo, quantity: 1, stockMax: null, unitPriceCents: 70_000 };
  renderOnDevice(<QuantityEditor {...line} currencyCode={currencyCode} onUpdate={onUpdate} onClose={() => {}} />);
  fireEvent.change(screen.getByRole('textbox'), { target: { value } });
  fireEvent.click(screen.getByRole('button', { name: 'Update' }));
  expect(onUpdate).toHaveBeenCalledWith(quantity);
});

it.each(['1/2', '1 2/3'])('a whole unit never takes “%s” for many', (typed) => {
  const onUpdate = vi.fn(() => true);
  const line = { name: 'Yam', unit: unitOf('Piece', 1), quantity: 1, stockMax: null, unitPriceCents: 70_000 };
  renderOnDevice(<QuantityEditor {...line} currencyCode="GHS" onUpdate={onUpdate} onClose={() => {}} />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  let value = '';
  // Keys go in one at a time, each added to what the field kept of the last. If a slash were
  // dropped on the way, “1/2” would end up as 12, which setting the whole text at once might not
  // show.
  for (const key of typed) {
    fireEvent.change(field, { target: { value: value + key } });
    value = field.value;
  }
  fireEvent.click(screen.getByRole('button', { name: 'Update' }));
  expect(onUpdate).not.toHaveBeenCalled();
});

it('sells the 125 g that “+” shows, and two decimals of what is typed', () => {
  const onUpdate = vi.fn(() => true);
  const unit = { ...kilo, min_sell_quantity: 0.125 };
  const line = { name: 'Onions', unit, quantity: 0, stockMax: null, unitPriceCents: 4000 };
  renderOnDevice(<QuantityEditor {...line} currencyCode="GHS" onUpdate={onUpdate} onClose={() => {}} />);
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
  press('Increase quantity for Onions');
  // 0.125 of 4000 cents is 500 cents.
  screen.getByText('₵5.00');
  press('Update');
  // onClose does nothing here, so the same editor is still mounted for a second text. This one is
  // typed and not set by a button, so its third decimal is rounded away.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: '0.375' } });
  press('Update');
  expect(onUpdate.mock.calls).toEqual([[0.125], [0.38]]);
});
