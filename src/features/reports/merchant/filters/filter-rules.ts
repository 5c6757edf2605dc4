import { isValidStatementRange } from '@/lib/receivables/statement/period';

/** Both are real days, and the first isn't after the last. */
export const isValidCustomDateRange = (from: string, to: string): boolean => isValidStatementRange({ from, to });
