/*
 * Sorts the notes about a unit's kept prices into at most two banners, the warnings above the
 * rest, and renders nothing for a tone without notes.
 */
import { Banner } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { moneyWithSign } from '@/lib/money';
import { keptPricesOf, type RepricedUnit } from '@/lib/pricing/session/review';

/** Stands where a unit's price is typed. */
export function KeptPrices(unit: RepricedUnit) {
  const { sign } = useOutletMoney();
  // Amounts arrive in cents: 4500 is passed on as 45.
  const kept = keptPricesOf(unit, (cents) => moneyWithSign(sign, cents / 100));
  return (['warning', 'info'] as const).map((tone) => {
    const texts = kept.flatMap(({ text, isWarning }) => (isWarning === (tone === 'warning') ? text : []));
    return texts.length > 0 ? (
      <Banner key={tone} tone={tone}>
        {texts.join(' ')}
      </Banner>
    ) : null;
  });
}
