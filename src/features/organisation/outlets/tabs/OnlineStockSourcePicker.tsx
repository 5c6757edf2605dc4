/*
 * Lets the user pick the single place that supplies an outlet's online orders: the shop floor or
 * one of its turned-on warehouses. Stock figures are fetched per store and joined to the rows by a
 * string key, in which the shop floor has a key of its own. The picker keeps only the figures in
 * state; the choice itself lives in form, and a press hands the new source to onChange.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { DemoLabel, demoHub } from '@/components/organisation/form';
import { type OnlineStockSource, onlineStockSourceOf } from '@/lib/organisation/outlet-form';
import { fetchOnlineStockSources, type OnlineStockSources } from '@/services/organisation/outlets';
import { Choice, ChoiceGroup, Hint } from '../fields';

/**
 * Stands in for the null warehouse id, so the shop floor can be keyed, compared and looked up like
 * a warehouse. It is turned back into null before onChange.
 */
const FLOOR = 'floor';

interface OnlineStockSourcePickerProps {
  storeId: string | null;
  form: OnlineStockSource;
  warehouses: readonly { id: string; name: string; is_default: boolean }[];
  /** Turned on for the outlet, saved or not. */
  assignedWarehouseIds: readonly string[];
  onChange: (source: OnlineStockSource) => void;
  /** A change reads the figures again. */
  refreshKey?: unknown;
}

type Figures = OnlineStockSources | 'loading' | 'error';

/** Online orders take their stock from one place. */
export function OnlineStockSourcePicker({
  storeId,
  form,
  warehouses,
  assignedWarehouseIds,
  onChange,
  refreshKey,
}: OnlineStockSourcePickerProps) {
  const [figures, setFigures] = useState<Figures>('loading');
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was saved may have changed the places
  useEffect(() => {
    // Without a store there is nothing to ask for; the error state simply leaves the rows without
    // a count line.
    if (!storeId) return setFigures('error');
    // Each run owns its flag, and cleanup lowers it, so a slow answer for an earlier store or
    // refresh cannot overwrite newer figures.
    let isCurrent = true;
    setFigures('loading');
    void fetchOnlineStockSources(storeId).then((found) => {
      if (isCurrent) setFigures(found ?? 'error');
    });
    return () => {
      isCurrent = false;
    };
  }, [storeId, refreshKey]);

  // The filter makes a new array, so sorting leaves the warehouses prop as it was. Default
  // warehouses come first, the rest by name.
  const places = warehouses
    .filter(({ id }) => assignedWarehouseIds.includes(id))
    .sort((a, b) => Number(b.is_default) - Number(a.is_default) || a.name.localeCompare(b.name));
  const current = onlineStockSourceOf(form).fulfillmentWarehouseId ?? FLOOR;
  const known = typeof figures === 'string' ? null : figures;
  const listed = known?.listed_count ?? 0;
  // A source without a location id is the shop floor.
  const entryOf = (key: string) => known?.sources.find((source) => (source.location_id || FLOOR) === key);

  function countLine(key: string): string | null {
    if (figures === 'loading') return 'Counting stock…';
    if (figures === 'error') return null;
    const entry = entryOf(key);
    return entry
      ? `${entry.in_stock_count} of ${listed} online products in stock`
      : 'Save the outlet to see stock here.';
  }
  const row = (key: string, name: string) => (
    <Choice
      key={key}
      title={name}
      description={countLine(key)}
      checked={key === current}
      onPress={() =>
        onChange({ fulfillFromWarehouse: key !== FLOOR, fulfillmentWarehouseId: key === FLOOR ? null : key })
      }
    />
  );

  const chosen = entryOf(current);
  // With 40 listed products and 33 in stock here, 7 are missing. No entry for the place, or more
  // in stock than listed, gives 0 and so no missing-stock warning.
  const missing = chosen ? Math.max(0, listed - chosen.in_stock_count) : 0;
  const place = current === FLOOR ? 'the shop floor' : 'this warehouse';
  // A warehouse with no stock history outranks the missing count, because shoppers then still see
  // shop floor stock. The strict comparison with false keeps this quiet while the figures are
  // unread.
  const warning =
    current !== FLOOR && chosen?.has_stock_history === false
      ? 'Nothing has been received into this warehouse yet, so shoppers still see shop floor stock.'
      : missing > 0
        ? `${missing} of ${listed} online products show as out of stock. Receive stock into ${place}, or switch off products you don't sell online.`
        : null;

  return (
    <View style={styles.picker}>
      <View>
        <DemoLabel>Online stock comes from</DemoLabel>
        <Hint>
          Marketplace orders use stock from one place. Shoppers see items as out of stock when that place has none.
        </Hint>
      </View>
      <ChoiceGroup label="Online stock comes from">
        {row(FLOOR, 'Shop floor (this outlet)')}
        {places.map(({ id, name }) => row(id, name))}
      </ChoiceGroup>
      {places.length === 0 ? <Hint>To sell online from a warehouse, turn one on for this outlet first.</Hint> : null}
      {warning ? (
        <View style={styles.warning}>
          <Icon name="warning-outline" size={16} color={demoHub.amber800} />
          <Text style={styles.warningText}>{warning}</Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  picker: { gap: 10 },
  warning: {
    flexDirection: 'row',
    gap: 8,
    padding: 12,
    borderRadius: demoHub.radiusLg,
    backgroundColor: demoHub.amber100,
  },
  warningText: { flex: 1, fontSize: 12, fontWeight: '500', lineHeight: 18, color: demoHub.amber800 },
});
