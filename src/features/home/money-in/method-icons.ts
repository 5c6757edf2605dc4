/*
 * Gives each payment method the icon for rows without a customer name; the Record type rejects a
 * method that has none.
 */
import type { IconName } from '@/components/base/Icon';
import type { MoneyInMethod } from '@/lib/reports/money-in/types';

export const METHOD_ICONS: Record<MoneyInMethod, IconName> = {
  cash: 'cash-outline',
  momo: 'phone-portrait-outline',
  card: 'card-outline',
  cheque: 'document-text-outline',
};
