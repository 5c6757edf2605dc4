const SPACING = 20;
const TITLE_HEIGHT = 44;
const MIN_AVAILABLE = 320;
const MIN_BODY = 160;

interface SheetSpace {
  windowHeight: number;
  /** How far the keyboard raises it. */
  lift: number;
  bottomInset: number;
  isMobile: boolean;
  hasTitle: boolean;
}

/** Beside a keyboard, or on a phone that lies on its side. */
export const isTight = (windowHeight: number, lift: number): boolean => windowHeight - lift < MIN_AVAILABLE;

/** In a very low window the page stays higher and scrolls: `public/index.html`. */
export const pageHeight = (windowHeight: number): number => (windowHeight < 240 ? 320 : windowHeight);

/** The most a scrolling sheet and its scrolling area may take. */
export function sheetHeights({ windowHeight, lift, bottomInset, isMobile, hasTitle }: SheetSpace) {
  const available = Math.max(MIN_AVAILABLE, windowHeight - lift);
  const sheet = Math.round(available * (isMobile ? 0.92 : 0.8));
  const body = sheet - SPACING - (hasTitle ? TITLE_HEIGHT : 0) - SPACING - bottomInset;
  return { sheet, body: Math.max(MIN_BODY, body) };
}
