// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { signInAt, withNewTill } from '@/services/session/outlet-entry/testing';
import { TINY } from '../../../server/testing';
import { usePersonForm } from './use-person-form';

const till = withNewTill();

// A row gives the country, the number as typed and the outcome. In Ghana the eight digits of 024
// 555 77 are refused and the ten of 024 555 7701 are new. Yet 024 999 99, also eight, is found,
// because the lookup comes before the length is judged.
it.each([
  ['GH', '024 555 77', 'refused'],
  ['GH', '024 555 7701', 'new'],
  ['CI', '07 08 12 34', 'refused'],
  ['CI', '07 08 12 34 56', 'new'],
  // Nobody has said how long a number is there.
  ['LR', '077 012 34', 'new'],
  ['GH', '024 999 99', 'found'],
])('in %s, whoever has the number %s is %s', async (country, nationalNumber, outcome) => {
  await signInAt(TINY.storeId, TINY.owner);
  till.server.store.change({}, (write) => write.put('users', { id: TINY.cashier.id, phone: '+2332499999' }));
  const said: unknown[] = [];
  registerActionSheet((sheet) => sheet && said.push(sheet.message));
  const { result } = renderHook(() => usePersonForm(country));
  act(() => result.current.setPhone({ ...result.current.phone, nationalNumber }));
  // Kept apart from the `act` above: `search` closes over the phone of its own render, so it has
  // to be read again after the number has changed.
  await act(() => result.current.search());
  expect([result.current.result?.found, said]).toEqual(
    {
      refused: [undefined, ['Enter the whole phone number.']],
      new: [false, []],
      found: [true, []],
    }[outcome],
  );
});
