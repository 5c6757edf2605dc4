/*
 * Chooses a stock step and gives its label, icon and path. The product's state is resolved first,
 * then narrowed by what the person may do; a result other than null can go on to the path and
 * presentation functions. The product versions of those two simply pass on to the actor versions.
 */
import { forProduct, inventoryTransferPath, type TransferEnds } from './inventory-paths';

// A product's next stock step, and what the person in front of it may do about it.

export type ProductStockCta = 'opening' | 'transfer';
export type ActorStockCta = ProductStockCta | 'adjust';

const CALLS = {
  opening: { label: 'Opening stock', icon: 'add-circle-outline', route: '/stockloom/opening' },
  transfer: { label: 'Transfer', icon: 'swap-horizontal-outline' },
  adjust: { label: 'Adjust stock', icon: 'create-outline', route: '/inventory-adjust' },
} as const;

export function resolveProductStockCta(product: { floorQty: number; hasStockHistory: boolean }): ProductStockCta {
  // NaN, infinite, zero and negative quantities all count as no stock. Past history alone is still
  // enough for a transfer.
  const hasStock = Number.isFinite(product.floorQty) && product.floorQty > 0;
  return hasStock || product.hasStockHistory ? 'transfer' : 'opening';
}

export function resolveActorStockCta(
  productCall: ProductStockCta,
  { canAdjust, canTransfer }: { canAdjust: boolean; canTransfer: boolean },
): ActorStockCta | null {
  // The right to transfer is no help here, since the opening stock depends on canAdjust alone.
  if (productCall === 'opening') return canAdjust ? 'opening' : null;
  // Transfer wins when both rights are held.
  if (canTransfer) return 'transfer';
  return canAdjust ? 'adjust' : null;
}

/**
 * Transfer has no route in CALLS because its path depends on the ends. Testing for it first also
 * narrows the type, so the lookup of a route compiles; for the other calls `ends` is ignored.
 */
export const actorStockCtaPath = (call: ActorStockCta, productId: string, ends?: TransferEnds) =>
  call === 'transfer' ? inventoryTransferPath(productId, ends) : forProduct(CALLS[call].route, productId);

export function actorStockCtaPresentation(call: ActorStockCta) {
  const { label, icon } = CALLS[call];
  return { label, icon };
}

export const productStockCtaPath = (call: ProductStockCta, productId: string) => actorStockCtaPath(call, productId);

export const productStockCtaPresentation = (call: ProductStockCta) => actorStockCtaPresentation(call);
