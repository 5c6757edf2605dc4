/*
 * Follows one product's price from the desk to a till, through a catalogue change, a partner's
 * price book and the switches that decide whether the book counts. The desk and the till are
 * opened separately on one server, so what the till reads has to come by way of that server. The
 * steps build on each other and can't be reordered.
 */
import { expect, it, vi } from 'vitest';
import { withLocalDb } from '@/db';
import { bookPrices, catalogPrices } from '@/features/catalog/prices/editors';
import { type PriceEditor, PriceSession } from '@/features/catalog/prices/price-session';
import { bookPriceForLine } from '@/lib/pricing/partner-book';
import { changesSince } from '@/lib/values/changes';
import { putOutletAssets } from '@/services/catalog/business-api-service';
import { createPriceBook, dismissPriceBooksMigration } from '@/services/catalog/price-books';
import { productService } from '@/services/catalog/product-service';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../server/testing';
import { expectNoDrift } from './drift';
import { openTill } from './tills';

const { merchantId, catalogId, storeId, customerId, pieceId, products } = TINY;
const [{ id: productId }] = products;
const server = withSignedInCashier();
const book = { id: 'hotels', name: 'Hotels', catalog_id: catalogId, valid_from: null, valid_to: null, is_active: true };

/**
 * Takes the steps in the order a session needs: pick, load, set the operation, review, save. One
 * product is picked, so exactly one saved price proves that the change went through before
 * anything relies on it.
 */
async function changeAll(editor: PriceEditor, percent: number): Promise<void> {
  const session = new PriceSession(editor);
  session.pick([productId]);
  await session.load('all');
  session.setOp({ kind: 'percent', direction: 'decrease', percent });
  session.review();
  await session.save();
  expect(session.state.getState().progress.saved).toBe(1);
}

it('has every till ask what the desk set, with a book only where it is switched on', { timeout: 120_000 }, async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const desk = await openTill(server(), 'Desk', TINY.owner);
  const till = await openTill(server(), 'Till');
  // Gives the catalogue price and the book price for the same product, the second being null where
  // no book applies to this customer at this outlet.
  const pricesAtTill = () =>
    till(async () => {
      await expectNoDrift(storeId);
      const product = (await productService.loadRegisterCatalog(storeId)).find(({ id }) => id === productId);
      const pricing = await withLocalDb((db) => loadPartnerPriceBookForCustomer(db, { storeId, customerId }));
      return [product?.price_cents, bookPriceForLine(pricing, productId, pieceId)];
    });

  await desk(async () => {
    await changeAll(catalogPrices(merchantId), 10);
    // The book has to exist before its prices can be edited. Its 50 per cent come off the
    // catalogue price already lowered by 10, so 4050 becomes 2025.
    await createPriceBook(storeId, book);
    await changeAll(
      bookPrices({ merchantId, storeId, bookId: book.id }, () => {}),
      50,
    );
  });
  // Written straight into the server's store. The three records tie the customer and the outlet to
  // one partner, and the partner to the book.
  server().store.change({}, (write) => {
    write.put('partners', {
      id: 'inn',
      merchant_id: merchantId,
      name: 'The Inn',
      price_book_id: book.id,
      is_active: true,
    });
    write.put('partner_members', { id: 'member', merchant_id: merchantId, partner_id: 'inn', customer_id: customerId });
    write.put('partner_outlets', { id: 'here', partner_id: 'inn', store_id: storeId, is_active: true });
  });
  // The partner brings the book, but the outlet doesn't list it yet, so only the catalogue price
  // has changed.
  expect(await pricesAtTill()).toEqual([4050, null]);
  await desk(() => putOutletAssets(merchantId, storeId, changesSince({}, { price_book_ids: [book.id] })));
  expect(await pricesAtTill()).toEqual([4050, 2025]);
  // The first argument repeats what was set before, so that the emptied list counts as a change.
  await desk(() =>
    putOutletAssets(merchantId, storeId, changesSince({ price_book_ids: [book.id] }, { price_book_ids: [] })),
  );
  expect(await pricesAtTill()).toEqual([4050, null]);

  // An older organisation's books count wherever a partner brings them, until it has been told.
  server().store.change({}, (write) => write.put('merchants', { id: merchantId, metadata: null }));
  // The outlet's list is still empty here; clearing the merchant's metadata alone brings the book
  // price back.
  expect(await pricesAtTill()).toEqual([4050, 2025]);
  await desk(() => dismissPriceBooksMigration(storeId));
  // After the dismissal the empty list decides again, and the book price goes.
  expect(await pricesAtTill()).toEqual([4050, null]);
});
