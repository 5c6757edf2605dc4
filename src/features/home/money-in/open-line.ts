/*
 * Opens the list behind one money-in figure for a period, sending absent custom dates as empty
 * strings.
 */
import { router } from 'expo-router';
import type { Period } from '@/lib/reports/business-range';
import type { MoneyInLine } from '@/lib/reports/money-in/types';

export const openMoneyLine = (line: MoneyInLine, { preset, customStart, customEnd }: Period): void =>
  router.push({ pathname: '/money-in', params: { line, preset, start: customStart ?? '', end: customEnd ?? '' } });
