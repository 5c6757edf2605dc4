// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { InFrontContext } from '@/components/data/in-front';
import { renderOnDevice } from '@/components/testing';
import { useAuthStore } from '@/stores/auth-store';
import { PriceReviewNotice } from './PriceReviewNotice';

/**
 * Has no `kind` or `store_name`; both stand as null in the key by which the notice remembers a
 * dismissal.
 */
const SOAP = { product_id: 'p', product_name: 'Soap', unit_price_cents: 5, old_price_cents: 60 };
/**
 * Hoisted because the mocks below are moved above ordinary constants. The cases change this array
 * in place.
 */
const corrections = vi.hoisted((): object[] => []);
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/components/access/use-permission', () => ({ usePermission: () => ({ role: 'owner' }) }));
vi.mock('@/services/catalog/business-api-service', () => ({
  // A fresh copy for each reading, so a later push can't reach into rows that a page already
  // holds.
  listPriceCorrections: async () => [...corrections],
}));

it('stands on every home that the menu opens, until it is closed on one of them or more is corrected', async () => {
  corrections.push(SOAP);
  // Both homes stay mounted, and a rerender only moves which one is in front.
  const homes = (inFront: number) => (
    <>
      {[0, 1].map((home) => (
        <InFrontContext key={home} value={home === inFront}>
          <PriceReviewNotice merchantId="m" />
        </InFrontContext>
      ))}
    </>
  );
  const title = 'One price was corrected';
  const page = renderOnDevice(homes(0));
  await screen.findByText(title);
  page.rerender(homes(1));
  await waitFor(() => expect(screen.getAllByText(title)).toHaveLength(2));
  // The fallback satisfies the index type; a click on the body would dismiss nothing and fail the
  // check below.
  fireEvent.click(screen.getAllByLabelText('Dismiss')[1] ?? document.body);
  page.rerender(homes(0));
  await waitFor(() => expect(screen.queryByText(title)).toBeNull());

  // A new product has a key that nobody dismissed, which brings back the whole notice, Soap
  // included.
  corrections.push({ ...SOAP, product_id: 'q', product_name: 'Rice' });
  page.rerender(homes(1));
  await screen.findByText('2 prices were corrected');
  fireEvent.click(screen.getByLabelText('Dismiss'));
  expect(screen.queryByText('2 prices were corrected')).toBeNull();
  // The user's id is part of each key, so another person still sees both.
  act(() => useAuthStore.setState({ user: { id: 'esi', username: 'esi', phone: '', role: 'owner' } }));
  screen.getByText('2 prices were corrected');

  // Another price that somebody types is no news.
  corrections[0] = { ...SOAP, unit_price_cents: 6 };
  page.rerender(homes(0));
  // Waiting for the new price proves that the changed row has arrived before the next check.
  await screen.findByText(/^Soap: now .*0\.06/);
  // Back to no user, under whom both were dismissed; the price typed since isn't in the key, so
  // the notice stays hidden.
  act(() => useAuthStore.setState({ user: null }));
  expect(screen.queryByText('2 prices were corrected')).toBeNull();
});
