/*
 * Drives the register with typed scans, quick taps, weights, paused sales, prices that change on
 * the server and a camera that sees a drawn code. The tests act fast or at awkward moments, then
 * check quantities and totals. With cocoa at 45.00 and sugar at 18.00, a scan that is lost,
 * counted twice or put into the wrong sale shows as a wrong sum. What is written to the server's
 * store has to reach the open page by itself, so a test waits until it is seen there. For the
 * camera, one helper marks each frame that is read and another counts the marks.
 */
import type { Page } from '@playwright/test';
import { encode } from 'uqr';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, openAddress, PHONE, test } from './fixtures';
import {
  addPacksAndWeights,
  addToCart,
  button,
  payBy,
  paymentSheet,
  placeOf,
  RICE,
  receipt,
  scan,
  tapInARow,
  tapTwice,
} from './selling';
import { locked, unlock } from './sign-in';

/** Finding products and keeping a sale, as far as only a browser shows it. */

const [COCOA, SUGAR] = TINY.products;

const total = (page: Page) => page.getByTestId('cart-total');

test.describe('at a counter', () => {
  test.use({ viewport: DESKTOP });

  test('a scanner that types sells wherever the focus is, also after a code that nobody knows', async ({ till }) => {
    await button(till, `Add ${COCOA.name}`).click();
    // Sugar is scanned by its barcode and by its SKU, which makes 2. The unknown code between them
    // must neither stop the second nor stay in the search field.
    for (const code of [SUGAR.barcode, '0000000000000', SUGAR.sku]) await scan(till, code);
    await expect(button(till, `Qty 2 ${SUGAR.name}`)).toBeVisible();
    await expect(button(till, `Qty 1 ${COCOA.name}`)).toBeVisible();
    await expect(till.getByRole('searchbox')).toHaveValue('');

    // And after a search whose text is still in the field.
    await till.keyboard.type('coc');
    await expect(button(till, `Add ${SUGAR.name}`)).toBeHidden();
    await button(till, `Add ${COCOA.name}`).click();
    await scan(till, SUGAR.barcode);
    // Two cocoa and three sugar: 90.00 + 54.00. Each scan from here on adds 18.00, so the totals
    // below show that every one counted once.
    await expect(total(till)).toContainText('144.00');

    // And behind a letter that was hit by mistake. Then the sale goes on by keyboard.
    await till.keyboard.type('ü');
    // Keeps the stray letter apart from the code that follows it.
    await till.waitForTimeout(100);
    await scan(till, SUGAR.barcode);
    await expect(total(till)).toContainText('162.00');
    await scan(till, SUGAR.barcode, 20, 200);
    await expect(total(till)).toContainText('180.00');
    await scan(till, SUGAR.barcode, 20, 0, 'Tab');
    await expect(total(till)).toContainText('198.00');
    await till.keyboard.press('Enter');
    await expect(paymentSheet(till)).toBeVisible();
  });

  test('a sale that is paused by its key is paused before whatever comes next', async ({ till }) => {
    // Two ways to begin the next sale, a scan and a tap. They are kept as functions so that each
    // runs only in its own round, after the pause.
    const goOn = [() => scan(till, SUGAR.barcode), () => button(till, `Add ${COCOA.name}`).click()];
    await button(till, `Add ${COCOA.name}`).click();
    for (const [paused, next] of goOn.entries()) {
      await till.keyboard.press('h');
      // The test does not wait to see the sale paused, only this short moment, so that the next
      // article comes while the pause may still be under way.
      await till.waitForTimeout(150);
      await next();
      await expect(button(till, `Paused sales: ${paused + 1}`)).toBeVisible();
      // Only the new article may be in the cart. If the sugar had still joined the cocoa in the
      // first round, the total would be 63.00 and not 18.00.
      await expect(total(till)).toContainText(['18.00', '45.00'][paused] ?? '');
    }
    // Whoever has no mouse goes on with the one that they resume.
    await till.keyboard.press('Tab');
    await button(till, 'Paused sales: 2').press('Enter');
    await button(till, /^Resume /)
      .first()
      .press('Enter');
    await expect(till.getByRole('dialog')).toBeHidden();
    await till.keyboard.press('Enter');
    await expect(paymentSheet(till)).toBeVisible();
  });

  test('a press that follows quickly elsewhere takes no line that has just moved there, and is never lost', async ({
    till,
  }) => {
    for (const { name } of TINY.products) await button(till, `Add ${name}`).click();
    const remove = ({ name }: { name: string }) => button(till, `Remove ${name}`);
    await till.waitForTimeout(200);
    // Both places are taken before the first tap. Once the cocoa is gone the lines below it move,
    // and the second tap lands where the sugar was. The third product, which may have come to that
    // place, has to stay.
    await tapInARow(till, [await placeOf(remove(COCOA)), await placeOf(remove(SUGAR))], 230);
    await expect(remove(COCOA)).toBeHidden();
    await expect(remove(TINY.products[2])).toBeVisible();

    // Measured while nothing covers the button, as the press below goes to bare coordinates.
    const cocoa = await placeOf(button(till, `Add ${COCOA.name}`));
    await button(till, 'Paused sales: 0').click();
    await expect(till.getByRole('dialog')).toBeVisible();
    await till.keyboard.press('Escape');
    await till.waitForTimeout(230);
    // The mouse is moved and pressed by hand because a click on the button would first wait until
    // nothing covers it. The press starts soon after the dialog was sent away and is held for 300
    // ms, and still it has to count.
    await till.mouse.move(cocoa.x, cocoa.y);
    await till.mouse.down();
    await till.waitForTimeout(300);
    await till.mouse.up();
    await expect(remove(COCOA)).toBeVisible();
  });

  test('a code that is only part of a product’s own is told, and stays in the search', async ({ till }) => {
    const part = SUGAR.barcode.slice(1);
    // The products have to be on the screen first, or the code would be looked up in a list that
    // is still empty.
    await expect(button(till, `Add ${SUGAR.name}`)).toBeVisible();
    await scan(till, part);
    await expect(till.getByText(`No product has the code ${part}.`)).toBeVisible();
    await expect(till.getByRole('searchbox')).toHaveValue(part);
    // The search looks for parts as well, so the text that stayed in the field still finds the
    // sugar by its barcode.
    await expect(button(till, `Add ${SUGAR.name}`)).toBeVisible();
  });

  test('Enter after a mistyped name rings up nothing, and leaves the similar ones to choose from', async ({ till }) => {
    await till.getByRole('searchbox').fill('suger');
    await expect(till.getByText(/similar names/)).toBeVisible();
    await till.getByRole('searchbox').press('Enter');
    await expect(till.getByText('No product has the code suger.')).toBeVisible();
    await expect(till.getByRole('searchbox')).toHaveValue('suger');
    // Enter chose none of the similar names. The sugar is rung up only when it is pressed, and the
    // scan after that adds the cocoa: 18.00 + 45.00 = 63.00.
    await expect(total(till)).toContainText('₵0.00');
    await button(till, `Add ${SUGAR.name}`).click();
    await expect(total(till)).toContainText('18.00');
    await scan(till, COCOA.barcode);
    await expect(total(till)).toContainText('63.00');
    await expect(till.getByText(/similar names/)).toBeHidden();
  });

  test('a car maker’s number that two makes have is told, and rings up neither', async ({ till, server }) => {
    // One SKU is the bare number and the other has the maker's name behind it. The scan equals the
    // first exactly, and still counts as belonging to both.
    server.store.change({}, (write) => {
      write.put('products', { id: COCOA.id, name: 'Toyota Brake pad', sku: '04465-02221' });
      write.put('products', { id: SUGAR.id, name: 'Akebono Brake pad', sku: '04465-02221 Akebono' });
    });
    // Waits until the new names have reached the till, as the scan would otherwise meet the old
    // products.
    await expect(button(till, 'Add Akebono Brake pad')).toBeVisible();
    await scan(till, '04465-02221');
    await expect(till.getByText(/^Several products have the code 04465-02221/)).toBeVisible();
    await expect(total(till)).toContainText('₵0.00');
  });

  test('an article is rung up whatever is open over the register, and its Enter presses nothing', async ({ till }) => {
    await button(till, `Add ${COCOA.name}`).click();
    // The name of each case is handed to the checks as their message, so a failure tells which
    // sheet was open.
    const sheets: [name: string, open: () => Promise<unknown>][] = [
      ['the paused sales', () => button(till, 'Paused sales: 0').click()],
      ['the customers', () => button(till, /^Customer: /).click()],
      ['the tenders', () => button(till, 'Checkout').click()],
      ['cash', () => payBy(till, 'Cash')],
    ];
    let scanned = 0;
    for (const [name, open] of sheets) {
      await open();
      await expect(till.getByRole('dialog'), name).toBeVisible();
      await scan(till, SUGAR.barcode);
      // The cart is never emptied between the cases, so the sugar counts up from 1 to 4, and each
      // scan must add exactly one while the sheet closes.
      scanned += 1;
      await expect(button(till, `Qty ${scanned} ${SUGAR.name}`), name).toBeVisible();
      await expect(till.getByRole('dialog'), name).toBeHidden();
    }
    // The next customer's first article, with the receipt still open.
    await payBy(till, 'Cash');
    await button(paymentSheet(till), 'Exact cash').click();
    await expect(receipt(till)).toBeVisible();
    await scan(till, COCOA.barcode, 60);
    await expect(button(till, `Qty 1 ${COCOA.name}`)).toBeVisible();
    // The cocoa alone, in a new sale. The one just paid came to 45.00 + 4 * 18.00 = 117.00, and
    // had the scan joined it, the total would be 162.00.
    await expect(total(till)).toContainText('45.00');
    // Elsewhere whoever goes by the scanner's beep is told.
    await openAddress(till, '/customers');
    // The customers' page has to be there before the scan, so that the code doesn't reach the
    // register that is being left.
    await expect(till.getByPlaceholder('Search name, phone or town')).toBeVisible();
    await scan(till, COCOA.barcode);
    await expect(till.getByText(`${COCOA.barcode} was not added.`)).toBeVisible();
  });

  test('what is weighed twice adds up, and a typed quantity counts when the next article is scanned', async ({
    till,
    server,
  }) => {
    addPacksAndWeights(server);
    const quantity = till.getByRole('dialog').getByRole('textbox');
    await addToCart(till, RICE);
    await quantity.fill('1.2');
    await button(till, 'Update').click();
    await addToCart(till, RICE);
    await expect(till.getByRole('dialog')).toContainText('1.2 kg in the cart');
    // The field starts empty although 1.2 kg are in the cart, because what is typed here is added:
    // 1.2 + 0.8 = 2.
    await expect(quantity).toHaveValue('');
    await quantity.fill('0.8');
    await button(till.getByRole('dialog'), 'Add').click();
    await expect(button(till, `Qty 2 ${RICE.name}`)).toBeVisible();

    await addToCart(till, RICE);
    await quantity.fill('0.5');
    // No button is pressed in the dialog. The scan itself has to accept the typed 0.5, which
    // brings the rice to 2.5, and then ring up the cocoa.
    await scan(till, COCOA.barcode);
    await button(till, `Qty 1 ${COCOA.name}`).click();
    await quantity.fill('12');
    await scan(till, COCOA.sku);
    // Opened from its line in the cart, the dialog sets the quantity and doesn't add to it: the 1
    // becomes 12, and the scanned cocoa makes it 13.
    await expect(button(till, `Qty 13 ${COCOA.name}`)).toBeVisible();
    await expect(button(till, `Qty 2 ½ ${RICE.name}`)).toBeVisible();

    // What can't be had is said, as nobody looks at the screen between two beeps.
    await button(till, `Qty 13 ${COCOA.name}`).click();
    await quantity.fill('1.5');
    await scan(till, COCOA.barcode);
    await expect(till.getByText(/1.5 was not taken/)).toBeVisible();
    // The 1.5 is refused but the scan still counts, so the quantity goes from 13 to 14.
    await expect(button(till, `Qty 14 ${COCOA.name}`)).toBeVisible();
  });

  test('what is scanned while the till opens is sold, however slowly its code comes', async ({ till, server }) => {
    await goTo(till, `${server.url}/customers`, TINY.cashier);
    // Set only after the customers' page was opened, so the application runs already and just the
    // code that it still loads comes a second late. The scan below is typed during that second.
    await till.route(/\.js/, async (code) => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      await code.continue();
    });
    await till.getByRole('link', { name: 'Till', exact: true }).click();
    await scan(till, SUGAR.barcode);
    await expect(button(till, `Qty 1 ${SUGAR.name}`)).toBeVisible();
    await expect(till.getByRole('searchbox')).toHaveValue('');
  });

  test('what is scanned at a locked till is no passcode, and a name typed with one finger sets off nothing', async ({
    till,
  }) => {
    await button(till, `Add ${COCOA.name}`).click();
    // At 600 ms between the letters nothing looks like a scanner, and the letters have to end up
    // in the search rather than act as keys of the register.
    await till.keyboard.type('coke', { delay: 600 });
    await expect(till.getByRole('searchbox')).toHaveValue('coke');

    await button(till, 'Lock').click();
    await expect(locked(till)).toBeVisible();
    // Three wrong ones would shut the cashier out.
    for (const end of ['', 'Tab', 'Enter']) {
      // Nine scans, with each ending at each speed. The count of digits must stay at 0 after every
      // one, and the right passcode must still open the till afterwards.
      for (const gapMs of [20, 60, 75]) {
        await scan(till, SUGAR.barcode, gapMs, 0, end);
        await expect(till.getByRole('img', { name: '0 of 6 digits entered' })).toBeVisible();
      }
    }
    await unlock(till, TINY.cashier);
    // The passcode's digits don't belong to a code that follows at once.
    await scan(till, SUGAR.barcode);
    await expect(button(till, `Qty 1 ${SUGAR.name}`)).toBeVisible();
  });

  test('a price that changes elsewhere reaches the open cart, and the cashier is told', async ({ till, server }) => {
    await button(till, `Add ${COCOA.name}`).click();
    server.store.change({}, (write) => write.put('products', { id: COCOA.id, price_cents: 4700 }));
    // The page is not opened again: the new price has to arrive by itself, which may take a while.
    await expect(total(till)).toContainText('47.00', { timeout: 20_000 });
    await expect(till.getByText('The price of 1 item was updated.')).toBeVisible();
    await button(till, 'Checkout').click();
    await expect(paymentSheet(till)).toContainText('GH₵47.00');
    server.store.change({}, (write) => write.put('products', { id: COCOA.id, price_cents: 4900 }));
    // With the payment open, the amount to pay stays at 47.00 although the price is now 49.00, and
    // the sheet says so. The customer may have been told that amount already.
    await expect(paymentSheet(till)).toContainText('GH₵47.00 before the prices changed');
  });
});

