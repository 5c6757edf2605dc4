import type { PaperSize } from '@/constants/printing';
import { escapeHtml } from '@/lib/documents/report-page';
import { stripEscposWithQr } from './escpos-text';
import { evatQrDataUrl } from './qr-image';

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
@page { size: ${paperSize} auto; margin: 0 }
html { background: white }
body { box-sizing: border-box; width: ${paperSize}; margin: 0; padding: 2mm 3mm; white-space: pre-wrap; overflow-wrap: anywhere;
  font: ${paperSize === '58mm' ? 10 : 11}px/1.25 "Courier New", Consolas, monospace }
img { display: block; margin: 8px auto 0 }
</style></head><body>${escapeHtml(text)}${qrImages(qrPayloads)}</body></html>`;
}
