/*
 * Takes the bulk import through its ways in: a template file, a pasted list, the product library,
 * typing and photos of labels. Most tests open the import page as the owner, bring products in or
 * leave a draft, and then look at the result on the page, on the till or in the test server's
 * store. The server is the common ground: tests change roles, outlets and currencies there
 * directly, and read back what an import wrote.
 */
import type { Page } from '@playwright/test';
import { balanceAt } from '../server/books/stock/stock';
import { openSecondOutlet, TINY } from '../server/testing';
import { DESKTOP, expect, goTo, openAddress, test } from './fixtures';
import { button } from './selling';
import { enterOutlet, unlock } from './sign-in';

test.use({ actionTimeout: 20_000, viewport: DESKTOP });

const BOTTLE = 'Example Juice 1L (12x1L)';

/** One bottle and one carton, at their prices. */
async function ringUp(page: Page): Promise<void> {
  // The totals are those of the whole cart after each step: a bottle at 20.00, then a carton at
  // 240.00 on top, which makes 260.00.
  for (const [unit, total] of [
    ['Bottle', '20.00'],
    ['Carton', '260.00'],
  ] as const) {
    await button(page, `Add ${BOTTLE}`).click();
    await button(page.getByRole('dialog'), new RegExp(`^Add ${unit}`)).click();
    await expect(page.getByTestId('cart-total')).toContainText(`₵${total}`);
  }
}

test('a cashier is turned away by address, and let in once made a manager', async ({ till, server }) => {
  const upload = button(till, 'Upload a file');
  await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.cashier);
  await expect(till.getByText('Ask a manager for the right to import products.')).toBeVisible();
  // Checked after the refusal is on the page, as a page still loading would have no such button
  // either.
  await expect(upload).toHaveCount(0);

  // Changed in the server's store directly, behind the till's back, so the till has to learn of
  // it.
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  // One visit may still come too early for the new role. The page is therefore opened again on
  // every try, with a short wait for the button inside it.
  await expect(async () => {
    await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.cashier);
    await expect(upload).toBeVisible({ timeout: 5000 });
  }).toPass();
});

