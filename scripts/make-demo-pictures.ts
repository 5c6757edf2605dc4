// Draws the pictures of the demo merchant's products and shops: npx tsx scripts/make-demo-pictures.ts

import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { demoProducts, pictureFileOf } from '../server/demo/products';
import { DEMO_PICTURES } from '../server/http/media';
import { findChromium } from './chromium';
import { lookOf } from './pack-shots/looks';
import { drawPackShot } from './pack-shots/shapes';
import { photographShelves } from './pack-shots/shelf-photos';
import { drawShopSign, SHOP_SIGNS } from './pack-shots/shop-signs';

/**
 * The path is relative, so the script has to start in the project's root folder.
 */
const font = readFileSync('node_modules/@fontsource/plus-jakarta-sans/files/plus-jakarta-sans-latin-800-normal.woff2');

const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
const page = await browser.newPage();
// The compiler wraps the functions that it sends to the page in this.
await page.evaluate('globalThis.__name = (named) => named');
// The label font must be loaded before the first drawing: canvas text doesn't wait for a font, and
// would be drawn in another.
await page.evaluate(
  async (address) => {
    document.fonts.add(await new FontFace('Label', `url(${address})`, { weight: '800' }).load());
  },
  `data:font/woff2;base64,${font.toString('base64')}`,
);

/**
 * A canvas gives `data:image/webp;base64,…`, and only what follows the comma is the picture.
 */
const save = (file: string, address: string) =>
  writeFileSync(join(DEMO_PICTURES, file), Buffer.from(address.split(',')[1] ?? '', 'base64'));

// Everything in the folder goes, so a picture of a product that is no longer sold doesn't linger.
rmSync(DEMO_PICTURES, { recursive: true, force: true });
mkdirSync(DEMO_PICTURES);
// Products of one family share a picture, so the set draws each family once.
for (const name of new Set(demoProducts().map((product) => product.family))) {
  save(pictureFileOf(name), await page.evaluate(drawPackShot, { name, ...lookOf(name) }));
}
for (const { file, ...sign } of SHOP_SIGNS) save(file, await page.evaluate(drawShopSign, sign));
// This has to follow the packs, because it reads their pictures back from the folder.
await photographShelves(page);
await browser.close();
