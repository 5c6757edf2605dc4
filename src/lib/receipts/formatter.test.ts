/*
 * Checks receipts and price labels by their finished output: the exact text for layout and sums,
 * the printer bytes for commands, barcodes and the fiscal stamp. Receipt cases hand their changes
 * to receiptOf and format the result, so a case spells out only what differs from the sample sale
 * of GH₵132.00. Where padding doesn't matter, textOf levels it out. The bytes are judged by a
 * parser and a barcode reader from other packages, so a mistake in writing them isn't repeated in
 * reading them.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { describe, expect, it } from 'vitest';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { ESCPOS } from '@/constants/printing';
import { toPrinterBytes } from '@/lib/printing/code-page';
import { rasterImageSizeDots, splitEscpos } from '@/lib/printing/escpos-text';
import { buildTaxBreakdownSnapshot } from '@/lib/tax';
import { buildSaleReceiptA4Html } from './a4-receipt';
import { formatReceipt, type ReceiptFormatOptions } from './formatter';
import { formatPriceLabel } from './labels';
import type { ReceiptTransaction } from './receipt-data';
import { describeReceiptMoney } from './receipt-rows';
import { escposToPlainText } from './slip/renderings';
import { receiptOf, STAMP } from './testing';

const require = createRequire(import.meta.url);
const TEMPLATES = ['standard', 'compact', 'detailed', 'kitchen', 'merchant'] as const;

/**
 * Latin1 makes one byte of each character, so this needs text that went through toPrinterBytes: a
 * character above 0xFF would lose its upper half.
 */
const parse = (bytes: string) => require('npos').parser().analyze(Buffer.from(bytes, 'latin1'));
const commandsOf = (escpos: string) => splitEscpos(escpos).filter(({ kind }) => kind === 'command');
/**
 * Runs of spaces shrink to one, so that the expected lines needn't count columns. Line breaks
 * stay, and with them the order of the lines is still checked.
 */
const textOf = (changes: Partial<ReceiptTransaction>, options?: ReceiptFormatOptions) =>
  formatReceipt(receiptOf(changes), '80mm', options).plainText.replace(/ +/g, ' ');

async function scan(picture: string): Promise<string | undefined> {
  const { width, height } = rasterImageSizeDots(picture, 0);
  // The dots start after the 8 bytes of the command's header, eight to a byte with the leftmost in
  // the highest bit, and a set bit is black. Dot 10 is thus read from byte 8 + 1 with the mask
  // 0x20.
  const shade = (dot: number) => (picture.charCodeAt(8 + (dot >> 3)) & (0x80 >> (dot % 8)) ? 0 : 255);
  // The reader takes four values a dot: the shade three times and then an opacity of 255.
  const data = Uint8ClampedArray.from({ length: width * height * 4 }, (_, at) => (at % 4 === 3 ? 255 : shade(at >> 2)));
  const wasm = readFileSync(require.resolve('zxing-wasm/reader/zxing_reader.wasm'));
  // Handing over the binary from disk keeps the reader from fetching it. The copy is needed
  // because the buffer beneath a Node Buffer may be larger than the file's own bytes.
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } });
  return (await readBarcodes({ data, width, height, colorSpace: 'srgb' }))[0]?.text;
}

it('lays a cash sale out on narrow paper, dated in the zone of its outlet', () => {
  const { plainText } = formatReceipt(receiptOf(), '58mm', { timezone: 'Africa/Lagos', scaleFactor: 2 });
  // Prices include tax. The lines come to 102.00 + 18.00 + 12.00 = 132.00, of which 15.00 + 2.50 +
  // 2.50 = 20.00 is tax, so the subtotal is 112.00. The rules stay 32 characters wide although the
  // scale factor is 2.
  expect(plainText).toBe(`Vesk POS · Android
================================
Adom Corner Shop
45 Oxford Street, Osu, Accra
Tel: +233302000002
================================
CUSTOMER
Ɔsɛe Tutu
================================
SALES RECEIPT
================================
Date: 06 Mar 2026
TXN#: 000001
CASHIER Kofi Boateng
--------------------------------
Evaporated full cream milk, ..
1 x GH₵102.00        GH₵102.00
  ctn (12 base units)
  Base qty: 12
Rice  0.75 x GH₵24.00 GH₵18.00
  kg
Sugar bread
1 x GH₵12.00          GH₵12.00
--------------------------------
Subtotal:            GH₵112.00
VAT:                  GH₵15.00
NHIL:                  GH₵2.50
GETFund:               GH₵2.50
================================
GOODS TOTAL:         GH₵132.00
================================
Payment Method:           CASH
Amount Received:     GH₵150.00
Change:               GH₵18.00
Status:              COMPLETED
--------------------------------
Thank you for your business!
Please visit us again
${'\n'.repeat(6)}`);
});

