import { focusedElement, restoreDroppedFocus } from '../screen/focus';

export interface PrintedPage {
  html: string;
  /** The job's name, and the file name that browsers offer for a PDF. */
  title: string;
  orientation: 'portrait' | 'landscape';
  /** In points. */
  width: number;
  height: number;
}

export interface HtmlPrinter {
  /** Opens the system's print dialog; "skipped" while another one is open. */
  print(page: PrintedPage): Promise<'opened' | 'skipped'>;
  /** Makes a PDF file of that name and hands it on. */
  savePdf(page: PrintedPage & { fileName: string }): Promise<'opened' | 'skipped'>;
}

const FRAME_LOAD_MS = 3000;
const FONTS_MS = 1500;
const POP_UP_LOAD_MS = 1500;
/** Some browsers never tell that the dialog was closed. */
const LONGEST_DIALOG_MS = 60_000;

const NO_WINDOW = 'Document printing needs a browser window.';

let isFramePrinting = false;

export function isWebDocumentPrintInFlight(): boolean {
  return isFramePrinting;
}

function once(target: EventTarget, event: string, withinMs: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, withinMs);
    const done = () => {
      clearTimeout(timer);
      resolve();
    };
    target.addEventListener(event, done, { once: true });
  });
}

/** A page printed before its typefaces are there comes out in another one. */
async function fontsReady(page: Document): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, FONTS_MS));
  await Promise.race([page.fonts?.ready, late]).catch(() => {});
}

function hiddenFrame(html: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.setAttribute('aria-hidden', 'true');
  frame.setAttribute('tabindex', '-1');
  frame.setAttribute('data-document-print', 'true');
  Object.assign(frame.style, {
    position: 'fixed',
    right: '0',
    bottom: '0',
    width: '0',
    height: '0',
    border: '0',
    opacity: '0',
    pointerEvents: 'none',
  });
  frame.srcdoc = html;
  return frame;
}

/** Prints a document without leaving the page: one at a time, since all of them share the page's title. */
export async function printViaHiddenIframe(html: string, title?: string): Promise<{ skipped: boolean }> {
  if (typeof document === 'undefined' || !document.body) throw new Error(NO_WINDOW);
  if (isFramePrinting) return { skipped: true };
  isFramePrinting = true;

  const pageTitle = document.title;
  const focusedBefore = focusedElement();
  const frame = hiddenFrame(html);
  let fallback: ReturnType<typeof setTimeout> | undefined;
  let isCleaned = false;
  const cleanUp = () => {
    if (isCleaned) return;
    isCleaned = true;
    clearTimeout(fallback);
    document.title = pageTitle;
    frame.remove();
    // The frame took the focus for its dialog: a keyboard would start again at the top of the page.
    restoreDroppedFocus(focusedBefore);
    isFramePrinting = false;
  };

  try {
    const loaded = once(frame, 'load', FRAME_LOAD_MS);
    document.body.append(frame);
    await loaded;
    const frameWindow = frame.contentWindow;
    if (!frameWindow) throw new Error('Print frame did not load.');
    await fontsReady(frameWindow.document);
    frameWindow.addEventListener('afterprint', cleanUp, { once: true });
    fallback = setTimeout(cleanUp, LONGEST_DIALOG_MS);
    if (title?.trim()) document.title = title;
    frameWindow.focus();
    frameWindow.print();
    return { skipped: false };
  } catch (error) {
    cleanUp();
    throw error;
  }
}

/** Prints a document in a window of its own, which stays open. */
export function openHtmlPrintWindow(html: string): void {
  if (typeof window === 'undefined') throw new Error(NO_WINDOW);
  const opened = window.open('', '_blank');
  if (!opened) throw new Error('Allow pop-ups for this site to print, or use Save as PDF.');
  opened.document.write(html);
  opened.document.close();
  const print = async () => {
    await fontsReady(opened.document);
    opened.focus();
    opened.print();
  };
  if (typeof opened.addEventListener !== 'function') {
    opened.focus();
    opened.print();
  } else if (opened.document.readyState === 'complete') {
    void print();
  } else {
    void once(opened, 'load', POP_UP_LOAD_MS).then(print);
  }
}

async function printFrame(html: string, title: string): Promise<'opened' | 'skipped'> {
  const { skipped } = await printViaHiddenIframe(html, title);
  return skipped ? 'skipped' : 'opened';
}

export const htmlPrinter: HtmlPrinter = {
  async print({ html, title }) {
    try {
      return await printFrame(html, title);
    } catch (error) {
      if (typeof window === 'undefined') throw error;
      console.warn('[WebPrint] The print frame failed, opening a window', error);
      openHtmlPrintWindow(html);
      return 'opened';
    }
  },
  // The browser's dialog saves PDF files itself, under the page's title.
  savePdf: ({ html, title }) => printFrame(html, title),
};