test.describe('the owner', () => {
  test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });

  test('imports the template, and two tills sell what it says', async ({ till, server, browser }) => {
    await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.owner);
    // The wait for the download, like the one for the file chooser below, begins before the click
    // that causes it; begun afterwards, it could miss the event.
    const download = till.waitForEvent('download');
    await button(till, 'Download template').click();
    const chooser = till.waitForEvent('filechooser');
    await button(till, 'Upload a file').click();
    // The template goes back in just as it was downloaded, so its own example rows are what is
    // imported.
    await (await chooser).setFiles(await (await download).path());
    await button(till, 'Add 2 new').click();
    await button(till, 'Import 2 ready products').click();
    await button(till, 'Import 2 products').click();
    await expect(till.getByText('2 imported · 0 failed.')).toBeVisible();

    const juice = server.store.all('products').find(({ sku }) => sku === 'EXAMPLE-1');
    // Prices are stored in hundredths: 2000 is the 20.00 that a bottle costs in ringUp.
    expect(juice).toMatchObject({ price_cents: 2000, cost_cents: 1500 });
    expect(balanceAt(server.store, TINY.storeId, String(juice?.id), TINY.floorId)).toBe(24);
    await openAddress(till, '/store');
    await ringUp(till);

    // A context of its own shares no storage with the first till, so this one can know the
    // products only from the server. It was not made by the fixture, hence the closing below.
    const nextDoor = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
    await nextDoor.goto(server.url);
    await enterOutlet(nextDoor, TINY.cashier);
    await ringUp(nextDoor);
    await nextDoor.context().close();
  });

  test('asks what a column holds, and shows what the till will sell before the list is added', async ({
    till,
    server,
  }) => {
    await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.owner);
    await button(till, /^Paste/).click();
    // "Carton Qty" can be read in two ways: as the pieces in a carton or as the cartons in stock.
    // The 4 of the first row is used for both readings below.
    const list = ['Paint,Carton Qty,Price per carton,Price per tin', 'Emulsion 4L,4,480,125', 'Varnish 2L,6,300,80'];
    await till.getByRole('dialog').getByRole('textbox').fill(list.join('\n'));
    await button(till, 'Go on').click();
    const samples = till.getByRole('region', { name: 'On your till' });
    await expect(samples.getByText('Carton of 4 ₵480.00 · Tin ₵125.00')).toBeVisible();
    // The sample already shows the first reading, a carton of 4, but nothing can be added until
    // the question is answered.
    await expect(button(till, 'Add')).toBeDisabled();
    // With this answer the 4 turns from the size of a carton into a count of cartons. The size is
    // then unknown, which is why the page asks for the tins per carton after the list is added.
    await till.getByRole('radio', { name: 'Cartons in stock' }).click();
    await expect(samples.getByText('4 cartons in stock')).toBeVisible();
    await button(till, 'Add 2 new').click();
    await expect(till.getByText(/^How many tins are in one carton/).first()).toBeVisible();
  });

  test('picks a product of the library by its barcode, step by step, and the till finds it by that', async ({
    till,
    server,
  }) => {
    const barcode = '6030200003772';
    await goTo(till, `${server.url}/merchant/bulk`, TINY.owner);
    await till.getByRole('radio', { name: 'Single items' }).click();
    await button(till, 'Next: Start').click();
    const library = till.getByRole('dialog', { name: 'Product library' });
    // Used twice, before the import and after it: the same barcode first selects the product and
    // later finds it in the catalogue.
    const find = async () => {
      await button(till, 'Pick from the product library').click();
      await library.getByLabel('Search the product library').fill(barcode);
    };
    await find();
    await expect(library.getByText('Kente malt 330 ml selected')).toBeVisible();
    await button(library, 'Add 1 product').click();

    await button(till, 'Next: Prices').click();
    await till.getByRole('textbox', { name: /^Selling price/ }).fill('9');
    await button(till, 'Next: Stock').click();
    await till.getByRole('radio', { name: 'Start without stock' }).click();
    await button(till, 'Next: Names').click();
    await button(till, 'Next: Check').click();
    await button(till, 'Next: Import').click();
    await button(till, 'Import 1 product').click();
    await expect(till.getByText('1 imported', { exact: true })).toBeVisible();

    await button(till, 'Add more').click();
    await button(till, 'Add from another source').click();
    await find();
    await expect(library.getByText('Kente malt 330 ml is already in your catalog')).toBeVisible();
    await button(library, 'Close').click();
    await openAddress(till, '/store');
    // The barcode was never typed into the product itself, so the till can find it only if the
    // import took it over from the library.
    await till.getByRole('searchbox', { name: 'Search products' }).fill(barcode);
    await expect(button(till, 'Add Kente malt 330 ml')).toBeVisible();
  });

  test('has a draft open in one tab at a time, and the next finds all that was typed', async ({ till, server }) => {
    await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.owner);
    await button(till, 'Type them in').click();
    await till.getByRole('textbox', { name: 'Product name · row 1' }).fill('Straw hat');

    // A page of the same context shares the first tab's storage, which is where the two can meet
    // over one draft.
    const second = await till.context().newPage();
    await second.goto(`${server.url}/merchant/bulk?view=table`);
    await unlock(second, TINY.owner);
    await expect(second.getByText('This draft is open in another tab')).toBeVisible();
    // Closed in the middle of a word, the tab saves what stands there.
    await till.getByRole('textbox', { name: 'Price · row 1' }).fill('45');
    // Without runBeforeUnload the tab would be closed without its unload handlers. With it, close
    // does not wait until the tab is gone, so the second tab's fields are checked with
    // expectations that try again.
    await till.close({ runBeforeUnload: true });
    await expect(second.getByRole('textbox', { name: 'Price · row 1' })).toHaveValue('45');
    await expect(second.getByRole('textbox', { name: 'Product name · row 1' })).toHaveValue('Straw hat');
  });

  test('comes back to the list of a shop that sells in francs, beside one that sells in cedis', async ({
    till,
    server,
  }) => {
    const { id } = openSecondOutlet(server.store);
    // Gives the second outlet a catalogue of its own and francs, while the first outlet stays as
    // it was. The address below names that catalogue.
    server.store.change({}, (write) => {
      write.put('catalogs', { id: 'abidjan', merchant_id: TINY.merchantId, name: 'Abidjan', is_active: true });
      write.put('stores', { id, catalog_id: 'abidjan', currency_code: 'XOF' });
    });
    const open = () => goTo(till, `${server.url}/merchant/bulk?view=table&catalogId=abidjan`, TINY.owner);
    await open();
    await button(till, 'Type them in').click();
    await till.getByRole('textbox', { name: 'Product name · row 1' }).fill('Savon');
    // The page is left right after this, so the draft must have been saved first; otherwise the
    // second opening might find the row empty.
    await expect(till.getByText('Draft saved on this device')).toBeVisible();
    await open();
    await expect(till.getByRole('textbox', { name: 'Product name · row 1' })).toHaveValue('Savon');
  });

  test('photographs a label offline, and its product shows the photo', async ({ till, server }) => {
    await goTo(till, `${server.url}/merchant/bulk?view=table`, TINY.owner);
    const label = await drawLabel(till, ['DELTA JUICE', 'Contents: 12 x 1L']);
    const choose = button(till, 'Choose photos');
    // The page has to be ready before the network goes, since it could not be loaded afterwards.
    await expect(choose).toBeVisible();
    await till.context().setOffline(true);
    const chooser = till.waitForEvent('filechooser');
    await choose.click();
    await (await chooser).setFiles({ name: 'label.jpg', mimeType: 'image/jpeg', buffer: label });
    await expect(till.getByText('1 photo saved on this device.')).toBeVisible();
    await till.context().setOffline(false);

    await button(till, /^Photos · 1/).click();
    await button(till, 'Process photos for 1 product').click();
    const name = till.getByRole('textbox', { name: 'Product name · row 1' });
    await button(till, /^All · 1/).click();
    // The text is read from the picture, which may take far longer than the usual wait. Its letter
    // case is left open here and in the patterns below.
    await expect(name).toHaveValue(/DELTA JUICE/i, { timeout: 60_000 });
    await till.getByRole('textbox', { name: 'Price · row 1' }).fill('240');
    await button(till, /^Open DELTA JUICE/i).click();
    // Which of the two questions appears depends on what was made of "12 x 1L" on the label;
    // either answer lets the import go on.
    await button(till, /^(This pack size is right|Sell as single items)$/)
      .first()
      .click();
    // Says what the 240 typed above stands for: a whole carton, not one piece.
    await till.getByRole('radio', { name: 'Price is for one Carton' }).click();
    await button(till, 'Import 1 ready product').click();
    await button(till, 'Import 1 product').click();
    await expect(till.getByText('1 imported · 0 failed.')).toBeVisible();
    const juice = server.store.all('products').find((product) => /delta juice/i.test(String(product.name)));
    // The photo may reach the server later than its product, so its row is waited for.
    await expect.poll(() => server.store.ofProduct('product_images', String(juice?.id))).toHaveLength(1);
  });
});

/** A photo of a pack, as JPEG. */
async function drawLabel(page: Page, lines: readonly string[]): Promise<Buffer> {
  // Drawn inside the page, because the canvas belongs to the browser. The function is sent there
  // as text and sees only what is passed in, hence the lines as an argument.
  const address = await page.evaluate((texts) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 });
    const pen = canvas.getContext('2d');
    if (!pen) throw new Error('Nothing to draw with.');
    pen.fillStyle = '#fff';
    pen.fillRect(0, 0, 1200, 800);
    pen.fillStyle = '#123';
    for (const [at, text] of texts.entries()) {
      // The first text is the large one, 130 px at height 260; the next has 60 px at height 500. A
      // third would lie at 740, just above the lower edge of 800.
      pen.font = `bold ${at ? 60 : 130}px sans-serif`;
      pen.fillText(text, 80, 260 + at * 240);
    }
    return canvas.toDataURL('image/jpeg', 0.95);
  }, lines);
  // A data URL holds its base64 after the first comma, and only that part is the picture.
  return Buffer.from(address.split(',')[1] ?? '', 'base64');
}
