/*
 * Takes one price book from its making to a sale, through the merchant's pages and then the till,
 * and looks into the server's store at the end. The owner gives cocoa a price in the book and
 * switches the book on for the outlet. A partner tied to that book, and a member of the partner,
 * are then written straight to the store. So the price in the cart has to be found by way of
 * customer, member, partner and book.
 */
import { TINY } from '../server/testing';
import { expect, openAddress, test } from './fixtures';
import { addToCart, button, chooseCustomer, payBy, receipt } from './selling';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });
const [cocoa] = TINY.products;

test('a price book is made, filled and switched on, and a member’s receipt shows its price', async ({
  till,
  server,
}) => {
  await openAddress(till, '/merchant/price-books');
  await button(till, 'New price book').click();
  await till.getByLabel('Name', { exact: true }).fill('Hotels');
  await button(till, 'Save').click();
  await button(till, 'Prices of Hotels').click();
  await till.getByRole('checkbox', { name: new RegExp(`^${cocoa.name}`) }).click();
  await button(till, 'One by one').click();
  await till.getByLabel(new RegExp(`^Book price for ${cocoa.name}`)).fill('31.50');
  await till.getByRole('link', { name: 'Catalogs' }).click();
  // The link was pressed with a price still unsaved, so the page asks first. “Save 1” then shows
  // that staying kept the edit.
  await button(till, 'Stay').click();
  await button(till, 'Save 1').click();
  await expect(till.getByText('Price updates saved')).toBeVisible();
  await button(till, 'Done').click();

  await openAddress(till, '/merchant/outlets?tab=price_books');
  await till.getByRole('switch', { name: 'Hotels' }).click();
  await button(till, 'Save changes').click();
  await expect(till.getByText('Outlet settings saved.')).toBeVisible();
  const [book] = server.store.all('price_books');
  const of = { merchant_id: TINY.merchantId };
  server.store.change({}, (write) => {
    write.put('partners', { ...of, id: 'inn', name: 'The Inn', price_book_id: book?.id, is_active: true });
    write.put('partner_members', { ...of, id: 'member', partner_id: 'inn', customer_id: TINY.customerId });
  });

  await openAddress(till, '/store');
  await addToCart(till, cocoa);
  await chooseCustomer(till, String(server.store.get('customers', TINY.customerId)?.name));
  await expect(till.getByTestId('cart-total').last()).toContainText('31.50');
  const sheet = await payBy(till, 'Cash');
  await sheet.getByLabel('Amount received').fill('31.50');
  await button(sheet, 'Complete sale').click();
  await expect(receipt(till)).toContainText('31.50');
  // The 31.50 that was typed is stored as 3150 cents, and in one row only, as the arrays must
  // match in length too.
  expect(server.store.all('price_book_sell_options')).toMatchObject([{ sell_price_cents: 3150 }]);
});
