import { lineTotalCents } from '@/lib/money/line-total';
import { sumCents } from '@/lib/sales/cents';
import { numberOr } from '@/lib/values/server-row';

interface SoldLine {
  price_source?: unknown;
  public_unit_price_cents?: unknown;
  /** In the unit that was sold. */
  quantity?: unknown;
  subtotal_cents?: unknown;
}

/** How much less a partner's member paid for these lines than everybody else. */
export const bookSavingsCents = (lines: readonly SoldLine[], currencyCode: string | null | undefined): number =>
  sumCents(lines, ({ price_source, public_unit_price_cents, quantity, subtotal_cents }) => {
    if (price_source !== 'price_book') return 0;
    const everybody = lineTotalCents(numberOr(public_unit_price_cents, 0), numberOr(quantity, 0), currencyCode);
    return Math.max(0, everybody - numberOr(subtotal_cents, 0));
  });
