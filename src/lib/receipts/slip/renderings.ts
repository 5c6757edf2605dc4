import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { escapeHtml } from '@/lib/documents/report-page';
import type { EvatReceiptView } from '@/lib/fiscal/receipt-view';
import { type EscposPiece, splitEscpos, stripEscposWithQr } from '@/lib/printing/escpos-text';
import { evatQrDataUrl } from '@/lib/printing/qr-image';
import { rollPageRule, SLIP_FONT } from '@/lib/printing/roll-page';

const FEED = ESCPOS.FEED_LINES(0).slice(0, 2);
const QR_PX = 160;
function textOf({ kind, bytes }: EscposPiece): string {
  if (kind === 'text') return bytes.replace(/[^\P{Cc}\n\r]/gu, '');
  return bytes.startsWith(FEED) ? '\n'.repeat(bytes.charCodeAt(2)) : '';
}

export const escposToPlainText = (escpos: string): string => splitEscpos(escpos).map(textOf).join('');

/** The same text, centred and bold where the printer would have it so. */
function textBlocks(escpos: string): string {
  let isCentred = false;
  let isBold = false;
  return splitEscpos(escpos)
    .map((piece) => {
      const { kind, bytes } = piece;
      if (bytes === ESCPOS.ALIGN_CENTER || bytes === ESCPOS.ALIGN_LEFT) isCentred = bytes === ESCPOS.ALIGN_CENTER;
      if (bytes === ESCPOS.BOLD_ON || bytes === ESCPOS.BOLD_OFF) isBold = bytes === ESCPOS.BOLD_ON;
      if (kind === 'command') return '';
      return `<div class="${isCentred ? 'centred' : 'left'}${isBold ? ' bold' : ''}">${escapeHtml(textOf(piece))}</div>`;
    })
    .join('');
}

const SLIP_STYLES = `.slip { margin: 0 auto; padding: 10px 0; color: #000; background: #fff;
  font: ${SLIP_FONT}; white-space: pre-wrap; overflow-wrap: anywhere; text-rendering: geometricPrecision }
.slip .centred { text-align: center }
.slip .bold { font-weight: bold }
.slip img { display: block; margin: 8px auto 0 }`;

function slip(escpos: string, paperSize: PaperSize, qrPayload?: string | null): string {
  const source = qrPayload && escapeHtml(evatQrDataUrl(qrPayload));
  const code = source ? `<img alt="EVAT QR" width="${QR_PX}" height="${QR_PX}" src="${source}">` : '';
  const width = `calc(${PAPER_CONFIG[paperSize].charactersPerLine}ch + 1px)`;
  return `<div class="slip" style="max-width: ${width}">${textBlocks(escpos)}${code}</div>`;
}

/** Its styles stay within the slip: the browser's print window takes this page into its own. */
const pageOf = (slips: string, styles: string) => `<!DOCTYPE html>
<html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><style>
${SLIP_STYLES}
${styles}
</style></head><body>${slips}</body></html>`;

export function escposToHtml(escpos: string, paperSize: PaperSize, evat?: EvatReceiptView): string {
  const size = rollPageRule(escposToPlainText(escpos), paperSize, evat?.qrPayload ? 1 : 0);
  return pageOf(slip(escpos, paperSize, evat?.qrPayload), `${size}\n@media print { .slip { padding: 0 } }`);
}

/**
 * For a browser's dialog, where only the printer's driver knows the paper: a page that names its size comes out in the
 * middle of it. The slip is there for both rolls, and the one that fits shows. A media query can't tell: it takes off
 * margins that this page doesn't have.
 */
export function escposToDriverPage(escposFor: (paperSize: PaperSize) => string): string {
  const slips = (['80mm', '58mm'] as const).map((paperSize) => {
    const escpos = escposFor(paperSize);
    return slip(escpos, paperSize, stripEscposWithQr(escpos).qrPayloads[0]);
  });
  return pageOf(
    `<div class="paper">${slips.join('')}</div>`,
    `@page { margin: 0 }
.slip + .slip { display: none }
@media print {
  body { width: auto; margin: 0 }
  .paper { container-type: inline-size }
  /* Printers leave the edges of a sheet blank. */
  .slip { padding: 5mm 0; box-decoration-break: clone }
  @container (max-width: 70mm) { .slip { display: none } .slip + .slip { display: block } }
}`,
  );
}
