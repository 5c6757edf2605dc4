// A photo's barcode, and its page without the bars: between bars and letters the text reader finds no lines. Runs in a
// thread of its own, as a large photo takes a second.

import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { parentPort, workerData } from 'node:worker_threads';
import jpeg from 'jpeg-js';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

const FORMATS = ['EAN-13', 'EAN-8', 'UPC-A', 'UPC-E', 'Code128', 'ITF'];

const wasm = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm');
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(wasm)).buffer } });

async function findBarcode(picture) {
  const [found] = await readBarcodes(picture, { formats: FORMATS, tryHarder: true });
  return found?.text ? found : null;
}

/** The page in shades of grey, with the barcode painted over in the colour above it. */
function pageOf(picture, barcode) {
  const { width, height, data } = jpeg.decode(picture, {
    useTArray: true,
    maxResolutionInMP: 30,
    maxMemoryUsageInMB: 300,
  });
  const grey = Buffer.alloc(width * height);
  for (let at = 0; at < grey.length; at += 1)
    grey[at] = (data[at * 4] * 299 + data[at * 4 + 1] * 587 + data[at * 4 + 2] * 114) / 1000;
  if (barcode) paintOver(grey, width, height, Object.values(barcode.position));
  return Buffer.concat([Buffer.from(`P5\n${width} ${height}\n255\n`), grey]);
}

function paintOver(grey, width, height, corners) {
  const [left, right] = [Math.min, Math.max].map((pick) => pick(...corners.map(({ x }) => x)));
  const [top, bottom] = [Math.min, Math.max].map((pick) => pick(...corners.map(({ y }) => y)));
  const within = (value, most) => Math.round(Math.min(most, Math.max(0, value)));
  const margin = (right - left) * 0.1;
  const [from, to] = [within(left - margin, width - 1), within(right + margin, width)];
  // The digits stand below the bars.
  const [first, last] = [within(top - margin / 2, height - 1), within(bottom + (bottom - top) * 0.25, height)];
  const paper = grey[first * width + from];
  for (let line = first; line < last; line += 1) grey.fill(paper, line * width + from, line * width + to);
}

const picture = new Uint8Array(workerData);
const barcode = await findBarcode(picture).catch(() => null);
let page = picture;
try {
  page = pageOf(picture, barcode);
} catch {
  // Another kind of picture: it is read as it is.
}
parentPort?.postMessage({ barcode: barcode?.text ?? null, page });
