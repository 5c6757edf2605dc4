/*
 * Lists an organisation's assets through one row renderer that draws either table cells or a card,
 * depending on the width of the window. The kind of list picks the columns, and the heading and
 * the rows read the same column list, so that they line up. A product's row can open a panel
 * beneath it, which the caller renders. Catalogs and warehouses carry a count of products beside
 * their name, and the warehouse's count is worked out from the catalogs passed in.
 */
import type { ReactElement } from 'react';
import { StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { useExpandedProduct } from '@/components/catalog/use-expanded-product';
import { LongList } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { warehouseCatalogProductCount } from '@/lib/organisation/warehouse-counts';
import type { MerchantCatalog } from '@/services/catalog/business-api-service';
import type { MerchantAsset, ProductAsset } from '@/services/organisation/assets';
import { useThemeColor } from '@/theme/theme-store';
import {
  type AssetActions,
  AssetIdentity,
  PackagingButton,
  ProductCountRail,
  RowActions,
  StatusIcon,
  StatusPill,
  StoresCell,
  TypeBadge,
  TypeIcon,
} from './cells';
import type { AssetKind } from './use-assets';

/** From here on the columns fit beside the rail of the organisation's menu. */
const TABLE_FROM = 1200;

/**
 * Widths are flex shares, not pixels. They add up to 5.95, so the identity gets 2.15 / 5.95, about
 * 36% of the room left after gaps and padding, unless a least width pushes in.
 */
const BASE = [
  { key: 'type', header: 'Type', width: 0.35 },
  { key: 'identity', header: 'Asset Identity', width: 2.15 },
  { key: 'params', header: 'Key Parameters', width: 1 },
  { key: 'stores', header: 'Assigned Stores', width: 0.85 },
  { key: 'status', header: 'Status', width: 0.4 },
  { key: 'actions', header: '', width: 1.2 },
];

export function assetHubTableColumns(kind: AssetKind | 'all') {
  // Catalogs and warehouses do without the parameters, and the stores take over that share: 0.85 +
  // 1 = 1.85. The total stays 5.95, so the other columns keep their proportions.
  if (kind === 'catalog' || kind === 'warehouse') {
    return BASE.filter(({ key }) => key !== 'params').map((column) =>
      column.key === 'stores' ? { ...column, width: 1.85 } : column,
    );
  }
  // Goes straight after the status, in the product list alone. flatMap puts two columns where one
  // was and leaves BASE itself unchanged.
  const packaging = { key: 'packaging', header: '', width: 0.38 };
  return kind === 'product' ? BASE.flatMap((one) => (one.key === 'status' ? [one, packaging] : one)) : BASE;
}

interface AssetHubPanelProps {
  kind: AssetKind | 'all';
  assets: readonly MerchantAsset[];
  /** Null when they couldn't be read: then nobody knows what a warehouse may hold. */
  catalogs: readonly MerchantCatalog[] | null;
  actions: AssetActions;
  renderProductPanel(asset: ProductAsset, isTable: boolean): ReactElement;
  empty: ReactElement;
  footer: ReactElement;
  refreshing: boolean;
  onRefresh(): void;
}

/** A table on wide windows, and otherwise a card for each thing that the organisation has. */
export function AssetHubPanel({ kind, assets, catalogs, actions, renderProductPanel, ...list }: AssetHubPanelProps) {
  const colors = useThemeColor();
  const isTable = useWindowDimensions().width >= TABLE_FROM;
  // A single id is held open, so opening one product's panel means that no other id matches.
  const { expandedId, toggle } = useExpandedProduct(assets.map(({ id }) => id));
  const columns = assetHubTableColumns(kind);
  // Null catalogs make this undefined, and the warehouse counts then become null. An empty array
  // is truthy, so it still goes through the counting.
  const counted = catalogs?.map(({ assigned_stores, product_count }) => ({
    assignedStoreIds: assigned_stores.map(({ id }) => id),
    productCount: product_count,
  }));

  const railOf = (asset: MerchantAsset) => {
    if (asset.type === 'catalog')
      return <ProductCountRail name={asset.name} count={asset.record.product_count ?? null} />;
    if (asset.type !== 'warehouse') return null;
    // The warehouse's store ids go in together with the store ids and product count of each
    // catalog.
    const storeIds = asset.record.assigned_stores.map(({ id }) => id);
    return (
      <ProductCountRail
        name={asset.name}
        count={counted ? warehouseCatalogProductCount(storeIds, counted) : null}
        onPress={() => actions.viewWarehouse(asset)}
      />
    );
  };

  const renderRow = (asset: MerchantAsset) => {
    const isOpen = asset.id === expandedId;
    // Only products pass details, as only they have a panel to open.
    const links = (
      <RowActions
        asset={asset}
        actions={actions}
        details={asset.type === 'product' ? { isOpen, toggle: () => toggle(asset.id) } : undefined}
      />
    );
    const packaging = asset.type === 'product' ? <PackagingButton asset={asset} actions={actions} /> : null;
    // Keyed by the column keys, and the columns decide which of these appear. In the list of all
    // kinds the table therefore leaves out packaging, while a card takes it from the variable
    // directly. A new column needs an entry here too, or its cell stays empty; the loose key type
    // won't report it.
    const cells: Record<string, ReactElement | null> = {
      type: <TypeIcon type={asset.type} />,
      identity: (
        <View style={styles.beside}>
          <AssetIdentity asset={asset} actions={actions} lines={1} />
          {railOf(asset)}
        </View>
      ),
      params: <Hint numberOfLines={3}>{asset.facts.join(' • ')}</Hint>,
      stores: <StoresCell asset={asset} />,
      status: <StatusIcon asset={asset} />,
      packaging,
      actions: links,
    };
    // The panel sits outside the choice between table and card, so whether it is open doesn't
    // depend on the layout; the caller is told which of the two surrounds it.
    return (
      <View>
        {isTable ? (
          <View style={styles.line}>
            {columns.map(({ key, width }) => (
              <View key={key} style={[styles.cell, leastWidths[key], { flex: width }]}>
                {cells[key]}
              </View>
            ))}
          </View>
        ) : (
          <View style={styles.card}>
            <View style={styles.head}>
              <TypeBadge type={asset.type} />
              <View style={styles.end}>
                <View>
                  <StatusPill asset={asset} />
                </View>
                {packaging}
              </View>
            </View>
            <View style={styles.beside}>
              <View style={styles.words}>
                <AssetIdentity asset={asset} actions={actions} lines={2} />
                <Hint>{asset.facts.join(' • ')}</Hint>
                <View style={styles.stores}>
                  <Hint>Stores: </Hint>
                  <View style={styles.words}>
                    <StoresCell asset={asset} />
                  </View>
                </View>
              </View>
              {railOf(asset)}
            </View>
            {links}
          </View>
        )}
        {isOpen && asset.type === 'product' ? (
          <View style={[styles.panel, { backgroundColor: colors.surfaceMuted }]}>
            {renderProductPanel(asset, isTable)}
          </View>
        ) : null}
      </View>
    );
  };

  // Repeats the line style, least widths and flex shares of the rows. Changing one without the
  // other would shift the titles off their columns.
  const heading = isTable ? (
    <View style={[styles.line, styles.headings, { backgroundColor: colors.surfaceMuted }]}>
      {columns.map(({ key, header, width }) => (
        <View key={key} style={[styles.cell, leastWidths[key], { flex: width }]}>
          <Hint weight="semiBold" numberOfLines={1}>
            {header}
          </Hint>
        </View>
      ))}
    </View>
  ) : null;
  return <LongList rows={assets} keyOf={({ id }) => id} renderRow={renderRow} heading={heading} {...list} />;
}

/**
 * In the style arrays leastWidths comes after cell, so its minimum overrides the 0 given here.
 * Columns without an entry there may shrink below their content.
 */
const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 6 },
  headings: { minHeight: 40 },
  cell: { minWidth: 0 },
  card: { gap: 8, padding: 14 },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  end: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  stores: { flexDirection: 'row' },
  panel: { padding: 16 },
});

/** The four steps of a product stand beside each other, and its facts on two lines. */
const leastWidths: Record<string, ViewStyle> = { actions: { minWidth: 272 }, params: { minWidth: 220 } };
