import { ESCPOS, type PaperSize } from '@/constants/printing';
import { splitEscpos } from './escpos-text';
import { rasterizeEscposQr } from './qr-raster';

/** Leaves the two-byte mode that many printers start in, and selects Windows-1252, whose upper half is Unicode's … */
const SELECT_LATIN = '\x1c.\x1bt\x10';
/** … but for these letters, which stand where Unicode has control characters. */
const LATIN_LETTERS = new Map(
  Object.entries({ Š: '\x8a', Œ: '\x8c', Ž: '\x8e', š: '\x9a', œ: '\x9c', ž: '\x9e', Ÿ: '\x9f' }),
);
const CHANGES_CODE_PAGE = [ESCPOS.INIT, '\x1bt', '\x1c&'];

/** The character set of a printer that has no such page: é prints as e. */
export const PLAIN_LETTERS = 'ascii';

const LOOK_ALIKES: Record<string, string> = {
  C: '₵',
  N: '₦Ŋ',
  E: '€ƐƎ',
  e: 'ɛǝə',
  O: 'ƆŒ',
  o: 'ɔœ',
  n: 'ŋ',
  D: 'ƉƊĐ',
  d: 'ɖɗđ',
  F: 'Ƒ',
  f: 'ƒ',
  K: 'Ƙ',
  k: 'ƙ',
  B: 'Ɓ',
  b: 'ɓ',
  V: 'Ʋ',
  v: 'ʋ✓',
  '-': '‐‑‒–—―−─',
  "'": '‘’‚′',
  '"': '“”„″',
  '.': '…',
  '*': '•★',
  x: '×',
  c: '¢',
  '|': '·',
  '>': '→›',
  '<': '←‹',
  ' ': '\u00a0\u2002\u2003\u2007\u2009\u202f',
};

const lookAlikeOf = new Map(
  Object.entries(LOOK_ALIKES).flatMap(([plain, others]) => [...others].map((other) => [other, plain] as const)),
);

/** One character for one, so that columns stay where the formatter put them. */
function lookAlike(character: string): string {
  const base = character.normalize('NFD').charAt(0);
  return lookAlikeOf.get(character) ?? (base >= ' ' && base <= '~' ? base : '?');
}

/** Makes every character of the text a byte that prints as it reads. A low byte alone would turn ” into a command. */
export function fitToCodePage(data: string, characterSet?: string): string {
  const isPlain = characterSet === PLAIN_LETTERS;
  // Cheap printers know no such page, and have a stray sign in place of the dot that stands in every receipt.
  const unprintable = isPlain ? /[\x80-\uffff]/g : /[\x80-\xa0·\u0100-\uffff]/g;
  const fitted = (letter: string) => (isPlain ? undefined : LATIN_LETTERS.get(letter)) ?? lookAlike(letter);
  let isSelected = false;
  return splitEscpos(data)
    .map(({ kind, bytes }) => {
      if (kind === 'command') {
        if (CHANGES_CODE_PAGE.some((command) => bytes.startsWith(command))) isSelected = false;
        return bytes;
      }
      // An accent may stand behind its letter, as a character of its own.
      const text = bytes.normalize('NFC').replace(unprintable, fitted);
      if (isSelected || !/[\x80-\xff]/.test(text)) return text;
      isSelected = true;
      return SELECT_LATIN + text;
    })
    .join('');
}

/** The byte string as it goes to a printer. */
export function toPrinterBytes(data: string, paperSize: PaperSize, characterSet?: string): string {
  return fitToCodePage(rasterizeEscposQr(data, paperSize), characterSet);
}
