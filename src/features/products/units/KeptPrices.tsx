import { Banner } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { moneyWithSign } from '@/lib/money';
import { keptPricesOf, type RepricedUnit } from '@/lib/pricing/session/review';

/** Stands where a unit's price is typed. */
export function KeptPrices(unit: RepricedUnit) {
  const { sign } = useOutletMoney();
  return keptPricesOf(unit, (cents) => moneyWithSign(sign, cents / 100)).map(({ text, isWarning }) => (
    <Banner key={text} tone={isWarning ? 'warning' : 'info'}>
      {text}
    </Banner>
  ));
}
