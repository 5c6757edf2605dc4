import { formatCurrency } from '@/lib/money';
import { useAuthStore } from '@/stores/auth-store';

/** The open outlet, and amounts in its currency. */
export function useOutletMoney() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const currencyCode = useAuthStore((auth) => auth.selectedStore?.currency_code || 'GHS');
  return { storeId, currencyCode, money: (cents: number) => formatCurrency(cents, currencyCode) };
}
