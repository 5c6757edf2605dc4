import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { escapeHtml } from '@/lib/documents/report-page';
import { formatCurrency } from '@/lib/money';
import { printable } from './slip/paper';

export const MOST_LABEL_COPIES = 99;
const BAR_HEIGHT_DOTS = 60;

export interface PriceLabelInput {
  productId: string;
  name?: string | null;
  priceCents?: number | null;
  /** Of what the price is one, unless it is a piece. */
  unitName?: string | null;
  currencyCode?: string | null;
  sku?: string | null;
  barcode?: string | null;
  storeName?: string | null;
}

export interface FormattedPriceLabel {
  escpos: string;
  html: string;
  /** The code in its bars; may be empty. */
  encodeValue: string;
}

export const clampLabelCopies = (copies = 1): number =>
  Math.min(MOST_LABEL_COPIES, Math.max(1, Math.floor(copies) || 1));

export const resolveLabelEncodeValue = ({ barcode, sku, productId }: PriceLabelInput): string =>
  barcode?.trim() || sku?.trim() || productId.trim().slice(0, 16);

const tidy = (text: string | null | undefined) => printable(text ?? '').trim();

const cut = (text: string, length: number) => (text.length > length ? `${text.slice(0, length - 1)}…` : text);

/** Two lines at most; what doesn't fit them is dropped. */
function nameLines(name: string, width: number): string[] {
  const lines: string[] = [];
  for (const word of name.split(/\s+/)) {
    const joined = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && joined.length <= width) lines[lines.length - 1] = joined;
    else lines.push(cut(word, width));
  }
  return lines.slice(0, 2);
}

/** Start, check and stop take 35 modules, a character 11. */
const code128Modules = (text: string) => 35 + 11 * text.length;

/** A shop's own number may be as long as an EAN, whose last digit checks the others. Scanners read none in which it is wrong. */
const isEan = (value: string) =>
  [...value].reduceRight((sum, digit, at) => sum + Number(digit) * ((value.length - at) % 2 ? 1 : 3), 0) % 10 === 0;

/** A printer prints nothing of a barcode that is wider than its paper. Empty where even the narrowest bars are. */
function barcodeOf(value: string, paper: PaperSize): string {
  const settings = (moduleDots: number) =>
    ESCPOS.BARCODE_HEIGHT(BAR_HEIGHT_DOTS) + ESCPOS.BARCODE_WIDTH(moduleDots) + ESCPOS.BARCODE_TEXT_BELOW;
  if (/^\d{13}$/.test(value) && isEan(value)) return settings(2) + ESCPOS.BARCODE.EAN13(value);
  if (/^\d{8}$/.test(value) && isEan(value)) return settings(2) + ESCPOS.BARCODE.EAN8(value);
  const text = value.replace(/[^ -~]/g, '').slice(0, 32) || 'N/A';
  const moduleDots = Math.min(2, Math.floor(PAPER_CONFIG[paper].dotsPerLine / code128Modules(text)));
  return moduleDots > 0 ? settings(moduleDots) + ESCPOS.BARCODE.CODE128(text) : '';
}

export function formatPriceLabel(label: PriceLabelInput, paper: PaperSize = '58mm'): FormattedPriceLabel {
  const width = PAPER_CONFIG[paper].charactersPerLine;
  const encodeValue = resolveLabelEncodeValue(label);
  const store = tidy(label.storeName);
  const names = nameLines(tidy(label.name || 'Product'), width);
  const price = formatCurrency(label.priceCents, label.currencyCode);
  const printedPrice = tidy(price);
  const unit = label.unitName ? `per ${tidy(label.unitName)}` : '';
  const isWide = 2 * printedPrice.length > width;
  const sku = label.sku?.trim() === encodeValue ? '' : tidy(label.sku);

  const escpos = [
    ESCPOS.INIT + ESCPOS.ALIGN_CENTER,
    store && `${ESCPOS.NORMAL_SIZE}${cut(store, width)}\n`,
    `${ESCPOS.BOLD_ON}${names.join('\n')}\n${ESCPOS.BOLD_OFF}`,
    `${isWide ? ESCPOS.DOUBLE_HEIGHT : ESCPOS.DOUBLE_SIZE}${printedPrice}\n${ESCPOS.NORMAL_SIZE}`,
    unit && `${cut(unit, width)}\n`,
    encodeValue && `\n${barcodeOf(encodeValue, paper) || cut(tidy(encodeValue), width)}\n`,
    sku && `${ESCPOS.NORMAL_SIZE}SKU: ${cut(sku, width - 5)}\n`,
    ESCPOS.FEED_TO_BLADE + ESCPOS.CUT_PARTIAL,
  ].join('');

  const code = { 'barcode-text': encodeValue, sku: sku && `SKU: ${sku}` };
  const blocks = { store, name: names.join(' '), price, unit, ...code };
  const inner = Object.entries(blocks).map(
    ([name, text]) => text && `<div class="${name}" style="--length: ${text.length}">${escapeHtml(text)}</div>`,
  );
  return { escpos, html: `<div class="price-label">${inner.join('')}</div>`, encodeValue };
}

export const formatPriceLabelsHtml = (labels: readonly FormattedPriceLabel[]): string =>
  labels.map(({ html }) => html).join('<div class="label-break"></div>');
