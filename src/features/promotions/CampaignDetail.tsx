import { useDeferredValue, useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Loaded } from '@/components/data';
import { EmptyState, FilterChip, StatusBadge } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { RowText } from '@/components/kit/LongList';
import { Pager } from '@/components/kit/Pager';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { SearchField } from '@/components/report/SearchField';
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import {
  campaignStatusBadge,
  formatCampaignMeta,
  formatCampaignTypeLabel,
  type MarketplaceCampaign,
} from '@/lib/promotions/campaigns';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { BulkOptInBar } from './BulkOptInBar';
import { OFFER_COLUMNS, ProductOffer } from './ProductOffer';
import { useCampaignProducts } from './use-campaign-products';

const LIST_PAGE_SIZE = 20;
const GRID_PAGE_SIZE = 24;
const TABLE_WIDTH = OFFER_COLUMNS.reduce((sum, { width }) => sum + width, 0);
/** The rest of the table can be scrolled to, but whoever doesn't see "Opt-in" doesn't know that there is one. */
const WIDTH_TO_OPT_IN = 930;
const TILE_WIDTH = 300;

interface CampaignDetailProps {
  storeId: string;
  campaign: MarketplaceCampaign;
  isOnline: boolean;
  hasTable: boolean;
}

/** The outlet's products, to be opted into one campaign. */
export function CampaignDetail({ storeId, campaign, isOnline, hasTable }: CampaignDetailProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { currencyCode } = useOutletMoney();
  const paddingBottom = useTabBarSafePadding(8);
  const list = useCampaignProducts(storeId, campaign, isOnline);
  const [isGrid, setIsGrid] = useState(false);
  const [joinedOnly, setJoinedOnly] = useState(false);
  const [search, setSearch] = useState('');
  const [page, setPage] = useState(1);
  const [room, setRoom] = useState(0);
  const wanted = useDeferredValue(search);

  const joined = list.products.filter(({ subscription }) => subscription);
  const found = findProducts(joinedOnly ? joined : list.products, wanted, searchTextOf);
  const size = isGrid ? GRID_PAGE_SIZE : LIST_PAGE_SIZE;
  const pageCount = Math.max(1, Math.ceil(found.length / size));
  const current = Math.min(page, pageCount);
  const shown = found.slice((current - 1) * size, current * size);
  const isTable = hasTable && (room === 0 || room >= WIDTH_TO_OPT_IN);
  const as = isGrid ? 'tile' : isTable ? 'table' : 'card';
  const columns = isGrid ? Math.max(1, Math.floor(room / TILE_WIDTH)) : 1;

  const pager = <Pager page={current} pageCount={pageCount} onChange={setPage} />;
  const head = (
    <View style={styles.head}>
      <View style={styles.line}>
        <AppText role="heading" aria-level={2} weight="bold" style={[styles.grows, { color: colors.neutralStrong }]}>
          {campaign.title}
        </AppText>
        <StatusBadge {...campaignStatusBadge(campaign)} />
      </View>
      <Hint>{`${formatCampaignTypeLabel(campaign.type)} • ${formatCampaignMeta(campaign)}`}</Hint>
      <View style={[styles.line, styles.wraps]}>
        <SearchField
          value={search}
          placeholder="Search products"
          onChangeText={(text) => {
            setSearch(text);
            setPage(1);
          }}
          style={isMobile ? styles.whole : styles.grows}
        />
        <FilterChip
          label={`Opted in (${joined.length})`}
          selected={joinedOnly}
          onPress={() => {
            setJoinedOnly(!joinedOnly);
            setPage(1);
          }}
        />
        <IconButton
          icon={isGrid ? 'list-outline' : 'grid-outline'}
          label={isGrid ? 'Show as a list' : 'Show as a grid'}
          onPress={() => setIsGrid(!isGrid)}
        />
      </View>
    </View>
  );
  const products = (
    <FlatList
      key={`${as}:${columns}`}
      tabIndex={0}
      data={shown}
      extraData={list}
      numColumns={columns}
      keyExtractor={({ id }) => id}
      refreshing={false}
      onRefresh={list.reading.retry}
      keyboardShouldPersistTaps="handled"
      initialNumToRender={10}
      // Beside a keyboard it would leave the products no room.
      ListHeaderComponent={isMobile ? head : null}
      ListFooterComponent={as === 'table' ? null : pager}
      contentContainerStyle={{ paddingBottom: list.selection.size > 0 ? 16 : paddingBottom }}
      renderItem={({ item }) => (
        <ProductOffer
          product={item}
          campaign={campaign}
          list={list}
          isOnline={isOnline}
          currencyCode={currencyCode}
          as={as}
        />
      )}
      ListEmptyComponent={<EmptyState icon="pricetags-outline" title="No products match." />}
    />
  );
  return (
    <View style={styles.fill}>
      {isMobile ? null : head}
      <Loaded from={list.reading} what="the products">
        {() => (
          <View style={styles.fill} onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}>
            {as === 'table' ? (
              <ScrollView keyboardShouldPersistTaps="handled" horizontal contentContainerStyle={styles.sideways}>
                <View style={{ width: Math.max(TABLE_WIDTH, room) }}>
                  <View style={[styles.columns, { backgroundColor: colors.surfaceMuted }]}>
                    {OFFER_COLUMNS.map(({ key, label, width }) => (
                      <View
                        key={key}
                        style={[styles.cell, key === 'selection' ? { width } : { flex: width, minWidth: width }]}
                      >
                        <RowText weight="semiBold" tone="neutral">
                          {label}
                        </RowText>
                      </View>
                    ))}
                  </View>
                  {products}
                </View>
              </ScrollView>
            ) : (
              products
            )}
          </View>
        )}
      </Loaded>
      {as === 'table' ? pager : null}
      <BulkOptInBar campaign={campaign} list={list} isOnline={isOnline} />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  grows: { flex: 1, minWidth: 0 },
  head: { gap: 8, padding: 12 },
  wraps: { flexWrap: 'wrap' },
  whole: { width: '100%' },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  sideways: { flexGrow: 1 },
  columns: { flexDirection: 'row', paddingVertical: 8 },
  cell: { paddingHorizontal: 6 },
});
