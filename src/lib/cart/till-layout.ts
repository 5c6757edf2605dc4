// The measures of the register, and of the other till screens that set a form beside a summary.

export const PATTERN_C_SPLIT_MIN = 768;
export const PATTERN_C_FORM_WEIGHT = 7;
export const PATTERN_C_SUMMARY_WEIGHT = 5;

export const PRODUCT_LIST_PAD_H = 16;
export const PRODUCT_CARD_MARGIN = 6;
const MIN_CARD_SLOT_WIDTH = 172;
const MAX_PRODUCT_COLUMNS = 5;

export const TILL_CART_COLLAPSED_WIDTH = 56;
const TILL_CART_COMPACT_WIDTH = 280;
const TILL_CART_WIDE_WIDTH = 420;
const TILL_CART_WIDE_MIN = 1280;

/** With less, the customer, the total and the way to pay leave hardly a line in sight. */
const SPLIT_MIN_HEIGHT = 460;

interface TillWindow {
  isWeb: boolean;
  forceMobileMode: boolean;
  width: number;
  /** As `useTabScreenHeight` has it: the cart stays where it is while somebody types. */
  height: number;
}

/** Whether the register has the cart beside its products. A device never has, however wide. */
export const shouldSplitTillPatternC = ({ isWeb, forceMobileMode, width, height }: TillWindow): boolean =>
  isWeb && !forceMobileMode && width >= PATTERN_C_SPLIT_MIN && height >= SPLIT_MIN_HEIGHT;

export const shouldSplitCartPatternAC = (width: number): boolean => width >= PATTERN_C_SPLIT_MIN;

export const tillExpandedCartWidth = (width: number): number =>
  width < TILL_CART_WIDE_MIN ? TILL_CART_COMPACT_WIDTH : TILL_CART_WIDE_WIDTH;

export function tillProductColumns(paneWidth: number): number {
  const fitting = Math.floor((paneWidth - 2 * PRODUCT_LIST_PAD_H) / MIN_CARD_SLOT_WIDTH);
  return Math.min(Math.max(1, fitting), MAX_PRODUCT_COLUMNS);
}
