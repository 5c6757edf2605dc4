import { usePlace } from '@/components/place';
import { formatCurrency } from '@/lib/money';
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { useAuthStore } from '@/stores/auth-store';

/** The open outlet, and amounts in the currency of the outlet that the page is about. */
export function useOutletMoney() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const { currencyCode } = usePlace();
  return {
    storeId,
    currencyCode,
    /** Beside a field for an amount. */
    sign: editorCurrencySign(currencyCode),
    money: (cents: number) => formatCurrency(cents, currencyCode),
  };
}
