import { inGroups } from './grouping';

const GROUPED = new Intl.NumberFormat('en', { maximumFractionDigits: 3 });

/** "12,400"; a part of a whole shows up to three places. */
export const formatCount = (count: number): string => inGroups(GROUPED.format(count));

/** "1 product", "12,400 products". */
export const countOf = (count: number, what: string): string =>
  `${formatCount(count)} ${what}${count === 1 ? '' : 's'}`;
