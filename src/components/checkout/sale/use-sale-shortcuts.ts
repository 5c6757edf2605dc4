import { usePauseTillAction } from '@/components/cart/PauseTillButton';
import { useShortcut, useTillShortcuts } from '@/components/shortcuts';
import type { RegisterSale } from './use-register-sale-flow';

/** The keys of every screen that holds a sale. `onBack` is the way from there to the register. */
export function useSaleShortcuts(sale: RegisterSale, onBack?: () => void): void {
  const { pause } = usePauseTillAction();
  const hasLines = sale.transactionItems.length > 0;
  useTillShortcuts();
  useShortcut('pauseTill', () => void pause(), { enabled: hasLines });
  useShortcut('primaryContinue', () => sale.startCheckout(), { enabled: hasLines });
  useShortcut('clearSearchOrBack', () => onBack?.(), { enabled: onBack !== undefined });
}
