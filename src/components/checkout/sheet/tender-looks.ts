import type { IconName } from '@/components/base/Icon';
import { isTenderId, TENDERS, type TenderId } from '@/lib/sales/tenders';

export interface CheckoutTenderOption {
  id: string;
  title?: string;
  subtitle?: string;
  icon?: IconName;
}

const SUBTITLES: Record<TenderId, string> = {
  cash: 'Pay with cash, get change',
  cod: 'Cash on delivery order',
  card: 'Debit or credit card',
  mobile_money: 'MTN, Vodafone, AirtelTigo',
  on_account: 'Charge customer account',
  cheque: 'Record cheque — Due until it clears',
};

export function checkoutTenderOption(id: string): CheckoutTenderOption {
  if (!isTenderId(id)) return { id };
  return { id, title: TENDERS[id].names.tile, subtitle: SUBTITLES[id], icon: TENDERS[id].icon };
}