it('lays out a name alike, whether its accents are characters of their own or not', () => {
  // The name has 15 characters in NFD and 13 in NFC, as è and î each fall into a letter and an
  // accent. Padding by the raw length would shift the columns by two.
  const slips = (['NFD', 'NFC'] as const).map((form) => {
    const item = { product_id: 'creme', product_name: 'Crème fraîche'.normalize(form), quantity: 1 };
    const items = [{ ...item, unit_price_cents: 4500, subtotal_cents: 4500 }];
    return formatReceipt(receiptOf({ items }), '80mm').plainText;
  });
  expect(slips[0]).toBe(slips[1]);
});

it('adds up for a return, too, on the slip as on the page', () => {
  const goods = { product_id: 'cocoa', product_name: 'Cocoa', quantity: -1, unit_price_cents: 4500 };
  // With no breakdown the tax is one line, taken from tax_cents. The subtotal is -4500 - (-750) =
  // -3750, so all three amounts keep the sign of the return.
  const back = { total_amount_cents: -4500, tax_cents: -750, tax_breakdown: null, metadata: { receiptType: 'return' } };
  const sale = { ...back, items: [{ ...goods, subtotal_cents: -4500 }] };
  const money = textOf(sale).match(/^(Subtotal|Tax|GOODS).*/gm);
  expect(money).toEqual(['Subtotal: -GH₵37.50', 'Tax: -GH₵7.50', 'GOODS TOTAL: -GH₵45.00']);
  const { totals, total } = describeReceiptMoney(receiptOf(sale).transaction);
  // The page holds its total apart from the other rows, so it is added here to compare both in the
  // order of the slip.
  expect([...totals.map((row) => row.join(': ')), `GOODS TOTAL: ${total}`]).toEqual(money);
});

describe.each(['58mm', '80mm'] as const)('on %s', (paper) => {
  const bytesOf = (options: ReceiptFormatOptions) =>
    toPrinterBytes(formatReceipt(receiptOf(), paper, { fiscal: STAMP, ...options }).escpos, paper);

  it.each(TEMPLATES)('the %s receipt is taken whole by an independent parser', (template) => {
    const bytes = bytesOf({ template, scaleFactor: 1.5 });
    expect(parse(bytes).error).toBeFalsy();
    // The name is Ɔsɛe Tutu on the plain slip; for the printer its letters become ones that fit a
    // single byte, as the cedi sign becomes GHC below.
    expect(bytes).toContain('Osee Tutu');
    expect(bytes).toMatch(/^[^\u0100-\uffff]*$/);
    if (template !== 'kitchen') expect(bytes).toContain('GHC132.00');
  });

  it('an independent reader reads the stamp back', async () => {
    // GS v 0 is the command that prints a raster image. Comparing the whole list also proves that
    // the stamp is the only picture on the receipt.
    const pictures = commandsOf(bytesOf({})).filter(({ bytes }) => bytes.startsWith('\x1dv0'));
    expect(await Promise.all(pictures.map(({ bytes }) => scan(bytes)))).toEqual([STAMP.qr_payload]);
  });
});

