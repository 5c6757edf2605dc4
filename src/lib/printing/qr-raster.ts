/*
 * Replaces each QR command in a print with a picture of the same code. The print is split into
 * pieces, the symbol commands are drawn dot by dot from their payload, and the other pieces pass
 * through unchanged in their old order.
 */
import { encode } from 'uqr';
import { PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { isSymbolCommand, qrPayloadOf, splitEscpos } from './escpos-text';

/**
 * An aim for the whole picture with its margin, not a limit: the preferred module size may exceed
 * it.
 */
export const TARGET_QR_DOTS = 240;
const QUIET_MODULES = 4;
const LINE_SHARE = 0.62;
/** Below this a thermal head smears the modules into each other. */
const PREFERRED_MODULE_DOTS = 3;

/**
 * On a line of 384 dots the aim is 238, so 33 modules get 7 dots each, 231 in all. For 97 modules
 * it would give 2, but 3 still fit the line with 291 dots, so 3 is taken.
 */
function moduleDots(modules: number, lineDots: number): number {
  const dots = Math.floor(Math.min(TARGET_QR_DOTS, Math.floor(lineDots * LINE_SHARE)) / modules);
  const fitsPreferred = modules * PREFERRED_MODULE_DOTS <= lineDots;
  return Math.max(dots, fitsPreferred ? PREFERRED_MODULE_DOTS : 1);
}

/**
 * An empty payload, or one too long for any QR code, gives null, and the picture is then left out
 * while the rest still prints.
 */
function matrixOf(payload: string): boolean[][] | null {
  try {
    return payload ? encode(payload, { border: 0 }).data : null;
  } catch {
    return null;
  }
}

/**
 * Two bytes, the low one first: 300 becomes 0x2c 0x01.
 */
const word = (value: number) => String.fromCharCode(value & 0xff, value >> 8);

/** As wide as the line, since not every printer centres a picture. */
function rasterImage(payload: string, lineDots: number): string {
  const matrix = matrixOf(payload);
  if (!matrix) return '';
  const modules = matrix.length + 2 * QUIET_MODULES;
  const size = moduleDots(modules, lineDots);
  const height = modules * size;
  const rowBytes = Math.floor(lineDots / 8);
  const offset = Math.max(0, Math.floor((rowBytes * 8 - height) / 2));

  let rows = '';
  for (let row = 0; row < modules; row++) {
    const line = matrix[row - QUIET_MODULES];
    const bytes = Array.from({ length: rowBytes }, (_, index) => {
      let bits = 0;
      for (let x = index * 8; x < index * 8 + 8; x++) {
        // Dots in the margin fall outside the matrix, where the lookup gives undefined and so
        // white. Shifting left puts the first dot in the highest bit.
        bits = (bits << 1) | (line?.[Math.floor((x - offset) / size) - QUIET_MODULES] ? 1 : 0);
      }
      return bits;
    });
    // Each row of modules is worked out once and repeated to make the modules square.
    rows += String.fromCharCode(...bytes).repeat(size);
  }
  return `\x1dv0\x00${word(rowBytes)}${word(height)}${rows}\n`;
}

/** Cheap printers ignore the QR commands or print them as text. All of them can print a picture. */
export function rasterizeEscposQr(data: string, paperSize: PaperSize = '80mm'): string {
  if (!data.includes('\x1d(k')) return data;
  const { dotsPerLine } = PAPER_CONFIG[paperSize];
  return splitEscpos(data)
    .map((piece) => (isSymbolCommand(piece) ? rasterImage(qrPayloadOf(piece), dotsPerLine) : piece.bytes))
    .join('');
}
