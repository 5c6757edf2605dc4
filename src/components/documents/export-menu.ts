/*
 * Turns the actions that a report screen offers into menu entries, leaving out those it doesn't
 * have. Printing is either the screen's own function or a page built here on demand and passed to
 * `printDocumentA4`. The HTML is built when the entry is pressed, not when the menu is made.
 */
import type { AnchoredMenuItem } from '@/components/kit/AnchoredMenu';
import { showErrorToast } from '@/components/overlays/toast';
import type { PageOrientation } from '@/lib/documents/kinds';
import { messageOr } from '@/lib/values/error-message';
import { printDocumentA4 } from './print-document';

const PRINT_KEY = 'print-a4';
const PRINT_LABEL = 'Print (A4)';

export interface DocumentPrintItem {
  /**
   * Needs its own value when a menu holds more than one of these entries, as they otherwise share
   * `PRINT_KEY`.
   */
  key?: string;
  label?: string;
  /**
   * Names the print job and also serves as the noun in the messages about it.
   */
  title: string;
  /** Builds the whole A4 page. */
  html: () => string;
  orientation?: PageOrientation;
  rowCount?: number;
}

export function documentPrintMenuItem({
  key = PRINT_KEY,
  label = PRINT_LABEL,
  title,
  html,
  orientation,
  rowCount,
}: DocumentPrintItem): AnchoredMenuItem {
  // A press awaits nothing, so an error thrown while the page is built is caught here and shown as
  // a toast. Cancelling a long document isn't an error and shows none.
  const onPress = () => {
    printDocumentA4({ title, noun: title, buildA4: html, orientation, rowCount }, 'report').catch((error: unknown) =>
      showErrorToast(messageOr(error, 'Could not print the report.')),
    );
  };
  return { key, label, icon: 'print-outline', onPress };
}

/** An entry is there when its action is. */
export interface ReportExportActions {
  onExportCsv?: () => void;
  onExportPdf?: () => void;
  /** For screens that print by themselves. */
  onPrintA4?: () => void;
  printLabel?: string;
  /** With `buildPrintHtml`, the entry prints that page under this title. */
  printTitle?: string;
  buildPrintHtml?: () => string;
  printOrientation?: PageOrientation;
  rowCount?: number;
}

function printItem(actions: ReportExportActions): AnchoredMenuItem | null {
  const { onPrintA4, printLabel: label, printTitle: title, buildPrintHtml: html, rowCount } = actions;
  // The screen's own function wins even if a title and a page are given too.
  if (onPrintA4) return { key: PRINT_KEY, label: label || PRINT_LABEL, icon: 'print-outline', onPress: onPrintA4 };
  if (!title || !html) return null;
  return documentPrintMenuItem({ title, html, orientation: actions.printOrientation, rowCount, label });
}

/** The export menu of report screens. */
export function buildReportExportMenuItems(actions: ReportExportActions): AnchoredMenuItem[] {
  const { onExportCsv, onExportPdf } = actions;
  // The order here is the order in the menu: CSV, PDF, print.
  const items: (AnchoredMenuItem | null)[] = [
    onExportCsv ? { key: 'csv', label: 'Download CSV', icon: 'download-outline', onPress: onExportCsv } : null,
    onExportPdf ? { key: 'pdf', label: 'Download PDF', icon: 'document-text-outline', onPress: onExportPdf } : null,
    printItem(actions),
  ];
  // With no actions this leaves an empty array, not null.
  return items.filter((item) => item !== null);
}
