import { lineTotalCents } from '@/lib/money/line-total';
import { sumCents } from '@/lib/sales/cents';
import { numberOr } from '@/lib/values/server-row';

interface SoldLine {
  price_source?: unknown;
  public_unit_price_cents?: unknown;
  /** In the unit that was sold. */
  quantity?: unknown;
  unit_price_cents?: unknown;
}

/** How much less a partner's member paid for these lines than everybody else. */
export const bookSavingsCents = (lines: readonly SoldLine[]): number =>
  sumCents(lines, ({ price_source, public_unit_price_cents, quantity, unit_price_cents }) => {
    if (price_source !== 'price_book') return 0;
    const less = numberOr(public_unit_price_cents, 0) - numberOr(unit_price_cents, 0);
    return Math.max(0, lineTotalCents(less, numberOr(quantity, 0), null));
  });
