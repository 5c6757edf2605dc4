/*
 * Wraps ready-made HTML in a complete page for receipts or for price labels. pageHtml joins the
 * shared button styles, the styles for that kind of page, two buttons and the body; the two page
 * builders add paper, window size and messages. The buttons only carry data-action attributes, so
 * whoever opens the page has to act on them.
 */
import { escapeHtml } from '@/lib/documents/report-page';

/** A page for the desktop's print dialog, or for a window with its own buttons. It never prints by itself. */
export interface PrintPage {
  html: string;
  /**
   * Also the title of the page and, in lower case, part of printFailureText.
   */
  jobName: string;
  /** A named size, or micrometres. */
  paperSize: string | { width: number; height: number };
  /**
   * Written the way window.open takes its third argument.
   */
  windowFeatures: string;
  /** What to say when the browser refuses the window. */
  blockedText: string;
}

/**
 * The print rule needs its !important: the receipt's own padding for the preview comes later in
 * the same style element and would otherwise win.
 */
const CONTROL_STYLES = `
* { box-sizing: border-box }
.controls { display: flex; justify-content: center; gap: 8px; padding: 10px 0 }
.controls button { min-height: 44px; padding: 0 14px; border: 1px solid #c5cad6; border-radius: 10px; background: #fff; font: 600 14px Arial, Helvetica, sans-serif; cursor: pointer }
.controls button:first-child { border-color: #1235b3; background: #1235b3; color: #fff }
@media screen { html { background: #e9ebf0 } }
@media print { .controls { display: none } .preview { padding: 0 !important } }`;

/** The slip in it knows its paper. */
const RECEIPT_STYLES = `
body { width: 80mm; margin: 0 auto; color: #000; font: 12px/1.4 "Courier New", Courier, monospace }
.preview { padding: 5mm; background: #fff }
.receipt-header { margin-bottom: 8px; padding-bottom: 8px; border-bottom: 1px dashed #000; text-align: center }
.receipt-item { display: flex; justify-content: space-between; gap: 8px; margin: 4px 0 }
.receipt-item small { color: #555 }
.receipt-total { margin-top: 8px; padding-top: 4px; border-top: 1px dashed #000; font-weight: bold }
.receipt-footer { margin-top: 8px; padding-top: 8px; border-top: 1px dashed #000; font-size: 10px; text-align: center }
.text-center { text-align: center }
.text-right { text-align: right }
.text-bold { font-weight: bold }
.divider { margin: 8px 0; border-top: 1px dashed #000 }`;

/**
 * The sheet's 58mm by 40mm less its margins leaves 54mm by 36mm, and the cap of 35.5mm keeps a
 * label from spilling onto a second sheet. The label's markup has to set --length for the price: a
 * length of 10 allows 25px, so 22px holds, while 20 shrinks it to 12.5px.
 */
const LABEL_STYLES = `
@page { size: 58mm 40mm; margin: 2mm }
body { margin: 0; color: #000; font-family: Arial, Helvetica, sans-serif }
.price-label { display: flex; flex-direction: column; justify-content: center; width: 54mm; min-height: 34mm; max-height: 35.5mm; overflow: hidden; margin: 0 auto 8px; padding: 3mm; border: 1px dashed #ccc; background: #fff; text-align: center; overflow-wrap: anywhere }
.store, .unit, .sku { color: #555; font-size: 10px }
.store, .unit, .sku, .price, .barcode-text { flex: none }
.name { overflow: hidden; font-size: 13px; font-weight: 700; line-height: 1.2 }
/* A long price is set smaller, and never broken. */
.price { font-size: min(22px, calc(250px / var(--length))); font-weight: 800; line-height: 1.2; white-space: nowrap }
.barcode-text { font: 11px "Courier New", Courier, monospace; letter-spacing: 1px }
.label-break { break-after: page }
@media screen { .preview { max-width: 220px; margin: 0 auto } }
@media print { .price-label { margin-bottom: 0 } }`;

/**
 * The title is plain text and gets escaped, but the body goes in as markup, so its builder must
 * have escaped the values in it. The print button has to stay first, as the styles colour the
 * first one as the main action.
 */
const pageHtml = (title: string, styles: string, [print, close]: [string, string], body: string) => `<!DOCTYPE html>
<html lang="en"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${CONTROL_STYLES}${styles}</style></head>
<body><div class="controls"><button data-action="print">${print}</button><button data-action="close">${close}</button></div>
<div class="preview">${body}</div></body></html>`;

export const receiptPrintPage = (bodyHtml: string, jobName = 'Receipt'): PrintPage => ({
  html: pageHtml(jobName, RECEIPT_STYLES, ['🖨️ Print Receipt', '✕ Close'], bodyHtml),
  jobName,
  paperSize: '80mm',
  windowFeatures: 'width=300,height=600',
  blockedText: 'Please allow popups to print receipts',
});

/**
 * In micrometres the paper is the same 58mm by 40mm as the page rule in LABEL_STYLES, so the two
 * must change together.
 */
export const labelPrintPage = (labelsHtml: string, jobName = 'Price labels'): PrintPage => ({
  html: pageHtml(jobName, LABEL_STYLES, ['Print labels', 'Close'], labelsHtml),
  jobName,
  paperSize: { width: 58_000, height: 40_000 },
  windowFeatures: 'width=360,height=640',
  blockedText: 'Please allow popups to print price labels',
});

export const printFailureText = ({ jobName }: PrintPage): string =>
  `Could not print ${jobName.toLowerCase()}. Check the printer, then try again.`;
