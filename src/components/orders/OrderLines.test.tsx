// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { PlaceOf } from '@/components/place';
import { renderOnDevice } from '@/components/testing';
import { type SupplyDraft, SupplyRow } from './OrderLines';

it.each([
  [1.255, 5],
  [1255, 2000],
])('supplies %s of %s where people pay in francs and type “1,255”', (quantity, ordered) => {
  const place = { storeId: 'lome', name: 'Lomé', currencyCode: 'XOF', countryCode: 'TG', timezone: null };
  const onChange = vi.fn();
  renderOnDevice(
    <PlaceOf place={place}>
      <SupplyRow name="Onions" note="" ordered={ordered} onChange={onChange} />
    </PlaceOf>,
  );
  const supplied = screen.getByRole('textbox', { name: 'Supplied Onions' });
  fireEvent.change(supplied, { target: { value: '1,255' } });
  expect(onChange).toHaveBeenCalledWith({ reason: '', quantity });
  fireEvent.change(supplied, { target: { value: '1/2' } });
  expect(onChange).toHaveBeenLastCalledWith({ reason: '', quantity: 0.5 });
});

it('says that 37 bags of an ordered pallet were taken for all of it', () => {
  renderOnDevice(<SupplyRow name="Cement" note="1 pallet" ordered={1} onChange={() => {}} />);
  const supplied = screen.getByRole('textbox', { name: 'Supplied Cement' });
  fireEvent.change(supplied, { target: { value: '37' } });
  screen.getByText(/^1 was ordered, so that counts as all of it/);
  fireEvent.change(supplied, { target: { value: '0.925' } });
  expect(screen.queryByText(/ordered, so/)).toBeNull();
});

function Onions() {
  const [draft, onChange] = useState<SupplyDraft>();
  return <SupplyRow name="Onions" note="" ordered={5} draft={draft} onChange={onChange} />;
}

it('shows the stepped quantity after a press on a phone, which leaves the focus in the field', () => {
  renderOnDevice(<Onions />);
  const supplied = screen.getByRole('textbox', { name: 'Supplied Onions' });
  fireEvent.change(supplied, { target: { value: '3' } });
  fireEvent.click(screen.getByRole('button', { name: 'Decrease Onions' }));
  expect(supplied).toHaveProperty('value', '2');
});
