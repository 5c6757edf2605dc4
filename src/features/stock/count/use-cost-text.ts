/*
 * Gives the function that formats cost amounts, or null for somebody who may not view costs.
 */
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { CostText } from '@/lib/stock/count/variance-page';

export function useCostText(): CostText {
  const { money } = useOutletMoney();
  // The amount becomes whole cents, 12.345 for instance 1235 or its neighbour by float rounding.
  // Adding 0 turns a rounded -0, as from -0.001, into plain 0, which could otherwise be shown with
  // a minus sign.
  return useCanViewCosts() ? (amount) => money(Math.round(amount * 100) + 0) : null;
}
