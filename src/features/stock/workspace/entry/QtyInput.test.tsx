// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { stockHeadline } from '@/lib/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { QtyInput } from './QtyInput';

it.each(['GHS', 'XOF'])('reads a weight as the stock is shown where people pay in %s', (currency_code) => {
  // The field takes no currency as a prop; it finds it through the selected store.
  useAuthStore.setState({ selectedStore: { id: 'depot', name: 'Depot', is_active: true, currency_code } });
  // The text comes from the code that shows stock, not from a literal, so showing and reading are
  // checked against each other.
  const shown = stockHeadline({ uoms: [{ id: 'kg', label: 'kg', factor: 1, isFractional: true }] }, 1250);
  const onChange = vi.fn();
  renderOnDevice(<QtyInput value={0} allowFraction accessibilityLabel="Counted" onChange={onChange} />);
  fireEvent.change(screen.getByLabelText('Counted'), { target: { value: shown } });
  // The same 1250 must come back, whichever way the currency writes it.
  expect(onChange).toHaveBeenLastCalledWith(1250);
});
