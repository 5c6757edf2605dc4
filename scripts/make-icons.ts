/** `npx tsx scripts/make-icons.ts`: draws every icon of the application from `assets/icon.svg`. */
import { readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { findChromium } from './chromium';

interface Icon {
  size: number;
  /** The mark's size beside that in the drawing. */
  mark?: number;
  isTransparent?: boolean;
  /** Android draws a notification's sign in one colour, and keeps only its shape. */
  isShape?: boolean;
}

/**
 * Devices cut their own shape out of two of them, and promise to leave a circle in the middle: four fifths of the icon's
 * width in a browser's, three fifths in Android's own. The mark's farthest corner must lie within.
 */
const ICONS: Record<string, Icon> = {
  'public/icon-192.png': { size: 192, mark: 1.15 },
  'public/icon-512.png': { size: 512, mark: 1.15 },
  'public/icon-maskable-512.png': { size: 512 },
  'assets/icon.png': { size: 1024, mark: 1.15 },
  'assets/adaptive-icon.png': { size: 1024, mark: 0.8, isTransparent: true },
  'assets/splash-icon.png': { size: 512, isTransparent: true },
  'assets/notification-icon.png': { size: 96, mark: 1.6, isTransparent: true, isShape: true },
  'assets/favicon.png': { size: 48, mark: 1.4 },
};

const at = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const drawing = readFileSync(at('assets/icon.svg'), 'utf8');

const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
for (const [file, { size, mark = 1, isTransparent = false, isShape = false }] of Object.entries(ICONS)) {
  const page = await browser.newPage({ viewport: { width: size, height: size } });
  await page.setContent(`${drawing}<style>
    body { margin: 0 }
    svg { display: block }
    #mark { transform: scale(${mark}); transform-origin: center }
    ${isTransparent ? '#ground { display: none }' : ''}
    ${isShape ? '#mark circle { fill: #fff }' : ''}
  </style>`);
  writeFileSync(at(file), await page.screenshot({ omitBackground: isTransparent }));
  await page.close();
  console.log(file);
}
await browser.close();
