/*
 * Turns the data of a sale into a slip for the printer, and that slip into plain text and HTML.
 * The template writes the ESC/POS commands once and both other forms are read back from them, so a
 * change to a template reaches all three. The e-VAT view is resolved before, since the template
 * and the HTML both take it.
 */
import { PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { type EvatReceiptView, resolveEvatReceiptView } from '@/lib/fiscal/receipt-view';
import { formatReceiptAddress } from './address';
import type { ReceiptData } from './receipt-data';
import type { ReceiptFormatOptions, ReceiptTemplate, Slip } from './slip/blocks';
import {
  formatCompactReceipt,
  formatDetailedReceipt,
  formatKitchenReceipt,
  formatMerchantReceipt,
} from './slip/other-templates';
import { createPaper } from './slip/paper';
import { escposToHtml, escposToPlainText } from './slip/renderings';
import { formatStandardReceipt } from './slip/standard';

export type { ReceiptFormatOptions };

export interface FormattedReceipt {
  /** Commands as one character a byte, the receipt's own text as it is. */
  escpos: string;
  plainText: string;
  html: string;
}

const TEMPLATES: Record<ReceiptTemplate, (slip: Slip) => string> = {
  standard: formatStandardReceipt,
  compact: formatCompactReceipt,
  detailed: formatDetailedReceipt,
  kitchen: formatKitchenReceipt,
  merchant: formatMerchantReceipt,
};

export function resolveEvat(data: ReceiptData, options: ReceiptFormatOptions = {}): EvatReceiptView {
  // A stamp given in the options goes before the one that came with the sale.
  const event = options.fiscal ?? data.fiscal;
  return resolveEvatReceiptView(event, options.evatEnabled === true, {
    outletMode: options.fiscalMode,
    previewSeed: event?.sale_id || event?.id || data.transaction.id,
    sale: data,
    seller: options.fiscalSeller,
    tradingName: data.store.name,
  });
}

export function formatReceipt(
  given: ReceiptData,
  paperSize: PaperSize = '80mm',
  options: ReceiptFormatOptions = {},
): FormattedReceipt {
  // The address is tidied in a copy, which leaves the caller's data as it was.
  const data = { ...given, store: { ...given.store, location: formatReceiptAddress(given.store.location) } };
  const paper = createPaper(PAPER_CONFIG[paperSize].charactersPerLine, data.store.currency_code);
  const evat = resolveEvat(data, options);
  const escpos = TEMPLATES[options.template ?? 'standard']({ data, paper, options, evat });
  // The kitchen's page gets no e-VAT view; without a template the standard one applies, which
  // does.
  const html = escposToHtml(escpos, paperSize, options.template === 'kitchen' ? undefined : evat);
  return { escpos, plainText: escposToPlainText(escpos), html };
}

export const receiptFormatter = { formatReceipt, resolveEvat, escposToPlainText, escposToHtml };
