// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { OpenMarketPicker } from './OpenMarketPicker';

withSignedInCashier();

it('who doesn’t find their market reads what to choose instead', async () => {
  renderOnDevice(<OpenMarketPicker value={null} countryCode="GH" onChange={() => {}} />);
  // The search field is waited for, as it may not be there on the first render. After the change
  // event the texts are read at once, because fireEvent has React apply the update before it
  // returns.
  fireEvent.change(await screen.findByLabelText('Search markets'), { target: { value: 'Mankessim' } });
  expect(screen.getByText('No markets match that search.')).toBeTruthy();
  expect(screen.getByText(/choose “Other”/i)).toBeTruthy();
});
