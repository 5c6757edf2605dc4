/*
 * Draws the landing page of the outlet's chosen warehouse: stock health, a week of activity,
 * unfinished documents and links to further work. WarehouseFrame supplies the store and warehouse,
 * and WarehouseHome hands their ids down to four cards. Health and activity are read through
 * useLocalData, while the unfinished documents come from warehouseService through useServerData,
 * so each card loads and fails by itself. The list of unfinished documents needs only a store,
 * which is why it can also appear when no warehouse is found. Permissions decide which deliveries
 * and links a person gets.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { useNow } from '@/components/dates/use-now';
import { Card, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { LinkItem, LinkSection, ScreenLink } from '@/components/kit/Links';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { SlimMetricsRibbon } from '@/components/report';
import { isDeliveryPosted } from '@/lib/stock/receive';
import { buildLast7Days, countActivity } from '@/lib/stock/warehouse-activity';
import { formatCount } from '@/lib/text/count';
import { STOCK_DOCUMENTS } from '@/services/stock/stock-documents';
import { warehouseService } from '@/services/stock/warehouse-service';
import { readWarehouseActivity, readWarehouseHealth, WAREHOUSE_STOCK_TABLES } from '@/services/stock/warehouse-stock';
import { type Can, canReceiveStock, canTransferStock } from '@/services/stock/workspace';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { ActivityBars, StockHealthRing } from './charts';
import {
  atWarehouse,
  DELIVERIES_ROUTE,
  NEW_DELIVERY_ROUTE,
  NEW_TRANSFER_ROUTE,
  transferPath,
  WAREHOUSE_CATALOGUE_ROUTE,
  WAREHOUSE_STOCK_ROUTE,
  WAREHOUSE_SUPPLIERS_ROUTE,
  WAREHOUSE_UNITS_ROUTE,
} from './paths';
import { transferRouteText, transferStateText } from './texts';
import { type InWarehouse, WarehouseFrame, WarehouseScreen } from './WarehouseFrame';

const TITLE = 'Warehouse';

export function WarehouseHomeScreen() {
  return (
    // Other outlets send goods to any shop.
    <WarehouseFrame title={TITLE} withoutWarehouse={(storeId) => <UnderWay storeId={storeId} />}>
      {(at) => <WarehouseHome {...at} />}
    </WarehouseFrame>
  );
}

/**
 * Places the cards in two rows of two on a wide screen and in a single column on a narrow one. The
 * order in the column is health, activity, documents under way, shortcuts.
 */
function WarehouseHome({ storeId, warehouse, picker }: InWarehouse) {
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const paddingBottom = useTabBarSafePadding(16);
  // On a narrow screen this is false, which React Native ignores in a style list, so the cards
  // keep their natural height there.
  const side = isWide && styles.half;
  return (
    <WarehouseScreen title={TITLE} subtitle={warehouse.name} headerExtension={picker}>
      <View style={[styles.page, { paddingBottom }]}>
        <View style={isWide ? styles.across : styles.stack}>
          <View style={[styles.stack, side]}>
            <Health locationId={warehouse.id} />
          </View>
          <View style={[styles.stack, side]}>
            <Activity storeId={storeId} locationId={warehouse.id} />
          </View>
        </View>
        <View style={isWide ? styles.across : styles.stack}>
          <View style={side}>
            <UnderWay storeId={storeId} />
          </View>
          <View style={side}>
            <Shortcuts warehouseId={warehouse.id} />
          </View>
        </View>
      </View>
    </WarehouseScreen>
  );
}

function Health({ locationId }: { locationId: string }) {
  const colors = useThemeColor();
  // The location id is part of the key, so choosing another warehouse reads its own figures
  // instead of showing those of the one before.
  const health = useLocalData(`warehouse-health:${locationId}`, WAREHOUSE_STOCK_TABLES, () =>
    readWarehouseHealth(locationId),
  );
  // The ring gets a share in percent: 30 healthy out of 40 products gives 75. With no products it
  // gets 0, as dividing 0 by 0 would give NaN. The keys all, low and empty do more than tell the
  // items apart: a press puts the key into the show parameter of the stock route, so renaming one
  // changes the link.
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Stock health</SectionHeading>
      <Loaded from={health} what="the stock">
        {({ products, healthy, low, empty }) => (
          <View style={styles.health}>
            <StockHealthRing healthyPct={products > 0 ? (healthy / products) * 100 : 0} />
            <View style={styles.figures}>
              <SlimMetricsRibbon
                items={[
                  { key: 'all', label: 'Products', value: formatCount(products), iconColor: colors.primary },
                  { key: 'low', label: 'Low', value: formatCount(low), iconColor: colors.warning },
                  { key: 'empty', label: 'Out of stock', value: formatCount(empty), iconColor: colors.danger },
                ]}
                onItemPress={({ key }) => router.push(`${WAREHOUSE_STOCK_ROUTE}?show=${key}`)}
              />
            </View>
          </View>
        )}
      </Loaded>
    </Card>
  );
}

/**
 * Reads the adjustments of about a week once and lets countActivity sort them into days at render
 * time. The bars can therefore follow the clock without a new read for each change of now.
 */
function Activity({ storeId, locationId }: { storeId: string; locationId: string }) {
  const now = new Date(useNow(60_000));
  const [first] = buildLast7Days(now);
  // The first day of the window is part of the key. The key stays the same while that day does,
  // and changes when the window moves on, which makes for a fresh read. Putting the full time in
  // here would change the key far too often.
  const key = `warehouse-activity:${storeId}:${locationId}:${first?.key}`;
  const activity = useLocalData(key, ['inventory_adjustments'], () => {
    // Takes the time anew, because the read may run again later than the render that created it.
    // setDate accepts days below 1 and steps back into the month before: on 3 March, 3 - 7 = -4
    // becomes 24 February in a year with a 28-day February.
    const weekAgo = new Date();
    weekAgo.setDate(weekAgo.getDate() - 7);
    return readWarehouseActivity(storeId, locationId, weekAgo.toISOString());
  });
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Last 7 days</SectionHeading>
      <Loaded from={activity} what="the activity">
        {(activities) => <ActivityBars days={countActivity(activities, now)} />}
      </Loaded>
      <Hint>Deliveries and transfers of this outlet</Hint>
    </Card>
  );
}

