import { PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { escapeHtml } from '@/lib/documents/report-page';
import { stripEscposWithQr } from './escpos-text';
import { evatQrDataUrl } from './qr-image';
import { rollPageRule, SLIP_FONT } from './roll-page';

const QR_PX = 160;

function qrImages(payloads: readonly string[]): string {
  let images = '';
  try {
    for (const payload of payloads) {
      images += `<img alt="QR" width="${QR_PX}" height="${QR_PX}" src="${escapeHtml(evatQrDataUrl(payload, QR_PX))}">`;
    }
  } catch {
    // A receipt without its code is better than none.
  }
  return images;
}

/** The same print as a page, for printers that only take what the system's driver draws. */
export function escposToHtml(data: string, paperSize: PaperSize = '80mm'): string {
  const { text, qrPayloads } = stripEscposWithQr(data);
  return `<!DOCTYPE html><html><head><meta charset="utf-8"><style>
${rollPageRule(text, paperSize, qrPayloads.length)}
html { background: white }
body { width: ${PAPER_CONFIG[paperSize].widthMm}mm; margin: 0 auto; padding: 2mm 0; white-space: pre-wrap; overflow-wrap: anywhere;
  font: ${SLIP_FONT} }
img { display: block; margin: 8px auto 0 }
</style></head><body>${escapeHtml(text)}${qrImages(qrPayloads)}</body></html>`;
}
