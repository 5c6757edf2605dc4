/*
 * Lays out how an order total comes about and compares the end of the timeline with what is owed.
 * The breakdown starts from the subtotal, promotions and tax, then closes the gap to the stated
 * total with one balancing line. The reconciliation reports only a real difference and is null
 * otherwise.
 */
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';

export type SaleMetadata = Readonly<Record<string, unknown>> | null;

/**
 * The camel case key is read only when the snake case one gives zero.
 */
export const promotionCentsOf = (metadata: SaleMetadata | undefined, key: 'coupon' | 'voucher'): number =>
  wholeCents(metadata?.[`${key}_discount_cents`]) || wholeCents(metadata?.[`${key}DiscountCents`]);

export interface TotalsBreakdownLine {
  key: string;
  label: string;
  cents: number;
  /** Taken off. */
  negative?: boolean;
  bold?: boolean;
}

export function buildOrderTotalsBreakdown(sale: {
  subtotalCents: number;
  taxCents: number;
  totalCents: number;
  metadata?: SaleMetadata;
  shortSupplyGoodsCents?: number;
  shortSupplyShippingCents?: number;
}): TotalsBreakdownLine[] {
  // The amount is kept positive and the flag carries the sign, so a sum over the lines has to
  // subtract it.
  const less = (key: string, label: string, cents: unknown) => ({
    key,
    label,
    cents: wholeCents(cents),
    negative: true,
  });
  const lines: TotalsBreakdownLine[] = [
    { key: 'subtotal', label: 'Subtotal', cents: signedCents(sale.subtotalCents) },
    less('coupon', 'Coupon', promotionCentsOf(sale.metadata, 'coupon')),
    less('voucher', 'Voucher', promotionCentsOf(sale.metadata, 'voucher')),
    { key: 'tax', label: 'Tax', cents: signedCents(sale.taxCents) },
  ].filter(({ key, cents }) => key === 'subtotal' || cents > 0);
  // A short pick leaves the total as it is, so it comes off afterwards.
  const unsupplied = [
    less('short-goods', 'Short supplied (goods)', sale.shortSupplyGoodsCents),
    less('short-shipping', 'Short supplied (delivery)', sale.shortSupplyShippingCents),
  ].filter(({ cents }) => cents > 0);

  const total = signedCents(sale.totalCents);
  // With a subtotal of 10000, a coupon of 1000 and tax of 500 the lines make 9500. A total of
  // 10000 leaves 500 as other charges; a total of 9000 leaves -500, shown as reductions of 500.
  const rest = total - sumCents(lines, ({ cents, negative }) => (negative ? -cents : cents));
  if (rest > 0) lines.push({ key: 'other', label: 'Other charges and edits', cents: rest });
  if (rest < 0) lines.push(less('other', 'Other reductions', -rest));
  return [...lines, { key: 'total', label: 'Order total', cents: total, bold: true }, ...unsupplied];
}

export interface TimelineReconciliation {
  /** What the steps leave owed at their end. */
  storyLeftCents: number;
  owedCents: number;
  differenceCents: number;
}

export function buildTimelineReconciliation(sale: {
  storyLeftCents: number | null;
  owedCents: number;
  allocationsIncomplete: boolean;
}): TimelineReconciliation | null {
  const [storyLeftCents, owedCents] = [sale.storyLeftCents, wholeCents(sale.owedCents)];
  // With incomplete allocations the steps lack money, so a difference would prove nothing.
  if (storyLeftCents === null || sale.allocationsIncomplete || storyLeftCents === owedCents) return null;
  // Above zero, the steps leave more owed than the sale does.
  return { storyLeftCents, owedCents, differenceCents: storyLeftCents - owedCents };
}
