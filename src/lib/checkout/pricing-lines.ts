import type { AgreedPriceApproval, CartLine } from '@/lib/cart/records';

/** A cart line while its price is being agreed. */
export interface PricingLine {
  id: string;
  name: string;
  quantity: number;
  unitPriceCents: number;
  /** Before any agreement. */
  priorUnitPriceCents: number;
  unitCostCents: number | null;
}

export const toPricingLine = (line: CartLine, unitCostCents: number | null): PricingLine => ({
  id: line.id,
  name: [line.name, line.selected_uom_label?.trim()].filter(Boolean).join(' · '),
  quantity: line.quantity,
  unitPriceCents: line.price_cents,
  priorUnitPriceCents: (line.price_source === 'agreed' ? line.prior_unit_price_cents : null) ?? line.price_cents,
  unitCostCents,
});

/** The approval that the cart's lines carry from an earlier opening. */
export function carriedApproval(lines: readonly CartLine[], now: string): AgreedPriceApproval | null {
  const line = lines.find(({ agreed_approver_user_id }) => agreed_approver_user_id);
  if (!line?.agreed_approver_user_id) return null;
  return {
    approverUserId: line.agreed_approver_user_id,
    approverName: 'Approver',
    approvedAt: line.agreed_approved_at ?? now,
  };
}

/** Only what was agreed on: the price of any other line may have changed in the cart since the lines were opened. */
export const changedLines = (priced: readonly PricingLine[], opened: readonly PricingLine[]): PricingLine[] =>
  priced.filter(({ id, unitPriceCents }) =>
    opened.some((line) => line.id === id && line.unitPriceCents !== unitPriceCents),
  );

/** An approval covers the lines and prices that were approved: no lower price, and no further line. */
export const exceedsApproval = (changed: readonly PricingLine[], cart: readonly CartLine[]): boolean =>
  changed.some(({ id, unitPriceCents }) => {
    const line = cart.find((candidate) => candidate.id === id);
    return !line?.agreed_approver_user_id || unitPriceCents < line.price_cents;
  });
