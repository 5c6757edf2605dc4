/*
 * Shows how much of a product is in stock and offers the next sensible stock action. At an outlet
 * there is one figure with a status badge; without one there is a row for each outlet's stock. The
 * full tab wraps the shared section and adds the alert level, the value at cost and the action
 * buttons, while other tabs can use the section bare. The buttons come from the quantity, the
 * stock history and the user's permissions together.
 */
import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Button, StatusBadge } from '@/components/kit';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useWarehouseAvailability } from '@/components/stock/use-warehouse-availability';
import { catalogOnlyNote } from '@/lib/catalog/product-permissions';
import { classifyStockStatus, formatStockStatusLabel } from '@/lib/stock/grid/row';
import { forProduct, MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import {
  actorStockCtaPath,
  actorStockCtaPresentation,
  resolveActorStockCta,
  resolveProductStockCta,
} from '@/lib/stock/stock-cta';
import { hasStockHistory } from '@/services/stock/stock-history';
import { productStockBadgeTone } from '../../list/row-texts';
import { ProductTabSection } from '../../ProductTabSection';
import { Hint, layout, Strong } from '../../parts';
import { quantityText } from '../page-figures';
import type { Workspace } from '../workspace';
import { Fact } from './layout';

/**
 * Reads the first stock entry, and no entry counts as 0.
 */
const floorQuantity = ({ model }: Workspace) => model.stock[0]?.quantity ?? 0;
/**
 * Only a missing threshold takes the default; a stored 0 stays 0.
 */
const thresholdOf = ({ product }: Workspace) => product.low_stock_threshold ?? DEFAULT_LOW_STOCK_THRESHOLD;

export function StockTab(workspace: Workspace) {
  const { product, outlet, sections, isReadOnly } = workspace;
  const { money } = useOutletMoney();
  // Stock below zero is valued at nothing. The product is rounded to whole cents because
  // quantities can be fractions: 2.5 at 199 cents is 497.5, shown as 498.
  const atCost = Math.round(Math.max(0, floorQuantity(workspace)) * (product.cost_cents ?? 0));
  return (
    <StockSection {...workspace}>
      <Fact label="Low stock alert at" value={quantityText(workspace, thresholdOf(workspace))} />
      {outlet && sections.showCost && product.cost_cents ? <Fact label="Value at cost" value={money(atCost)} /> : null}
      {outlet && !isReadOnly ? <StockSteps workspace={workspace} storeId={outlet.storeId} /> : null}
    </StockSection>
  );
}

/**
 * Everything except the children is gathered back into a workspace, so the helpers can take it as
 * it is. The children come last, below the figures.
 */
export function StockSection({ children, ...workspace }: Workspace & { children?: ReactNode }) {
  const { model, outlet } = workspace;
  const quantity = floorQuantity(workspace);
  const status = classifyStockStatus(quantity, thresholdOf(workspace));
  // Stock may name a store that has no listing, and its row is then labelled Outlet.
  const nameOf = (storeId: string) =>
    model.listings.find(({ store_id }) => store_id === storeId)?.store_name ?? 'Outlet';
  return (
    <ProductTabSection title="Stock" hint={outlet ? 'On the Floor, where the till sells from.' : 'At each outlet.'}>
      {outlet ? (
        <View style={layout.row}>
          <Strong variant="xl" style={[layout.fill, layout.figure]}>
            {quantityText(workspace, quantity)}
          </Strong>
          <View>
            <StatusBadge label={formatStockStatusLabel(status)} tone={productStockBadgeTone(status)} />
          </View>
        </View>
      ) : (
        model.stock.map((at) => (
          <Fact key={at.store_id} label={nameOf(at.store_id)} value={quantityText(workspace, at.quantity)} />
        ))
      )}
      {model.stock.length === 0 ? <Hint>{catalogOnlyNote('its stock')}</Hint> : null}
      {children}
    </ProductTabSection>
  );
}

/**
 * Mounted only at an outlet that is not read-only, so it can rely on having a store id.
 */
function StockSteps({ workspace, storeId }: { workspace: Workspace; storeId: string }) {
  const { id } = workspace.product;
  const { canAdjustInventory } = workspace.permissions;
  const { can } = usePermission();
  const screenExists = useScreenExists();
  const { hasWarehouseNodes, isLoading } = useWarehouseAvailability();
  // Keyed by store and product, since the answer differs for each pair.
  const history = useLocalData(`stock-history:${storeId}:${id}`, ['inventory_adjustments'], () =>
    hasStockHistory(storeId, id),
  );
  // Nothing is offered until both answers are in. Guessing early could show the step for goods
  // without history and then swap it under the user's finger.
  if (history.data === undefined || isLoading) return null;

  // First comes what the stock itself calls for, then what this user may do about it.
  const due = resolveProductStockCta({ floorQty: floorQuantity(workspace), hasStockHistory: history.data });
  const next = resolveActorStockCta(due, {
    // Who keeps the products may correct the shelf, and opens none.
    canAdjust: due === 'opening' ? can('inventory', 'adjust') : canAdjustInventory,
    canTransfer: hasWarehouseNodes && (can('inventory', 'transfer') || can('warehouse', 'transfer_out')),
  });
  // Someone who is led to a transfer and may also adjust gets both, transfer first. A null step
  // gives an empty list, which can still be followed by Movements.
  const calls = [...(next ? [next] : []), ...(next === 'transfer' && canAdjustInventory ? (['adjust'] as const) : [])];
  const steps = [
    ...calls.map((call) => ({ label: actorStockCtaPresentation(call).label, href: actorStockCtaPath(call, id) })),
    ...(can('inventory', 'read') ? [{ label: 'Movements', href: forProduct(MOVEMENTS_ROUTE, id) }] : []),
  ];
  // Steps whose screen does not exist in this app are dropped here, so no button leads nowhere.
  return (
    <View style={layout.wrap}>
      {steps
        .filter(({ href }) => screenExists(href))
        .map(({ label, href }) => (
          <Button key={label} title={label} variant="secondary" onPress={() => router.push(href)} />
        ))}
    </View>
  );
}
