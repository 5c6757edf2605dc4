/** For a product that names no threshold of its own. */
export const DEFAULT_LOW_STOCK_THRESHOLD = 10;
