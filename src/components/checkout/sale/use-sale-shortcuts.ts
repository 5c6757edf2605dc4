import { usePauseTillAction } from '@/components/cart/PauseTillButton';
import { showWarningToast } from '@/components/overlays/toast';
import { useScan, useShortcut, useTillShortcuts } from '@/components/shortcuts';
import type { RegisterSale } from './use-register-sale-flow';

/** The keys of every screen that holds a sale. `onBack` is the way from there to the register. */
export function useSaleShortcuts(sale: RegisterSale, onBack?: () => void): void {
  const { pause } = usePauseTillAction();
  const hasLines = sale.transactionItems.length > 0;
  useTillShortcuts();
  useShortcut('pauseTill', () => void pause(), { enabled: hasLines });
  useShortcut('primaryContinue', () => sale.startCheckout(), { enabled: hasLines });
  // Reloaded on its own page, a sale has no register behind it that knows the codes.
  useScan((code) => showWarningToast(`${code} was not added. Go to the till, and scan it there.`), {
    isFallback: true,
  });
  useShortcut('clearSearchOrBack', () => onBack?.(), { enabled: onBack !== undefined });
}