it.each(TEMPLATES)('no text of a sale gives the printer a command, or the %s page markup', (template) => {
  // Puts the same text wherever a sale, its shop or its stamp can carry some, so one name tries
  // all those places at once.
  const named = (name: string) => {
    const item = { product_id: 'p', product_name: name, sku: name, selected_uom_name: name };
    const receipt = receiptOf({
      cashier_name: name,
      payment_method: 'cheque',
      payment_reference: name,
      items: [{ ...item, quantity: 1, unit_price_cents: 1, subtotal_cents: 1 }],
      metadata: { customerName: name, cheque_details: JSON.stringify({ cheque_number: name }) },
    });
    const options = { template, customFooter: name, fiscal: { ...STAMP, signature: name } };
    const data = { ...receipt, store: { name, location: name } };
    return { ...formatReceipt(data, '80mm', options), a4: buildSaleReceiptA4Html(data) };
  };
  // Beside the tag for underlining, this holds the commands that open the cash drawer (ESC p) and
  // cut the paper (GS V). If either got through, the list of commands would differ from that of a
  // plain name.
  const hostile = named('<u>\x1bp\x00\x19\x19\x1dV\x00');
  expect(commandsOf(hostile.escpos)).toEqual(commandsOf(named('Ama').escpos));
  expect(hostile.html + hostile.a4).not.toMatch(/<u>/i);
});

/** At 73.60 in place of 80.00, and a coupon for the rest of 17.5 %. */
const MEMBER_SALE: Partial<ReceiptTransaction> = {
  items: [
    {
      product_id: 'rice',
      product_name: 'Rice',
      quantity: 2,
      unit_price_cents: 7360,
      subtotal_cents: 14_720,
      price_source: 'price_book',
      public_unit_price_cents: 8000,
    },
  ],
  metadata: { coupon_discount_cents: 1520 },
};

// Savings are the difference of two rounded lines, not a rounded difference of prices. In cedis
// 1.25 x 800 = 1000 less 938 is 62, where 1.25 x 50 = 62.5 would round to 63. In francs 1.85 x
// 75,000 = 138,750 becomes the whole 138,800, and less 130,100 that is 87 francs.
it.each([
  ['GHS', 1.25, 800, 750, 938, 'You saved GH₵0.62\n'],
  ['XOF', 1.85, 75_000, 70_300, 130_100, 'You saved F\u00a0CFA\u00a087\n'],
])('says in %s what a member saved on weighed goods, as their lines add up', (currency_code, ...figures) => {
  const [quantity, public_unit_price_cents, unit_price_cents, subtotal_cents, saved] = figures;
  const prices = { public_unit_price_cents, unit_price_cents, subtotal_cents, price_source: 'price_book' };
  const items = [{ product_id: 'rice', product_name: 'Rice', quantity, ...prices }];
  const data = receiptOf({ items, total_amount_cents: subtotal_cents });
  const { escpos } = formatReceipt({ ...data, store: { name: 'Adom', currency_code } }, '80mm');
  expect(escposToPlainText(escpos)).toContain(saved);
});

it('states tax in whole francs, on paper and on the page', () => {
  // The tax of 3 065.63 is shown as 3 066, and the subtotal takes up the difference: 1,703,137 +
  // 306,563 - 306,600 = 1,703,100. So 17 031 and 3 066 still add up to the total of 20 097.
  const tax_breakdown = buildTaxBreakdownSnapshot([{ code: 'TVA', name: 'TVA', rate_percent: 18, cents: 306_563 }]);
  const total = { total_amount_cents: 2_009_700, metadata: { subtotal_cents: 1_703_137 } };
  const data = receiptOf({ ...total, tax_cents: 306_563, tax_breakdown });
  const { plainText } = formatReceipt({ ...data, store: { name: 'Vivres', currency_code: 'XOF' } }, '80mm');
  const page = describeReceiptMoney(data.transaction, 'XOF').totals;
  // The colon is optional because the rows of the page have none, and the spaces that don't break
  // are replaced below, so one pattern serves both texts.
  const lines = [/Subtotal:? +F CFA 17 031$/m, /TVA:? +F CFA 3 066$/m];
  for (const text of [plainText, page.map((row) => row.join(' ')).join('\n')])
    for (const line of lines) expect(text.replaceAll('\u00a0', ' ')).toMatch(line);
});

