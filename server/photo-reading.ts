import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { parsePackaging } from '../src/lib/intake/packaging';
import { readPackagingText } from '../src/lib/intake/packaging-text';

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

type Recognizer = (picture: Buffer) => Promise<Line[]>;

let recognizer: Promise<Recognizer> | undefined;

/** Loaded with the first picture. It works in a thread of its own. */
function textRecognizer(): Promise<Recognizer> {
  recognizer ??= (async (): Promise<Recognizer> => {
    const { createWorker, OEM } = await import('tesseract.js');
    const languages = join(dirname(require.resolve('@tesseract.js-data/eng/package.json')), '4.0.0_best_int');
    const worker = await createWorker('eng', OEM.LSTM_ONLY, {
      langPath: languages,
      cacheMethod: 'none',
      gzip: true,
      // Without it a damaged picture ends the process.
      errorHandler: () => {},
    });
    return async (picture) => {
      const { data } = await worker.recognize(picture, {}, { blocks: true });
      const lines = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines));
      return lines
        .filter(({ confidence }) => confidence > 55)
        .map(({ text, bbox }) => ({ text: text.replace(/\s+/g, ' ').trim(), height: bbox.y1 - bbox.y0 }));
    };
  })().catch((error) => {
    recognizer = undefined;
    throw error;
  });
  return recognizer;
}

let barcodes: Promise<typeof import('zxing-wasm/reader')> | undefined;

async function readBarcode(picture: Buffer): Promise<string | null> {
  barcodes ??= import('zxing-wasm/reader').then((reader) => {
    const wasmBinary = new Uint8Array(readFileSync(require.resolve('zxing-wasm/reader/zxing_reader.wasm')));
    reader.prepareZXingModule({ overrides: { wasmBinary: wasmBinary.buffer } });
    return reader;
  });
  const { readBarcodes } = await barcodes;
  const formats = ['EAN-13', 'EAN-8', 'UPC-A', 'UPC-E', 'Code128', 'ITF'] as const;
  const [found] = await readBarcodes(new Uint8Array(picture), { formats: [...formats], tryHarder: true });
  return found?.text || null;
}

/** The tallest lines are the name, and the line that describes a pack is its pack. */
export function labelOf(lines: readonly Line[], barcode: string | null): LabelReading {
  const packs = lines.map(({ text }) => ({ text, ...readPackagingText(text) }));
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
    packaging_text: pack?.text ?? null,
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
    barcode ??= await readBarcode(picture).catch(() => null);
    lines.push(...(await recognize(picture)));
  }
  return labelOf(lines, barcode);
}
