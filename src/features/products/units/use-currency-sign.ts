/*
 * Gives the currency sign for the selected store and follows its changes.
 */
import { editorCurrencySign } from '@/lib/money/typed-amount';
import { useAuthStore } from '@/stores/auth-store';

export const useCurrencySign = (): string =>
  editorCurrencySign(useAuthStore((auth) => auth.selectedStore?.currency_code));