it('breaks no amount and no word on narrow paper', () => {
  const store = {
    name: 'Oluwaseun & Daughters Wholesale Provisions',
    location: '12 Balogun Street, Lagos Island, Lagos',
  };
  const items = [
    {
      product_id: 'p',
      product_name: 'Cement',
      quantity: 24,
      unit_price_cents: 514_400_000,
      subtotal_cents: 12_345_600_000,
    },
  ];
  const data = receiptOf({ items, total_amount_cents: 12_345_600_000, metadata: { amountReceived: 12_345_600_000 } });
  const { escpos } = formatReceipt({ ...data, store: { ...store, currency_code: 'NGN' } }, '58mm');
  const lines = escposToPlainText(escpos).split('\n');
  expect(lines.filter((line) => line.length > 32)).toEqual([]);
  // The address line fills the 32 characters exactly, and the name stops at 31 because its next
  // word no longer fits.
  expect(lines).toEqual(
    expect.arrayContaining(['Oluwaseun & Daughters Wholesale', '12 Balogun Street, Lagos Island,']),
  );
  // A line with a grouped amount must end in three digits and .00. An amount split over two lines
  // would leave one that doesn't.
  expect(lines.filter((line) => /\d,\d/.test(line) && !/\d{3}\.00$/.test(line))).toEqual([]);
});

// The sums start from the sample's 13,200. A fee the shop collects makes it 13,700, while the
// courier's leaves it alone. The member saved 2 x (8000 - 7360) = 1280 on prices and 1520 by
// coupon, 28.00 in all. A cheque for 10,000 leaves 3200 due.
it.each<[string, Partial<ReceiptTransaction>, string]>([
  ['what is taken along as a sale', { metadata: { fulfillmentStatus: 'delivered' } }, 'SALES RECEIPT'],
  ['what is still to go out as an order', { metadata: { fulfillment_status: 'placed' } }, 'ORDER RECEIPT'],
  ['what was just ordered for later as an order', { metadata: { fulfillmentMode: 'deliver_later' } }, 'ORDER RECEIPT'],
  ['a tax without parts', { tax_breakdown: null }, 'Subtotal: GH₵112.00\nTax: GH₵20.00\n='],
  ['a coupon', MEMBER_SALE, 'Items: GH₵147.20\nDiscount: -GH₵15.20\nBefore tax: GH₵112.00'],
  ['what a member saved', MEMBER_SALE, 'CASH\nYou saved GH₵28.00\n'],
  [
    'a fee that the shop collects',
    { metadata: { shippingCents: 500, deliverySettlement: 'store_collect' } },
    `Goods: GH₵132.00\nDelivery: GH₵5.00\n${'='.repeat(48)}\nPAY STORE: GH₵137.00`,
  ],
  [
    'a fee for the courier',
    { metadata: { shipping_cents: '500', delivery_settlement: 'courier_direct' } },
    `Delivery (courier): GH₵5.00\n${'='.repeat(48)}\nGOODS TOTAL: GH₵132.00`,
  ],
  [
    'cash beside a cheque',
    {
      payment_method: 'cheque',
      metadata: { amountReceived: 3200, change: 1, chequeDetails: { cheque_number: ' 77 ' } },
    },
    'CHEQUE 77\nCash: GH₵32.00\nCheque 77: GH₵100.00\nCheque status: ISSUED\nStatus:',
  ],
  [
    'a cheque for a part, and what stays owed',
    { payment_method: 'cheque', metadata: { chequeDetails: { cheque_number: '77', amount_cents: 10_000 } } },
    'CHEQUE 77\nCheque 77: GH₵100.00\nStill due: GH₵32.00\nCheque status: ISSUED\nStatus:',
  ],
  [
    'later what is paid and due by then',
    { payment_method: 'on_account', standing: [{ label: 'Still due', cents: 10_000 }] },
    'ON ACCOUNT\nStill due: GH₵100.00\nStatus:',
  ],
  ['an account', { payment_method: 'on_account' }, 'ON ACCOUNT\nGH₵132.00 charged to customer account\nStatus:'],
])('prints %s', (_name, changes, lines) => expect(textOf(changes)).toContain(lines));

