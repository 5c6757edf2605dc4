/*
 * Joins the workspace mode with the cart's active visit and lets cartIgnoresStockCap decide, so
 * the answer follows a change in either store.
 */
import { cartIgnoresStockCap } from '@/lib/cart/stock-caps';
import { useCartStore } from '@/stores/cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

/** False only for a sale from the van. */
export function useIgnoresStockCap(): boolean {
  const fieldWorkspace = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  return useCartStore(({ activeVisit }) => cartIgnoresStockCap({ activeVisit, fieldWorkspace }));
}
