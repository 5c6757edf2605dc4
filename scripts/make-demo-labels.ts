// Draws the photos of packs that one can try bulk upload with: npx tsx scripts/make-demo-labels.ts

import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer';
import { findChromium } from './chromium';

const FOLDER = 'server/demo/to-try';

interface Label {
  file: string;
  brand: string;
  name: string;
  contents: string;
  small: string;
  ground: string;
  /** In degrees: nobody holds a phone straight. */
  tilt: number;
  /**
   * Thirteen digits, the last a check digit: for 6039900012343 the first twelve give 22 + 3 × 15 =
   * 67, and 3 more make 70. A label without a barcode is drawn without bars.
   */
  barcode?: string;
}

const LABELS: Label[] = [
  {
    file: 'label-juice.jpg',
    brand: 'Sankofa',
    name: 'Mango Juice',
    contents: 'Contents: 12 x 1L',
    small: 'Keep in a cool, dry place',
    ground: '#d98a1f',
    tilt: -1.5,
    barcode: '6039900012343',
  },
  {
    file: 'label-biscuits.jpg',
    brand: 'Obaa Yaa',
    name: 'Ginger Biscuits',
    contents: '24 x 50 g',
    small: 'Best before: see lid',
    ground: '#7a3f1d',
    tilt: 1,
  },
  {
    file: 'label-soap.jpg',
    brand: 'Nkyinkyim',
    name: 'Lemon Soap',
    contents: '6 packets x 10 pieces',
    small: 'Not for food',
    ground: '#2f7d5b',
    tilt: 2,
    barcode: '6039900045679',
  },
];

/** Runs in the page: a printed label on a carton, in the uneven light of a storeroom. */
async function photograph({ label, bars }: { label: Label; bars: string | null }): Promise<string> {
  // Playwright sends this function to the page as text, so it can use its argument and the page's
  // globals, but nothing else from this module.
  const [width, height] = [1200, 900];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('No canvas');
  pen.fillStyle = '#b08a5b';
  pen.fillRect(0, 0, width, height);
  // Moves the origin to the centre, turns, and moves back, so the label tilts about the middle.
  // The carton is painted before this and fills the picture to its corners.
  pen.translate(width / 2, height / 2);
  pen.rotate((label.tilt * Math.PI) / 180);
  pen.translate(-width / 2, -height / 2);
  pen.fillStyle = '#f7f3ea';
  pen.fillRect(90, 70, 1020, 760);
  pen.fillStyle = label.ground;
  pen.fillRect(90, 70, 1020, 130);
  pen.fillStyle = '#fff';
  pen.font = '800 64px Label';
  pen.fillText(label.brand, 130, 158);
  pen.fillStyle = '#1d1a16';
  pen.font = '800 118px Label';
  // The last argument is the greatest width: a long name is squeezed to end by 130 + 940 = 1070,
  // inside the label's edge at 1110.
  pen.fillText(label.name, 130, 350, 940);
  pen.font = '800 62px Label';
  pen.fillText(label.contents, 130, 490);
  pen.font = '800 30px Label';
  pen.fillText(label.small, 130, 780);
  if (bars) {
    const picture = Object.assign(new Image(), { src: bars });
    // An image that isn't decoded yet would draw nothing.
    await picture.decode();
    // Keeps the edges of the bars hard when they are scaled.
    pen.imageSmoothingEnabled = false;
    pen.drawImage(picture, 640, 560, 420, 200);
  }
  // The light covers the whole picture, so the tilt has to be undone first.
  pen.resetTransform();
  const light = pen.createRadialGradient(420, 300, 100, 600, 450, 900);
  light.addColorStop(0, 'rgba(255, 250, 230, 0.12)');
  light.addColorStop(1, 'rgba(20, 10, 0, 0.38)');
  pen.fillStyle = light;
  pen.fillRect(0, 0, width, height);
  return canvas.toDataURL('image/jpeg', 0.8);
}

const writer = createRequire(import.meta.url).resolve('zxing-wasm/writer/zxing_writer.wasm');
// Hands over the bytes from disk, so the writer needn't fetch them; this has to come before the
// first barsOf.
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(writer)).buffer } });

async function barsOf(barcode: string): Promise<string> {
  const { svg } = await writeBarcode(barcode, { format: 'EAN13' });
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}

const font = readFileSync('node_modules/@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-800-normal.woff2');
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
const page = await browser.newPage();
// tsx can put calls to `__name` into functions, and the page has no such helper. It is sent as a
// string so that it isn't changed itself.
await page.evaluate('globalThis.__name = (named) => named');
// The canvas doesn't wait for fonts, so `Label` is loaded before the first drawing and serves all
// labels on this one page.
await page.evaluate(
  async (address) => {
    document.fonts.add(await new FontFace('Label', `url(${address})`, { weight: '800' }).load());
  },
  `data:font/woff2;base64,${font.toString('base64')}`,
);
for (const label of LABELS) {
  const photo = await page.evaluate(photograph, { label, bars: label.barcode ? await barsOf(label.barcode) : null });
  // The image data follows the comma of the data URL.
  writeFileSync(join(FOLDER, label.file), Buffer.from(photo.split(',')[1] ?? '', 'base64'));
}
await browser.close();