/** What somebody has begun and nobody has finished. */
function UnderWay({ storeId }: { storeId: string }) {
  const { can } = usePermission();
  // Decides whether deliveries are requested at all, not merely whether they are shown.
  const isBuyer = seesDeliveries(can);
  // isBuyer belongs in the key because it changes the result: without it, an answer with an empty
  // delivery list could be reused after the person's rights change. The two requests run one after
  // the other, and if either fails the whole card fails, so a partial list never passes for a
  // complete one. Posted deliveries are dropped here, since they are finished.
  const open = useServerData(
    `warehouse-under-way:${storeId}:${isBuyer}`,
    async () => ({
      transfers: await warehouseService.listOpenTransfers(storeId),
      deliveries: isBuyer
        ? (await warehouseService.listConsignments(storeId)).filter(({ status }) => !isDeliveryPosted(status))
        : [],
    }),
    [STOCK_DOCUMENTS],
  );
  // Transfers come first, then deliveries, and the hint appears only when both lists are empty. A
  // delivery link carries its id in the entry parameter, which the deliveries screen reads to open
  // that row; the id is encoded so that special characters cannot break the query.
  return (
    <LinkSection title="Under way">
      <Loaded from={open} what="what is under way">
        {({ transfers, deliveries }) => (
          <>
            {transfers.map((transfer) => (
              <LinkItem
                key={transfer.id}
                icon="swap-horizontal-outline"
                title={transferRouteText(transfer)}
                subtitle={`${transfer.reference_number ?? 'Transfer'} · ${transferStateText(transfer.status)}`}
                onPress={() => router.push(transferPath(transfer.id))}
              />
            ))}
            {deliveries.map(({ id, vendor_name, reference_number }) => (
              <LinkItem
                key={id}
                icon="download-outline"
                title={vendor_name || 'Unknown Vendor'}
                subtitle={`${reference_number || 'No Ref'} · Saved but not posted`}
                onPress={() => router.push(`${DELIVERIES_ROUTE}?entry=${encodeURIComponent(id)}`)}
              />
            ))}
            {transfers.length + deliveries.length === 0 ? (
              <Hint style={styles.nothing}>No transfer or delivery waits for anybody.</Hint>
            ) : null}
          </>
        )}
      </Loaded>
    </LinkSection>
  );
}

/** Who only moves goods sees neither deliveries nor suppliers. */
const seesDeliveries = (can: Can) => can('warehouse', 'read') || canReceiveStock(can);

function Shortcuts({ warehouseId }: { warehouseId: string }) {
  const { can } = usePermission();
  // Wider than the right to receive: somebody with warehouse read but no right to receive gets the
  // links to deliveries and suppliers, but not the one for receiving stock.
  const isBuyer = seesDeliveries(can);
  // Only the links to the two forms, receiving and sending, carry the warehouse id along. The
  // other links are plain routes.
  return (
    <LinkSection title="Work here">
      {canReceiveStock(can) ? (
        <ScreenLink
          icon="download-outline"
          title="Receive stock"
          subtitle="What a supplier has brought"
          href={atWarehouse(NEW_DELIVERY_ROUTE, warehouseId)}
        />
      ) : null}
      {canTransferStock(can, false) ? (
        <ScreenLink
          icon="send-outline"
          title="Send to an outlet"
          subtitle="From the warehouse to a shop’s floor"
          href={atWarehouse(NEW_TRANSFER_ROUTE, warehouseId)}
        />
      ) : null}
      <ScreenLink
        icon="layers-outline"
        title="Warehouse stock"
        subtitle="See, count and adjust what lies here"
        href={WAREHOUSE_STOCK_ROUTE}
      />
      <ScreenLink
        icon="albums-outline"
        title="Catalogue"
        subtitle="Products with their units and expiry"
        href={WAREHOUSE_CATALOGUE_ROUTE}
      />
      {isBuyer ? (
        <>
          <ScreenLink
            icon="document-text-outline"
            title="Deliveries"
            subtitle="Received, and saved to be posted"
            href={DELIVERIES_ROUTE}
          />
          <ScreenLink
            icon="briefcase-outline"
            title="Suppliers"
            subtitle="Whom to call, and how"
            href={WAREHOUSE_SUPPLIERS_ROUTE}
          />
        </>
      ) : null}
      {can('products', 'update') ? (
        <ScreenLink
          icon="scale-outline"
          title="Units"
          subtitle="The shared units, and those of a product"
          href={WAREHOUSE_UNITS_ROUTE}
        />
      ) : null}
    </LinkSection>
  );
}

/**
 * In half, flex 1 shares the row equally, and minWidth 0 lets a column become narrower than its
 * content on the web, so that long text cannot push its neighbour aside. In health, wrapping drops
 * the figures below the ring when their 180 points no longer fit beside it.
 */
const styles = StyleSheet.create({
  page: { gap: 16 },
  across: { flexDirection: 'row', alignItems: 'stretch', gap: 16 },
  stack: { gap: 16 },
  half: { flex: 1, minWidth: 0 },
  card: { flexGrow: 1, gap: 16 },
  health: {
    flexGrow: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
  },
  figures: { flexGrow: 1, flexBasis: 180 },
  nothing: { padding: 12 },
});