test.describe('on a phone', () => {
  // The test without a network relies on the service worker, and with the permission granted
  // beforehand no question of the browser stands before the camera.
  test.use({ viewport: PHONE, serviceWorkers: 'allow', permissions: ['camera'] });

  test('the second half of a double tap presses nothing that has come under the finger', async ({ till, server }) => {
    addPacksAndWeights(server);
    const units = till.getByRole('dialog', { name: 'Choose Unit' });
    const sugar = button(till, `Add ${SUGAR.name}`);
    await expect(till.getByText('₵12.50').first()).toBeVisible();
    await tapTwice(sugar);
    // The first tap opened the choice of units. A count of 0 shows that the second one, which
    // lands on what has just opened, added nothing.
    await expect(button(units, 'Carton: 0 in cart')).toBeVisible();
    await button(units, 'Add Carton').click();

    await button(till, `Add ${COCOA.name}`).click();
    const cart = button(till, 'Open cart');
    await tapTwice(cart);
    await expect(button(till, 'Checkout')).toBeVisible();
    await expect(paymentSheet(till)).toBeHidden();
    const sugarLine = button(till, `Remove ${SUGAR.name}`);
    // When the sugar's line goes, the cocoa's may move up under the finger, and the second tap
    // must not remove it too.
    await tapTwice(sugarLine);
    await expect(sugarLine).toBeHidden();
    await expect(button(till, `Remove ${COCOA.name}`)).toBeVisible();
  });

  test('a paused sale outlives a reload, and changes places with the open one', async ({ till, server }) => {
    await button(till, `Add ${COCOA.name}`).click();
    await expect(till.getByRole('tablist')).toBeHidden();
    await button(till, 'Open cart').click();
    await button(till, 'Pause sale').click();
    await expect(till).toHaveURL(/\/store$/);
    await expect(till.getByRole('tablist', { includeHidden: true })).toBeVisible();

    await goTo(till, `${server.url}/store`, TINY.cashier);
    await button(till, `Add ${SUGAR.name}`).click();
    // Resuming the cocoa puts the open sugar sale in its place. So the number of paused sales is 1
    // before and after, and only the contents tell that they were exchanged.
    await button(till, 'Paused sales: 1').click();
    await button(till, /^Resume /).click();
    await expect(till.getByText('Total: ₵45.00').last()).toBeVisible();
    await button(till, 'Paused sales: 1').click();
    await expect(till.getByRole('dialog')).toContainText(SUGAR.name);
  });

  test('an article that is scanned on the cart’s page joins the sale, and presses no button there', async ({
    till,
  }) => {
    await button(till, `Add ${COCOA.name}`).click();
    await button(till, 'Open cart').click();
    await button(till, `Increase ${COCOA.name}`).click();
    await scan(till, SUGAR.barcode);
    await expect(till.getByText(SUGAR.name).last()).toBeVisible();
    // Two cocoa and one sugar: 90.00 + 18.00. Had the scan's Enter pressed the button that was
    // used last, a third cocoa would make it 153.00.
    await expect(till.getByText('₵108.00').filter({ visible: true }).first()).toBeVisible();
    await button(till, `Qty 2 ${COCOA.name}`).last().click();
    await till.getByRole('dialog').getByRole('textbox').fill('10');
    await scan(till, SUGAR.barcode);
    // The typed 10 was accepted by the scan: 10 * 45.00 + 2 * 18.00 = 486.00.
    await expect(till.getByText('₵486.00').filter({ visible: true }).first()).toBeVisible();
  });

  test('the cart’s page hears of a new price, also when it is opened anew', async ({ till, server }) => {
    await button(till, `Add ${COCOA.name}`).click();
    await button(till, 'Open cart').click();
    const costs = (cents: number) =>
      server.store.change({}, (write) => write.put('products', { id: COCOA.id, price_cents: cents }));
    const due = (amount: string) => expect(till.getByText(amount).filter({ visible: true }).first()).toBeVisible();
    costs(4700);
    await due('₵47.00');
    // Goes straight to the cart's address, so this page has to bring the current price and listen
    // for the next one without the till's page before it.
    await goTo(till, `${server.url}/cart`, TINY.cashier);
    await due('₵47.00');
    costs(4900);
    await due('₵49.00');
  });

  test('the camera reads a code without a network, once however long it is in sight', async ({ till }) => {
    // Without a worker in control nothing could answer the page's requests once the network is
    // gone.
    await till.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 60_000 });
    await till.context().setOffline(true);
    // Has to come before the scanner is opened, as it replaces the function that asks for the
    // camera.
    await showToCamera(till, SUGAR.barcode);
    await button(till, 'Scan barcode').click();
    await expect(till.getByText(`Added ${SUGAR.name}`)).toBeVisible({ timeout: 20_000 });
    const seen = await framesRead(till);
    // At least four more frames are read after the article was added, all with the same code in
    // sight. The cart must still hold one item.
    await expect.poll(() => framesRead(till)).toBeGreaterThan(seen + 3);
    await expect(till.getByRole('dialog')).toContainText('1 item · ₵18.00');
  });

  test('the camera reads a code also where the browser’s own decoder finds none', async ({ till }) => {
    // Replaces the browser's detector by one that answers with an empty list, so the code can only
    // be found by other means. It lasts until the page is loaded again, hence no navigation in
    // between.
    await till.evaluate(() => {
      class Blind {
        async detect() {
          return [];
        }
      }
      Object.assign(globalThis, { BarcodeDetector: Blind });
    });
    await showToCamera(till, SUGAR.barcode);
    await button(till, 'Scan barcode').click();
    await expect(till.getByText(`Added ${SUGAR.name}`)).toBeVisible();
  });
});

