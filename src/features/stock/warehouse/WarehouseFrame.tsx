/*
 * Gives the warehouse screens a shared permission gate, warehouse choice and page layout. The gate
 * stands outside, so the lookup in FoundWarehouse runs only once the gate lets its children
 * render. When a store and a warehouse are known, control passes to the caller's render function,
 * which draws its own page; otherwise a fallback page is drawn here.
 */
import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { ReportScreenLayout, type ReportScreenLayoutProps } from '@/components/report/ReportScreenLayout';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import type { AccessibleWarehouse } from '@/services/stock/grid/places';
import { useWarehouse } from './use-warehouse';

const NEW_WAREHOUSE_HREF = '/merchant/warehouses/create';
const SEES_WAREHOUSE = ['warehouse:read', 'warehouse:update', 'warehouse:transfer_in', 'warehouse:transfer_out'];

export interface InWarehouse {
  storeId: string;
  warehouse: AccessibleWarehouse;
  /** Chooses another one; null when there is no other. */
  picker: ReactNode;
}

export function NeedsWarehouseRight({ title, children }: { title: string; children: ReactNode }) {
  return (
    <NeedsStockRight title={title} anyOf={SEES_WAREHOUSE} refusal="You do not have permission to see the warehouse.">
      {children}
    </NeedsStockRight>
  );
}

interface WarehouseFrameProps {
  title: string;
  children(at: InWarehouse): ReactNode;
  /** What there is to do at an outlet that no warehouse serves. */
  withoutWarehouse?(storeId: string): ReactNode;
}

/** For a screen that shows one warehouse: it says so when the person may see none, or the outlet has none. */
export function WarehouseFrame(props: WarehouseFrameProps) {
  return (
    <NeedsWarehouseRight title={props.title}>
      <FoundWarehouse {...props} />
    </NeedsWarehouseRight>
  );
}

function FoundWarehouse({ title, children, withoutWarehouse }: WarehouseFrameProps) {
  const { storeId, warehouses, warehouse, choose, isLoading } = useWarehouse();
  const { can } = usePermission();
  // The hook call comes first in the condition on purpose: behind can() it would be skipped on
  // some renders, which React forbids.
  const mayAdd = useScreenExists()(NEW_WAREHOUSE_HREF) && can('warehouse', 'create');
  if (storeId && warehouse) {
    const picker =
      warehouses.length > 1 ? (
        <FilterSelect
          label="Warehouse"
          value={warehouse.id}
          options={warehouses.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={choose}
        />
      ) : null;
    // This is a plain function call, not a mounted component, and it is reached only on some
    // renders. Hooks belong in a component that the function returns, as WarehouseHomeScreen does
    // with WarehouseHome.
    return children({ storeId, warehouse, picker });
  }
  // Reached while loading, too. withoutWarehouse waits until loading has ended, so its content
  // does not flash up before the warehouse is found.
  return (
    <WarehouseScreen title={title} loading={isLoading}>
      <EmptyState
        icon="archive-outline"
        title="No warehouse serves this outlet yet."
        actionLabel={mayAdd ? 'Create a warehouse' : undefined}
        onAction={() => router.push(NEW_WAREHOUSE_HREF)}
      />
      {storeId && !isLoading ? withoutWarehouse?.(storeId) : null}
    </WarehouseScreen>
  );
}

export function WarehouseScreen(layout: ReportScreenLayoutProps) {
  const onBack = useSafeBackHandler();
  // The spread comes last, so an onBack from the caller replaces the default one.
  return <ReportScreenLayout onBack={onBack} {...layout} />;
}
