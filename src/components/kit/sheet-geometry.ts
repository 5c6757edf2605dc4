const SPACING = 20;
const TITLE_HEIGHT = 44;
const MIN_AVAILABLE = 320;
const MIN_BODY = 160;

/**
 * How far a sheet is raised above the keyboard. Some systems shrink the window for the keyboard themselves: raising
 * the sheet as well would push it off the top.
 */
export function keyboardLift(keyboard: number, windowHeight: number, screenHeight: number): number {
  const alreadyResized = screenHeight - windowHeight > keyboard / 2;
  return keyboard > 0 && !alreadyResized ? keyboard : 0;
}

interface SheetSpace {
  windowHeight: number;
  lift: number;
  bottomInset: number;
  isMobile: boolean;
  hasTitle: boolean;
}

/** The most a scrolling sheet and its scrolling area may take. */
export function sheetHeights({ windowHeight, lift, bottomInset, isMobile, hasTitle }: SheetSpace) {
  const available = Math.max(MIN_AVAILABLE, windowHeight - lift);
  const sheet = Math.round(available * (isMobile ? 0.92 : 0.8));
  const body = sheet - SPACING - (hasTitle ? TITLE_HEIGHT : 0) - SPACING - bottomInset;
  return { sheet, body: Math.max(MIN_BODY, body) };
}
