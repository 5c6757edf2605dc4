// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { MoneyCell, PriceCurrency } from './parts';

/**
 * Keeps the text in state, because the cell shows only the value it is handed back.
 */
function Cell() {
  const [value, onChange] = useState('17500.00');
  return (
    <PriceCurrency value="XOF">
      <MoneyCell label="Price" placeholder="" look="plain" {...{ value, onChange }} />
    </PriceCurrency>
  );
}

it('takes “18.000” francs sign by sign, and shows whole ones before', () => {
  render(<Cell />);
  const cell = screen.getByLabelText<HTMLInputElement>('Price');
  expect(cell.value).toBe('17500');
  fireEvent.change(cell, { target: { value: '' } });
  // Each sign is appended to what the cell shows by then, so the dot passes through the cell on
  // its own before the zeros follow.
  for (const sign of '18.000') fireEvent.change(cell, { target: { value: cell.value + sign } });
  expect(cell.value).toBe('18000');
});