/**
 * Counts the marks that showToCamera sets, so it gives 0 on a page where that was not called.
 */
const framesRead = (page: Page) => page.evaluate(() => performance.getEntriesByName('frame read').length);

/** The camera sees nothing but this code. */
function showToCamera(page: Page, code: string): Promise<void> {
  return page.evaluate(
    (matrix) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 480 });
      const pen = canvas.getContext('2d');
      // Whole pixels for each square keep the edges sharp. A matrix of 29 squares gets 480 / 29,
      // rounded down to 16 pixels each, and a strip of 16 pixels at the right and the bottom stays
      // unpainted.
      const side = Math.floor(canvas.width / matrix.length);
      // The stream gives a new frame only when the canvas is painted, so the same picture is drawn
      // ten times a second.
      setInterval(() => {
        if (!pen) return;
        for (const [y, row] of matrix.entries()) {
          for (const [x, isDark] of row.entries()) {
            pen.fillStyle = isDark ? 'black' : 'white';
            pen.fillRect(x * side, y * side, side, side);
          }
        }
      }, 100);
      navigator.mediaDevices.getUserMedia = async () => canvas.captureStream();
      // The browser's own function is kept before it is replaced, as the new one sets a mark and
      // then calls it. Called by its global name it would call itself without end.
      const read = createImageBitmap;
      globalThis.createImageBitmap = (source: ImageBitmapSource) => {
        performance.mark('frame read');
        return read(source);
      };
    },
    encode(code, { border: 4 }).data,
  );
}
