/*
 * Checks the question asked before a catalog change between two currencies, running the real
 * preview against a test server and catching the message where the action sheet would show it.
 */
import { expect, it } from 'vitest';
import { registerActionSheet } from '@/components/overlays/alerts';
import { withSignedInCashier } from '@/services/session/testing';
import { joinTeam } from '../../../server/books/outlets';
import { openSecondOutlet, TINY } from '../../../server/testing';
import { confirmCatalogChange } from './confirm-catalog-change';

const server = withSignedInCashier();

it('says that 20 cedis would be 20 francs, before a shop in Abidjan sells what one in Accra has priced', async () => {
  const { id } = openSecondOutlet(server().store);
  server().store.change({}, (write) => {
    joinTeam(write, { storeId: id, userId: TINY.cashier.id, role: 'owner' });
    // No catalog yet and another currency: the products would join, and their figures would change
    // meaning.
    write.put('stores', { id, catalog_id: null, currency_code: 'XOF' });
  });
  // The sheet is registered before the question is asked, or the request would have nobody to
  // catch it.
  const asked = new Promise((resolve) => {
    registerActionSheet((request) => resolve(request?.message));
  });
  // Not awaited, since nobody answers the sheet in this test.
  void confirmCatalogChange(TINY.merchantId, id, TINY.catalogId);
  expect(await asked).toMatch(/^Prices and costs keep their figures: ₵20.00 becomes F\sCFA\s20\. 0 products leave/);
});
