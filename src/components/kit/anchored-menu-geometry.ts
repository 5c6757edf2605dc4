export const ANCHORED_MENU_MIN_WIDTH = 168;
/** Taken for the menu's width until it has been measured. */
export const ANCHORED_MENU_ESTIMATED_WIDTH = 220;
export const ANCHORED_MENU_EDGE_MARGIN = 12;

const GAP = 8;
const BOTTOM_CLEARANCE = 24;

export interface AnchorRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export function anchoredMenuMaxWidth(screenWidth: number, margin = ANCHORED_MENU_EDGE_MARGIN): number {
  return Math.max(0, screenWidth - 2 * margin);
}

/** A menu whose top edge is not fixed may take the whole window. */
export function anchoredMenuMaxHeight(windowHeight: number, top = GAP): number {
  return Math.max(0, windowHeight - top - GAP);
}

interface PopoverSpace {
  screenWidth: number;
  anchorX: number;
  anchorWidth: number;
  menuWidth?: number;
  margin?: number;
}

/** The menu's right edge meets its trigger's, unless the window's edges are in the way. */
export function anchoredMenuPopoverLeft({
  screenWidth,
  anchorX,
  anchorWidth,
  menuWidth = ANCHORED_MENU_ESTIMATED_WIDTH,
  margin = ANCHORED_MENU_EDGE_MARGIN,
}: PopoverSpace): number {
  const width = Math.min(Math.max(0, menuWidth), anchoredMenuMaxWidth(screenWidth, margin));
  const preferred = anchorX + anchorWidth - width;
  const rightmost = screenWidth - width - margin;
  return Math.min(Math.max(margin, preferred), Math.max(margin, rightmost));
}

/** Once its height is known, a menu that would end below the window moves up until it is whole. */
export function anchoredMenuTop(anchor: AnchorRect, windowHeight: number, scrollable: boolean, menuHeight = 0): number {
  const below = anchor.y + anchor.height + GAP;
  if (scrollable) return Math.max(GAP, Math.min(below, windowHeight / 2));
  const lowest = menuHeight > 0 ? Math.max(GAP, windowHeight - menuHeight - GAP) : windowHeight - BOTTOM_CLEARANCE;
  return Math.min(below, lowest);
}

/** Distance from the window's bottom of a menu that opens above its trigger, and down as far as it must to be whole. */
export function anchoredMenuBottom(anchor: AnchorRect, windowHeight: number, menuHeight = 0): number {
  return Math.max(GAP, Math.min(windowHeight - anchor.y + GAP, windowHeight - menuHeight - GAP));
}
