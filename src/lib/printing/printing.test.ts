/*
 * Checks the printing helpers by the bytes they produce and by what independent tools make of
 * them. A QR picture is unpacked to pixels and read by a barcode reader, and whole test pages go
 * through an ESC/POS parser. The remaining tables fix how names and addresses are understood. A
 * print is a string with one character for each byte, which is why the tests can index and compare
 * it directly.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { describe, expect, it } from 'vitest';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import { ESCPOS, PAPER_CONFIG } from '@/constants/printing';
import { fitToCodePage, PLAIN_LETTERS, toPrinterBytes } from './code-page';
import { rasterImageSizeDots, stripEscposWithQr } from './escpos-text';
import { matchesPrinterPatterns, parseNetworkAddress } from './finds';
import { receiptPaperOf } from './printer';
import { PRINTER_PROFILES } from './profiles';
import { buildA4PrinterOptions } from './queue-kinds';
import { formatTestReceipt, generateTestPayload } from './test-pages';

const require = createRequire(import.meta.url);
/**
 * Leaves the mode for double-byte characters and then picks the code table in which Œ is 0x8c and
 * œ is 0x9c.
 */
const LATIN = '\x1c.\x1bt\x10';

describe('the bytes for a printer', () => {
  // Text without accents gets no prefix. The first accented letter brings it in, and INIT makes
  // the printer forget it, so it has to come again before the next accent. The 0xfa in the last
  // row is a parameter of a command, not a letter, and must stay as it is.
  it.each([
    ['₵5 — “Ɔsɛe” 字', 'C5 - "Osee" ?'],
    ['2 Crates · 3 pc', '2 Crates | 3 pc'],
    ['Œufs, bœuf', `${LATIN}\x8cufs, b\x9cuf`],
    ['Cre\u0300me', `${LATIN}Crème`],
    [`é${ESCPOS.BOLD_ON}é${ESCPOS.INIT}é`, `${LATIN}é${ESCPOS.BOLD_ON}é${ESCPOS.INIT}${LATIN}é`],
    ['\x1bp\x00\x19\xfa', '\x1bp\x00\x19\xfa'],
  ])('turn %j into %j', (text, bytes) => expect(fitToCodePage(text)).toBe(bytes));

  it('leave accents out for a printer that has none', () =>
    expect(fitToCodePage('Café × 2, bœuf F\u00a0CFA\u00a0500 ¢', PLAIN_LETTERS)).toBe('Cafe x 2, bouf F CFA 500 c'));

  it.each(['58mm', '80mm'] as const)('carry a QR code on %s that a reader reads back', async (paper) => {
    // Its 167 characters make a dense code, which is harder to draw legibly than a short one.
    const payload = `https://example.com/verify?${'a1'.repeat(70)}`;
    const bytes = toPrinterBytes(ESCPOS.QR_CODE(payload), paper);
    const { width, height } = rasterImageSizeDots(bytes, 0);
    expect(width).toBe(PAPER_CONFIG[paper].dotsPerLine);
    // The picture starts after 8 bytes of header and holds eight dots a byte, the leftmost in the
    // highest bit. Dot 10 is in byte 9 under the mask 0x20. A set bit is black.
    const shade = (dot: number) => (bytes.charCodeAt(8 + (dot >> 3)) & (0x80 >> (dot % 8)) ? 0 : 255);
    // The reader wants four bytes a pixel, so every fourth one is full opacity and the other three
    // repeat the shade.
    const data = Uint8ClampedArray.from({ length: width * height * 4 }, (_, at) =>
      at % 4 === 3 ? 255 : shade(at >> 2),
    );
    const wasm = readFileSync(require.resolve('zxing-wasm/reader/zxing_reader.wasm'));
    // Copying gives a buffer of exactly the file's bytes, as the one behind a Node Buffer can be a
    // larger shared pool.
    prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(wasm).buffer } });
    expect((await readBarcodes({ data, width, height, colorSpace: 'srgb' }))[0]?.text).toBe(payload);
  });

  it('are taken whole by an independent parser, for every profile', async () => {
    const pages = PRINTER_PROFILES.map(
      ({ id, commands }) => `${commands.openDrawer}${generateTestPayload(id)}${commands.beep ?? ''}`,
    );
    for (const page of [formatTestReceipt('58mm', 'Ɔsɛe'), ...pages]) {
      // The buzzer is the makers' own addition to the standard.
      const standard = toPrinterBytes(page.replace('\x1bB\x02\x02', ''), '58mm');
      // With latin1 each character stays one byte, while UTF-8 would make two of those above 0x7f.
      expect(require('npos').parser().analyze(Buffer.from(standard, 'latin1')).error).toBeFalsy();
    }
  });
});

it('reads a print as text without any command or parameter', () => {
  // The parameters are printable on purpose: if the length of a command were misjudged, a stray
  // letter or digit would end up in the text.
  const commands = [
    '\x1b3A',
    '\x1bpAAA',
    '\x1bBAA',
    '\x1btA',
    '\x1dVBA',
    '\x1dk\x04123\0',
    ESCPOS.BARCODE_WIDTH(65),
    ESCPOS.BARCODE.CODE128('AB'),
  ];
  const print = `${ESCPOS.INIT}a${commands.join('')}${ESCPOS.QR_CODE('code')}${ESCPOS.FEED_LINES(3)}b`;
  expect(stripEscposWithQr(print)).toEqual({ text: 'a\nb', qrPayloads: ['code'] });
});

// The saved size is 80mm in each row, so 58mm can only come from the name. A 58 inside a network
// or Bluetooth address doesn't count.
it.each([
  ['PT-210', '58mm'],
  ['POS-58', '58mm'],
  ['Bluetooth Printer', '80mm'],
  ['Bluetooth Printer 3', '58mm'],
  ['WiFi Printer (192.168.1.58)', '80mm'],
  ['Paired Device (00:11:58:33:44:55)', '80mm'],
])('gives %s a receipt of %s', (name, paper) => expect(receiptPaperOf({ name, paperSize: '80mm' })).toBe(paper));

it('knows printers by their names', () => {
  const printers = ['MTP-II', 'Thermal 58', 'ZJ-5802', 'ab12', 'SR-iv', 'Handheld BT', 'Model P3'];
  expect([...printers, 'Ama’s earbuds', ''].filter(matchesPrinterPatterns)).toEqual(printers);
});

it.each([
  [' 192.168.1.50 ', { address: '192.168.1.50', port: 9100 }],
  ['counter.local:9101', { address: 'counter.local', port: 9101 }],
  ['192.168.1', null],
  ['192.168.1.300', null],
  ['10.0.0.1:70000', null],
])('reads the address %j', (text, place) => expect(parseNetworkAddress(text)).toEqual(place));

it('offers office printers first for A4, and no virtual ones but the PDF writer', () => {
  // Laser comes before Back office because it is the default, and XP-80C goes last although it is
  // listed first.
  const queues = ['XP-80C', 'Microsoft Print to PDF', 'Microsoft XPS Document Writer', 'Back office', 'Laser'];
  expect(
    buildA4PrinterOptions(queues.map((name) => ({ name, isDefault: name === 'Laser' }))).map(({ label }) => label),
  ).toEqual(['Laser', 'Back office', 'Save as PDF (Microsoft Print to PDF)', 'XP-80C (receipt printer)']);
});
