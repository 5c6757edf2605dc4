import type { PaperSize } from '@/constants/printing';

/** At this size a character is 1.44 mm wide, so the printer's 48 or 32 columns fit the paper without breaking. */
export const SLIP_FONT = '2.4mm/1.4 "Courier New", Courier, monospace';
const LINE_MM = 2.4 * 1.4;
/** With its margin, drawn 160 pixels wide. */
const CODE_MM = 46;
const EDGES_MM = 8;

/** A roll is as long as what stands on it, and a page has to say how long that is: no browser takes "auto" for it. */
export function rollPageRule(text: string, paperSize: PaperSize, codeCount: number): string {
  const height = text.trimEnd().split('\n').length * LINE_MM + codeCount * CODE_MM + EDGES_MM;
  return `@page { size: ${paperSize} ${Math.ceil(height)}mm; margin: 0 }`;
}
