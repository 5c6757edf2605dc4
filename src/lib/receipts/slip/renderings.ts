import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { escapeHtml } from '@/lib/documents/report-page';
import type { EvatReceiptView } from '@/lib/fiscal/receipt-view';
import { type EscposPiece, splitEscpos } from '@/lib/printing/escpos-text';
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

/** Its styles stay within the slip: the browser's print window takes this page into its own. */
export function escposToHtml(escpos: string, paperSize: PaperSize, evat?: EvatReceiptView): string {
  const source = evat?.qrPayload && escapeHtml(evatQrDataUrl(evat.qrPayload));
  const code = source ? `<img alt="EVAT QR" width="${QR_PX}" height="${QR_PX}" src="${source}">` : '';
  return `<!DOCTYPE html>
<html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><style>
${rollPageRule(escposToPlainText(escpos), paperSize, code ? 1 : 0)}
.slip { max-width: calc(${PAPER_CONFIG[paperSize].charactersPerLine}ch + 1px); margin: 0 auto; padding: 10px 0; color: #000; background: #fff;
  font: ${SLIP_FONT}; white-space: pre-wrap; overflow-wrap: anywhere; text-rendering: geometricPrecision }
.slip .centred { text-align: center }
.slip .bold { font-weight: bold }
.slip img { display: block; margin: 8px auto 0 }
@media print { .slip { padding: 0 } }
</style></head><body><div class="slip">${textBlocks(escpos)}${code}</div></body></html>`;
}
