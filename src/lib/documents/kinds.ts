export type DocumentPrintTarget = 'a4' | 'receipt';
export type PageOrientation = 'portrait' | 'landscape';

export interface DocumentKindSpec {
  label: string;
  description: string;
  /** It can also come out short, on the receipt printer. */
  receiptCapable: boolean;
  /** "auto" is the receipt printer where there is one. */
  defaultTarget: DocumentPrintTarget | 'auto';
  orientation: PageOrientation;
}

const onPage = (label: string, description: string): DocumentKindSpec => ({
  label,
  description,
  receiptCapable: false,
  defaultTarget: 'a4',
  orientation: 'portrait',
});

const onPageOrReceipt = (label: string, description: string): DocumentKindSpec => ({
  ...onPage(label, description),
  receiptCapable: true,
  defaultTarget: 'auto',
});

/** What the application prints besides the receipts of sales, in the order in which people see it listed. */
export const DOCUMENT_KINDS = {
  grn: onPageOrReceipt('Goods received note', 'After receiving stock'),
  day_close: onPageOrReceipt('Day close', 'Till day close summary'),
  count_sheet: onPage('Stock count sheet', 'Blank sheet to count on paper'),
  count_variance: onPage('Count variance report', 'System vs counted after a count'),
  transfer_note: onPage('Transfer note', 'Stock moved between places'),
  report: onPage('Reports', 'Report screens (Print A4 in the export menu)'),
} satisfies Record<string, DocumentKindSpec>;

export type DocumentKind = keyof typeof DOCUMENT_KINDS;
export const DOCUMENT_KIND_ORDER = Object.keys(DOCUMENT_KINDS) as DocumentKind[];

export type DocumentTargets = Partial<Record<DocumentKind, DocumentPrintTarget>>;

/** What the person chose for the kind, as far as the kind allows it, else what suits the device. */
export function resolveDocumentTarget(
  kind: DocumentKind,
  targets: DocumentTargets | null | undefined,
  { hasThermalPrinter }: { hasThermalPrinter: boolean },
): DocumentPrintTarget {
  const { receiptCapable, defaultTarget } = DOCUMENT_KINDS[kind];
  if (!receiptCapable) return 'a4';
  const chosen = targets?.[kind];
  if (chosen === 'a4' || chosen === 'receipt') return chosen;
  if (defaultTarget !== 'auto') return defaultTarget;
  return hasThermalPrinter ? 'receipt' : 'a4';
}
