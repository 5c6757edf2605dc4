// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { PlaceOf } from '@/components/place';
import { renderOnDevice } from '@/components/testing';
import { SupplyRow } from './OrderLines';

it('supplies 1.255 of 5 kg where people pay in francs and type “1,255”, and not all of it', () => {
  const place = { storeId: 'lome', name: 'Lomé', currencyCode: 'XOF', countryCode: 'TG', timezone: null };
  const onChange = vi.fn();
  renderOnDevice(
    <PlaceOf place={place}>
      <SupplyRow name="Onions" note="5 kg" ordered={5} onChange={onChange} />
    </PlaceOf>,
  );
  const supplied = screen.getByRole('textbox', { name: 'Supplied Onions' });
  fireEvent.change(supplied, { target: { value: '1,255' } });
  expect(onChange).toHaveBeenCalledWith({ reason: '', quantity: 1.255 });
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
