/*
 * Sorts print queues into virtual, thermal and office ones by matching patterns against their
 * names and driver details. The virtual test comes first, so a queue counts as thermal only after
 * passing it. The A4 list is built on these tests and lets the PDF writer through by a check of
 * its own.
 */
import { isRecord } from '@/lib/values/guards';
import type { ElectronPrinterQueue } from '@/platform/app/electron-api';

/** Telling the print queues of a desktop apart, by what they are called. */

const anyOf = (...patterns: RegExp[]) => new RegExp(patterns.map(({ source }) => source).join('|'), 'i');

const PDF_QUEUE = /microsoft\s*print\s*to\s*pdf/i;

/**
 * Only the sources of the patterns are joined, so flags on a single one are lost and the whole
 * ignores case. PDF_QUEUE is part of it, so whoever wants to keep the PDF writer must test for
 * that before.
 */
const VIRTUAL = anyOf(
  PDF_QUEUE,
  /microsoft\s*xps|\bxps\s*document|\bfax\b|fax\s*printer|onenote|snipping/,
  /adobe\s*pdf|pdf\s*creator|foxit\s*pdf|cutepdf|nova\s*pdf|pdf24/,
  /redirected|\brdp\b|terminal\s*services|ts\s*printer|remote\s*desktop|anydesk|teamviewer/,
);

/**
 * A number right after "xp", "printer" or "pos" is enough, as in XP-80C.
 */
const THERMAL = anyOf(
  /(xp|printer|pos)[-_\s]?\d+|\b(58|80)\s*mm\b|\bthermal\b|\breceipt\b|esc[-_]?pos|usb\s*printing\s*support/,
  /xprinter|\bhprt\b|goojprt|munbyn|rongta|gainscha|zjiang|jepod|gprinter|netum|issyzonepos|bixolon|sewoo|citizen/,
  /epson.*tm|\btm[-_\s]?[tm]\d+|star\s?(tsp|sm|mc)/,
);

/**
 * The driver's details can give away a receipt printer whose queue has been renamed.
 */
const OPTION_KEYS = ['printer-make-and-model', 'printer-info', 'device-uri', 'printerName', 'portName'];

export function joinPrinterText(queue: unknown): string {
  if (!isRecord(queue)) return '';
  const options = isRecord(queue.options) ? queue.options : {};
  return [queue.name, queue.displayName, queue.description, ...OPTION_KEYS.map((key) => options[key])]
    .filter(Boolean)
    .join(' ');
}

/**
 * A queue without any text counts as virtual too, since nothing tells what it is. True therefore
 * means "not for receipts" and not "an office printer".
 */
export function isVirtualOrOfficeQueue(queue: unknown): boolean {
  const text = joinPrinterText(queue);
  return !text.trim() || VIRTUAL.test(text);
}

export const isLikelyThermalQueue = (queue: unknown) =>
  !isVirtualOrOfficeQueue(queue) && THERMAL.test(joinPrinterText(queue));

/**
 * The name itself must be filled, even if other fields hold text, because a queue is chosen by it.
 */
export const isSafeSelectableQueue = (queue: unknown) =>
  isRecord(queue) && typeof queue.name === 'string' && queue.name.trim() !== '' && !isVirtualOrOfficeQueue(queue);

export const isLikelyThermalName = (name: string) => isLikelyThermalQueue({ name });

export interface A4PrinterOption {
  /** The system's name, which is what is saved. */
  name: string;
  label: string;
  isDefault: boolean;
  likelyThermal: boolean;
  isPdf: boolean;
}

/** Office printers first, then the PDF writer, and last what probably takes only rolls. */
export function buildA4PrinterOptions(queues: readonly (ElectronPrinterQueue | null | undefined)[]): A4PrinterOption[] {
  // Being the default only counts within a group, so a default receipt printer still stands below
  // the PDF writer. The PDF writer is never likelyThermal, as its own name makes it virtual.
  const group = ({ isPdf, likelyThermal }: A4PrinterOption) => (likelyThermal ? 2 : Number(isPdf));
  return queues
    .flatMap((queue): A4PrinterOption[] => {
      if (!queue?.name?.trim()) return [];
      const { name, displayName = '' } = queue;
      const isPdf = PDF_QUEUE.test(name) || PDF_QUEUE.test(displayName);
      // The PDF writer would fail the second test, so it is let past.
      if (!isPdf && !isSafeSelectableQueue(queue)) return [];
      const likelyThermal = isLikelyThermalQueue(queue);
      // The default above covers only undefined, so a null display name is caught here.
      const own = `${displayName?.trim() || name}${likelyThermal ? ' (receipt printer)' : ''}`;
      const label = isPdf ? 'Save as PDF (Microsoft Print to PDF)' : own;
      return [{ name, label, isDefault: Boolean(queue.isDefault), likelyThermal, isPdf }];
    })
    .sort((a, b) => group(a) - group(b) || Number(b.isDefault) - Number(a.isDefault) || a.label.localeCompare(b.label));
}

/**
 * With nothing saved, nothing is missing.
 */
export function isSavedA4PrinterMissing(savedName: string | null | undefined, options: readonly A4PrinterOption[]) {
  return Boolean(savedName) && !options.some(({ name }) => name === savedName);
}
