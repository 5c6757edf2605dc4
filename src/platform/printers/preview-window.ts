/** Shows a page in a window of its own. False when the browser refuses one. */
export function openPreviewWindow(html: string, features: string): boolean {
  const preview = window.open('', '_blank', features);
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
