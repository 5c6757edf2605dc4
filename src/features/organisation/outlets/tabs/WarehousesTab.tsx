/*
 * Assigns warehouses to an outlet and sets how its orders are fulfilled. The warehouse switches
 * and the online stock source write to the editor's draft, whereas the team packing switch goes
 * through a hook of its own and doesn't wait for a save. Both exported components take the active
 * warehouses from the same helper and treat a missing list as unread, which is something else than
 * an empty one.
 */
import { StyleSheet, View } from 'react-native';
import { useOutletFulfilmentMode } from '@/components/orders/use-fulfilment-mode';
import { DemoCard, DemoSectionHeader, DemoToggleRow } from '@/components/organisation/form';
import { warehouseCatalogProductCount, warehouseOutletRowHint } from '@/lib/organisation/warehouse-counts';
import type { OutletEditor } from '../editor';
import { CardGrid, GridCell, Hint, NotRead, SetupLink } from '../fields';
import { OnlineStockSourcePicker } from './OnlineStockSourcePicker';

/**
 * Gives a new array and leaves the old one as it was. From ['a', 'b'], toggling 'b' gives ['a']
 * and toggling 'c' gives ['a', 'b', 'c'], so a newly added id stands last.
 */
export const toggled = (ids: readonly string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];

/** One that is switched off serves nobody; whether it served this outlet stays as it is. */
const inUse = ({ library }: OutletEditor) => library.warehouses?.filter((warehouse) => warehouse.is_active);

/**
 * The card with one switch per active warehouse. It does its own check for unread data, so it can
 * be drawn without the tab around it.
 */
export function ServingWarehouses({ editor }: { editor: OutletEditor }) {
  const { edited, set, isRead, reload, library } = editor;
  const warehouses = inUse(editor);
  // A list that is missing leads to the retry card; a list that is empty goes on and gets the hint
  // about creating a warehouse.
  if (!isRead('assets') || !warehouses) {
    return (
      <DemoCard>
        <DemoSectionHeader icon="business-outline" title="Warehouses for this shop" />
        <NotRead onRetry={reload} />
      </DemoCard>
    );
  }
  // Missing catalogs become an empty list here, but the rows below then pass null as the product
  // count instead of counting, so that unknown isn't shown as zero.
  const catalogs = (library.catalogs ?? []).map(({ assigned_stores, product_count }) => ({
    assignedStoreIds: assigned_stores.map(({ id }) => id),
    productCount: product_count,
  }));
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="business-outline"
        title="Warehouses for this shop"
        subtitle="Turn on the warehouses this shop can use. Create or edit warehouses in Setup."
      />
      <View style={styles.rows}>
        {warehouses.length === 0 ? (
          <Hint>No warehouses yet. Create one in Setup, then assign it here.</Hint>
        ) : (
          warehouses.map(({ id, name, code, is_default, assigned_stores }) => (
            <DemoToggleRow
              key={id}
              title={name}
              hint={warehouseOutletRowHint({
                code,
                isDefault: is_default,
                productCount: library.catalogs
                  ? warehouseCatalogProductCount(
                      assigned_stores.map((store) => store.id),
                      catalogs,
                    )
                  : null,
              })}
              value={edited.warehouseIds.includes(id)}
              onValueChange={() => set({ warehouseIds: toggled(edited.warehouseIds, id) })}
            />
          ))
        )}
        <SetupLink tab="warehouse" />
      </View>
    </DemoCard>
  );
}

/**
 * Sets the warehouse card beside the rules. The stock source picker gets the draft's warehouse
 * ids, so it follows the switches before they are saved, and its refresh key flips whenever the
 * draft turns dirty or clean.
 */
export function WarehousesTab({ editor }: { editor: OutletEditor }) {
  const { edited, isRead, isDirty, storeId, form, change } = editor;
  const warehouses = inUse(editor);
  // Hands the unread case on to the card, whose same check draws the retry. The rules are left
  // out, as the picker needs a list of warehouses.
  if (!isRead('assets') || !warehouses) return <ServingWarehouses editor={editor} />;
  return (
    <CardGrid>
      <GridCell>
        <ServingWarehouses editor={editor} />
      </GridCell>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader icon="git-branch-outline" title="Fulfillment Rules" />
          <View style={styles.rules}>
            <OnlineStockSourcePicker
              storeId={storeId}
              form={form}
              warehouses={warehouses}
              assignedWarehouseIds={edited.warehouseIds}
              onChange={change}
              refreshKey={isDirty}
            />
            <OutletFulfilmentModeRow storeId={storeId} />
          </View>
        </DemoCard>
      </GridCell>
    </CardGrid>
  );
}

/**
 * Knows two positions: 'assignment' is on, whatever else the hook reports is off, and switching
 * off writes 'tickets'. Without a store id the switch is disabled.
 */
function OutletFulfilmentModeRow({ storeId }: { storeId: string | null }) {
  const { mode, setMode } = useOutletFulfilmentMode(storeId);
  return (
    <View style={styles.device}>
      <DemoToggleRow
        title="Pack orders as a team"
        hint="On: share packing lists among staff. Off: one person handles each order from start to finish."
        value={mode === 'assignment'}
        onValueChange={(isTeam) => setMode(isTeam ? 'assignment' : 'tickets')}
        disabled={!storeId}
      />
      <Hint>This one holds on this device only, and at once.</Hint>
    </View>
  );
}

const styles = StyleSheet.create({ rows: { gap: 16 }, rules: { gap: 20 }, device: { gap: 4 } });