describe('the e-VAT block', () => {
  // Takes what follows the last line of the footer. Without that footer the result is undefined,
  // not empty, so the check for an empty block can't pass by accident.
  const block = (options: ReceiptFormatOptions) => textOf({}, options).split('Please visit us again')[1]?.trim();

  it('says only that a real stamp is pending', () => {
    // Live mode alone prints nothing. The notice needs e-VAT switched on or, as in the last case,
    // a stamp that exists but failed.
    expect(block({ fiscalMode: 'live' })).toBe('');
    expect(block({ evatEnabled: true, fiscalMode: 'live' })).toBe('EVAT STAMP PENDING — GRA QR not ready');
    expect(block({ fiscal: { ...STAMP, status: 'failed' } })).toBe('EVAT STAMP PENDING — GRA QR not ready');
  });

  it('makes values up in the simulator alone, and says so', () => {
    // These gaps are what the simulator fills, with the same values on each run, so they can be
    // expected word for word. In sandbox mode the SDC ID stays blank.
    const bare = { ...STAMP, id: 'abc', sdc_id: null, line_item_count: null };
    const simulated = block({ fiscal: { ...bare, mode: 'simulator' }, fiscalSeller: { tin: 'C1', legalName: null } });
    expect(simulated).toBe(`SIMULATOR — not a GRA invoice
EVAT RECEIPT INFORMATION
SELLER: Adom Corner Shop
SELLER TIN: C1
CUSTOMER: Walk-in Customer
CUSTOMER TIN: C0000000000
INVOICE NO: INV-000042
SDC ID: E1A47E90B4
RECEIPT NUMBER: 8387F-2F52-7F9
INTERNAL DATA:
 7F2F-527F-9624-6280-683A-1A47-E90B
SIGNATURE: 9624-6280-683A-1A47
MRC: E9:0B:48:38:7F:2F
DATE & TIME: 05/03/2026, 23:30:09
LINE-ITEM COUNT: 3`);
    expect(block({ fiscal: { ...bare, mode: 'sandbox' } })).toMatch(/^EVAT RECEIPT.*SDC ID: \n/s);
  });
});

// Only a number whose check digit is right is drawn as an EAN: the weighted sum of the first is
// 90, while with 3 for its 4 it is 87 and falls to CODE128. Bars narrow when the code outgrows the
// paper: 14 characters take 35 + 11 x 14 = 189 modules, 378 dots at two each, but 15 take 400, too
// wide for 58mm.
it.each([
  [' 6009188001247 ', '58mm', 2, ESCPOS.BARCODE.EAN13('6009188001247')],
  ['12345670', '58mm', 2, ESCPOS.BARCODE.EAN8('12345670')],
  ['6009188001237', '58mm', 2, ESCPOS.BARCODE.CODE128('6009188001237')],
  ['12345678', '58mm', 2, ESCPOS.BARCODE.CODE128('12345678')],
  ['CAFÉ-1', '58mm', 2, ESCPOS.BARCODE.CODE128('CAF-1')],
  ['A'.repeat(14), '58mm', 2, ESCPOS.BARCODE.CODE128('A'.repeat(14))],
  ['A'.repeat(15), '58mm', 1, ESCPOS.BARCODE.CODE128('A'.repeat(15))],
  ['A'.repeat(23), '80mm', 2, ESCPOS.BARCODE.CODE128('A'.repeat(23))],
  ['A'.repeat(24), '80mm', 1, ESCPOS.BARCODE.CODE128('A'.repeat(24))],
] as const)('a label draws %j on %s with bars of %i dots', (barcode, paper, dots, command) => {
  const { escpos } = formatPriceLabel({ productId: 'p', name: 'Tea', priceCents: 150, barcode }, paper);
  // Width, text position and code are matched as one string, so the settings must stand directly
  // before the barcode they apply to.
  expect(escpos).toContain(ESCPOS.BARCODE_WIDTH(dots) + ESCPOS.BARCODE_TEXT_BELOW + command);
});
