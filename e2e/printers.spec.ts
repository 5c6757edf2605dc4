/*
 * Checks receipts on three ways out: a serial printer, the browser's print dialog, and a window
 * with a page to print. Printer and dialog are replaced by functions that hand the output over to
 * the test, where it outlives a reload of the page. They have to be in place before the page is
 * loaded, so the tests that use them install them first and open the till afterwards. The layout
 * is checked apart from that, by rendering a receipt for each roll and converting between
 * millimetres, CSS pixels and PDF points.
 */
import type { Page } from '@playwright/test';
import { signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { expect, goTo, openAddress, test } from './fixtures';
import { addToCart, button, nextCustomer, payBy, receipt } from './selling';

/** A USB printer that all tabs reach, with a power switch. */
async function plugInPrinter(page: Page) {
  const printer = { isOn: true, paper: '' };
  // The printer's state lives in the test and not in a page, so what any tab prints lands on the
  // same paper, and isOn switches it for all tabs at once. While it is off, the call in the page
  // rejects.
  await page.context().exposeFunction('toPrinter', (bytes: string) => {
    if (!printer.isOn) throw new Error('The device has been lost.');
    printer.paper += bytes;
  });
  // Runs in each page of the context before the page's own code, from the next navigation on.
  // Every byte becomes one character, so plain text can be found on the paper. Opening the port
  // sends an empty string, which prints nothing but fails while the printer is off.
  await page.context().addInitScript(`{
    const writer = { write: (bytes) => toPrinter(String.fromCharCode(...bytes)), close: async () => {}, releaseLock() {} };
    const port = {
      writable: { getWriter: () => writer },
      getInfo: () => ({ usbVendorId: 0x0416, usbProductId: 1 }),
      open: () => toPrinter(''),
      close: async () => {},
      addEventListener() {},
    };
    Object.defineProperty(navigator, 'serial', { value: { getPorts: async () => [port], requestPort: async () => port } });
  }`);
  return printer;
}

async function setUpPrinter(till: Page, url: string): Promise<void> {
  const press = (name: string | RegExp) => till.getByRole('button', { name }).click();
  await goTo(till, `${url}/printer-settings`, TINY.cashier);
  await press('Add printer');
  await press(/^USB cable/);
  await press('Yes, it printed');
  await press(/^58 mm/);
  for (let step = 0; step < 3; step++) await press('Continue');
  await press('OK');
  await expect(till.getByText('Connected · 58mm')).toBeVisible();
}

test('a cashier sets up a USB printer, and two tabs print a waiting receipt once', async ({
  till,
  server,
  context,
}) => {
  const printer = await plugInPrinter(till);
  await setUpPrinter(till, server.url);
  expect(printer.paper).toContain('TEST PRINT');

  printer.isOn = false;
  // Tabs of one origin share their local storage, so both find this same job when they are opened
  // below.
  await till.evaluate(() => {
    const job = { id: 'job', data: 'RECEIPT 17', priority: 'normal', status: 'pending', attempts: 0, maxAttempts: 60 };
    localStorage.setItem('pos:print-queue', JSON.stringify([{ ...job, createdAt: Date.now() }]));
  });
  await goTo(till, `${server.url}/printer-settings`, TINY.cashier);
  const other = await context.newPage();
  await goTo(other, `${server.url}/printer-settings`, TINY.cashier);
  for (const tab of [till, other]) await expect(tab.getByText('Cannot connect to printer')).toBeVisible();

  printer.isOn = true;
  for (const tab of [till, other]) await expect(tab.getByText('Nothing is waiting')).toBeVisible({ timeout: 30_000 });
  // The pattern is global, so each copy counts: one from each tab would make 2. No copy at all
  // gives null, which fails as well.
  expect(printer.paper.match(/RECEIPT 17/g)).toHaveLength(1);
});

test('a receipt has the address that the owner changed while the till was selling', async ({ till, server }) => {
  const printer = await plugInPrinter(till);
  await setUpPrinter(till, server.url);
  const owner = await signIn(server, TINY.owner);
  const move = (address_line1: string) => owner.put(`/stores/${TINY.storeId}/profile`, { address_line1 });
  await move('7 Station Road');
  await goTo(till, `${server.url}/store`, TINY.cashier);
  // The paper is emptied first, or the words of the receipt before would end the wait at once. It
  // ends with the next customer because the poll below runs the whole sale again and again until
  // the new address is printed.
  const sellAndPrint = async () => {
    printer.paper = '';
    await addToCart(till, TINY.products[0]);
    await payBy(till, 'Exact cash');
    await button(receipt(till), 'Print Receipt').click();
    await expect.poll(() => printer.paper).toContain('Thank you');
    await nextCustomer(till);
    return printer.paper;
  };
  expect(await sellAndPrint()).toContain('7 Station Road');
  await move('12 Harbour Lane');
  // The till hears of it within seconds, and goes on selling meanwhile.
  await expect.poll(sellAndPrint, { timeout: 60_000 }).toContain('12 Harbour Lane');
});

/**
 * CSS pixels in a millimetre: an inch is 96 pixels or 25.4 mm, so 80 mm are about 302 pixels.
 */
const MM = 96 / 25.4;

/** The paper of the printer's driver, how much of its width is printed on, and its length. */
const ROLLS = [
  [80, 72, 297],
  [58, 48, 210],
] as const;

async function fitsEachRoll(page: Page): Promise<void> {
  await page.emulateMedia({ media: 'print' });
  for (const [width, printable, height] of ROLLS) {
    // A page that asks for a size of its own would come out in the middle of the paper.
    const file = await page.pdf({ width: `${width}mm`, height: `${height}mm`, preferCSSPageSize: true });
    // A PDF gives its page size in points, 72 to the inch: 80 mm are about 226.8 points, and 226.8
    // / 72 * 25.4 is rounded to 80 again. Where nothing matches, the list stays empty and the
    // comparison fails.
    const [, ...points] = /MediaBox \[0 0 ([\d.]+) ([\d.]+)/.exec(file.toString('latin1')) ?? [];
    expect(points.map((point) => Math.round((Number(point) / 72) * 25.4))).toEqual([width, height]);

    // The PDF tells only the size of the paper. Where the lines stand is measured in the page
    // itself, with print styles and a viewport as large as the paper.
    await page.setViewportSize({ width: Math.round(width * MM), height: Math.round(height * MM) });
    const placeOfLine = (text: string) => page.getByText(text).filter({ visible: true }).boundingBox();
    const total = await placeOfLine('GOODS TOTAL');
    // The line must be narrower than the printable width, but by less than 4 mm: between 68 and 72
    // mm on the wide roll, between 44 and 48 mm on the other. A missing line counts as 0 and
    // fails.
    expect(Math.abs((total?.width ?? 0) / MM - printable + 2)).toBeLessThan(2);
    expect((await placeOfLine('Tiny Shop'))?.y).toBeLessThan(20 * MM);
  }
}

async function sellAndPrint(till: Page): Promise<void> {
  await addToCart(till, TINY.products[0]);
  await payBy(till, 'Exact cash');
  await button(receipt(till), 'Print Receipt').click();
}

test('a computer asks once how receipts are printed, and a printer that is set up later goes first', async ({
  till,
  server,
  context,
}) => {
  const printer = await plugInPrinter(till);
  const printed: string[] = [];
  await till.exposeFunction('toDialog', (html: string) => printed.push(html));
  // Whichever window prints hands over its own document. That may be a frame, hence the way
  // through top to the exposed function. As no dialog opens, the event that would follow its
  // closing is sent by hand.
  await till.addInitScript(`window.print = () => {
    top.toDialog(document.documentElement.outerHTML);
    dispatchEvent(new Event('afterprint'));
  }`);
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await sellAndPrint(till);
  await button(till, /^AirPrint/).click();
  await expect.poll(() => printed).toHaveLength(1);
  await nextCustomer(till);
  await sellAndPrint(till);
  // Nothing was chosen this time, so the second page shows that the first answer was kept.
  await expect.poll(() => printed).toHaveLength(2);
  await nextCustomer(till);
  const paper = await context.newPage();
  await paper.setContent(String(printed[0]));
  await fitsEachRoll(paper);
  await paper.close();

  // Labels want other paper.
  await openAddress(till, `/product/${TINY.products[0].id}`);
  await button(till, 'Print label').click();
  await button(till.getByRole('dialog'), 'Print label').click();
  await expect(till.getByRole('heading', { name: 'Printer Setup' })).toBeVisible();

  await setUpPrinter(till, server.url);
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await sellAndPrint(till);
  await expect.poll(() => printer.paper).toContain('Thank you');
  // Still the two from before: the last receipt went to the printer, and not to the dialog as
  // well.
  expect(printed).toHaveLength(2);
});

test.describe('on a tablet', () => {
  test.use({ userAgent: 'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 Chrome/140.0.0.0 Safari/537.36' });

  test('each receipt has a window of its own, whose page fits the paper', async ({ till }) => {
    await sellAndPrint(till);
    // In the first round the window is closed unused, in the second its page is measured. In
    // between, Print Receipt has to offer the choice again.
    for (const look of [(page: Page) => page.close(), fitsEachRoll]) {
      // The wait starts before the click, as a window that opened earlier would be missed.
      const opened = till.waitForEvent('popup');
      await button(till, /^AirPrint/).click();
      const page = await opened;
      await page.getByRole('button', { name: /Print Receipt/ }).waitFor();
      await look(page);
      await button(receipt(till), 'Print Receipt').click();
    }
  });
});
