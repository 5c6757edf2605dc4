import { getElectronApi } from '../app/runtime';

const RECEIPT_SIZE = 'width=300,height=600';

let held: Window | null = null;

/** A browser opens a window for a press alone, and the page that it is for may take longer. The desktop has a dialog. */
export function holdPreviewWindow(): void {
  if (getElectronApi()?.printHtml || (held && !held.closed)) return;
  held = window.open('', '_blank', RECEIPT_SIZE);
}

/** There is nothing to show after all. */
export function dropPreviewWindow(): void {
  held?.close();
  held = null;
}

/** Shows a page in a window of its own. False when the browser refuses one. */
export function openPreviewWindow(html: string, features: string): boolean {
  const preview = held && !held.closed ? held : window.open('', '_blank', features);
  held = null;
  if (!preview) return false;
  preview.document.write(html);
  preview.document.close();
  // Wired from here: the page itself runs no script.
  preview.document.querySelector('[data-action="print"]')?.addEventListener('click', () => preview.print());
  preview.document.querySelector('[data-action="close"]')?.addEventListener('click', () => preview.close());
  return true;
}

/** The markup inside an element of the application's own page. */
export const markupOfElement = (id: string): string | null => document.getElementById(id)?.innerHTML ?? null;
