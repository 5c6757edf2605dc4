import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { parsePackaging } from '../src/lib/intake/packaging';
import { cleanPackagingText, readPackagingText } from '../src/lib/intake/packaging-text';

// Reads what stands on a product's label. Nothing is made up: what can't be read stays empty.

export interface LabelReading {
  name: string | null;
  brand: string | null;
  item_content: string | null;
  barcode: string | null;
  packaging_text: string | null;
  levels: { name: string; contains: number | null }[];
  description: string | null;
  issues: string[];
}

const require = createRequire(import.meta.url);

interface Line {
  text: string;
  height: number;
}

type Recognizer = (page: Buffer) => Promise<Line[]>;

/** In per cent. A pack like "24x50g" is no word that the reader knows, so it is never sure of one. */
const SURE = 55;
const SURE_OF_PACK = 30;

/** A litre's "1L" is read as "IL" as often as not. */
const asPrinted = (text: string) =>
  text
    .replace(/\s+/g, ' ')
    .replace(/(?<=\dx ?| x ?)[Il|](?= ?l\b)/i, '1')
    .trim();

/** What stands before a pack or a weight on a label says nothing of it. */
const plainLine = (text: string) =>
  cleanPackagingText(text).replace(/^(?:contains|quantity|qty|net (?:contents?|weight|wt))\b[.: ]*/i, '');
const readLine = (text: string) => readPackagingText(plainLine(text));

const isPack = (text: string) => readLine(text).candidates.length > 0;

let recognizer: Promise<Recognizer> | undefined;

/** Loaded with the first picture. It works in a thread of its own. */
function textRecognizer(): Promise<Recognizer> {
  recognizer ??= (async (): Promise<Recognizer> => {
    const { createWorker, OEM, PSM } = await import('tesseract.js');
    const languages = join(dirname(require.resolve('@tesseract.js-data/eng/package.json')), '4.0.0_best_int');
    const worker = await createWorker('eng', OEM.LSTM_ONLY, {
      langPath: languages,
      cacheMethod: 'none',
      gzip: true,
      // Without it a damaged picture ends the process.
      errorHandler: () => {},
    });
    // Labels have words here and there, not paragraphs.
    await worker.setParameters({ tessedit_pageseg_mode: PSM.SPARSE_TEXT });
    return async (page) => {
      const { data } = await worker.recognize(page, { rotateAuto: true }, { blocks: true });
      const lines = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines));
      return lines
        .map(({ text, bbox, confidence }) => ({ text: asPrinted(text), height: bbox.y1 - bbox.y0, confidence }))
        .filter(({ text, confidence }) => confidence > (isPack(text) ? SURE_OF_PACK : SURE));
    };
  })().catch((error) => {
    recognizer = undefined;
    throw error;
  });
  return recognizer;
}

interface Page {
  barcode: string | null;
  page: Uint8Array;
}

const preparePicture = (picture: Buffer): Promise<Page> =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./picture-worker.mjs', import.meta.url), { workerData: picture });
    worker.once('message', resolve);
    worker.once('error', reject);
    worker.once('exit', () => reject(new Error('The picture could not be opened.')));
  });

/** The tallest lines are the name, and the line that describes a pack is its pack. */
export function labelOf(lines: readonly Line[], barcode: string | null): LabelReading {
  const packs = lines.map(({ text }) => ({ text, ...readLine(text) }));
  const pack = packs.find(({ candidates }) => candidates.length > 0);
  const plan = pack?.candidates[0] && parsePackaging(pack.candidates[0]);
  const sizes = packs.filter(({ single }) => single).map(({ single }) => single ?? null);
  const words = lines.filter(
    ({ text }, index) => /\p{L}{3}/u.test(text) && packs[index] !== pack && !packs[index]?.single,
  );
  const tallest = Math.max(0, ...words.map(({ height }) => height));
  const name = words.filter(({ height }) => height >= tallest * 0.7).slice(0, 2);
  return {
    name: name.map(({ text }) => text).join(' ') || null,
    brand: null,
    item_content: plan?.content ?? sizes[0] ?? null,
    barcode,
    packaging_text: pack ? plainLine(pack.text) : null,
    levels: (plan?.levels ?? []).map(({ name: unit, factor }, index, all) => ({
      name: unit,
      contains: index + 1 < all.length ? factor / (all[index + 1]?.factor ?? 1) : null,
    })),
    description: null,
    issues: [],
  };
}

/** All pictures of one product. */
export async function readLabel(pictures: readonly Buffer[]): Promise<LabelReading> {
  const recognize = await textRecognizer();
  const lines: Line[] = [];
  let barcode: string | null = null;
  for (const picture of pictures) {
    const prepared = await preparePicture(picture);
    barcode ??= prepared.barcode;
    lines.push(...(await recognize(Buffer.from(prepared.page))));
  }
  return labelOf(lines, barcode);
}
