/*
 * Lays out the counter screen from a single useCounter result, which is handed to the
 * introduction, the queue pane, the items pane and the till pane, so they share the same tickets,
 * selection and wallet prompts. The outlet id comes from the auth store and keys the inner
 * component. Window width then decides whether the panes stack in one scrolling column or stand
 * side by side. The strip of steps is static text and does not follow the selected ticket.
 */
import { Fragment } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Card, KIT_RADIUS } from '@/components/kit';
import { FLOATING_TAB_BAR_CLEARANCE, useFloatingTabBarClearance } from '@/components/navigation/tab-bar-clearance';
import { showSuccessToast } from '@/components/overlays/toast';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { useAuthStore } from '@/stores/auth-store';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { ItemsPane } from './ItemsPane';
import { COUNTER_TITLE } from './labels';
import { Aside, GhostButton, ScreenLink, Strong } from './parts';
import { QueuePane } from './QueuePane';
import { TillPane } from './TillPane';
import { type Counter, useCounter } from './use-counter';

/** Of the window, which holds the side navigation too. */
const SIDE_BY_SIDE_FROM = 1200;
/**
 * Changes only the widths of the outer panes. Between the two limits the queue takes 240 and the
 * till 320; from here on they take 280 and 360. The items pane has flex 1 and gets whatever is
 * left.
 */
const WIDE_FROM = 1440;

/**
 * Kept as const so that each entry is a pair of strings MapStrip can destructure. The labels
 * double as React keys there, so they must differ from one another.
 */
const STEPS = [
  ['Tap line', 'processing · pick'],
  ['All in hand', 'packed'],
  ['Take pay', 'paid'],
  ['Close sale', 'delivered'],
] as const;

/** One person picks, takes the money and hands over. */
export function WalkUpSaleScreen() {
  const storeId = useAuthStore((auth) => auth.currentStoreId);
  // The key remounts the counter when the outlet changes, so queue, selection, prompts and timer
  // start afresh. Without it the old outlet's tickets would stay, because the loading effect in
  // useCounter does not depend on storeId.
  return <OutletCounter key={storeId} storeId={storeId} />;
}

function OutletCounter({ storeId }: { storeId: string | null }) {
  const counter = useCounter(storeId);
  // While this is true, the `!isCompact && …` entries below come out as false, which React Native
  // skips in a style array; the panes then keep just the plain stacking styles.
  const isCompact = !useMinWidth(SIDE_BY_SIDE_FROM);
  const isWide = useMinWidth(WIDE_FROM);
  const clearance = useFloatingTabBarClearance();
  const paddingBottom = isCompact ? FLOATING_TAB_BAR_CLEARANCE + 24 : clearance + 16;
  // One tree for both layouts: a tablet that is turned keeps its wallet prompt.
  return (
    <View style={styles.fill}>
      <ScreenHeader title={COUNTER_TITLE} subtitle="Single-operator counter" />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.page, !isCompact && styles.fill, { paddingBottom }]}
      >
        <Introduction counter={counter} />
        <MapStrip />
        <View style={[styles.stack, !isCompact && styles.panes]}>
          <View style={[styles.stack, !isCompact && { width: isWide ? 280 : 240 }]}>
            <QueuePane counter={counter} isCompact={isCompact} />
          </View>
          <Card style={[styles.stack, !isCompact && styles.fill]}>
            <ItemsPane counter={counter} />
          </Card>
          <Card style={!isCompact && { width: isWide ? 360 : 320 }}>
            <TillPane counter={counter} />
          </Card>
        </View>
      </ScrollView>
    </View>
  );
}

/**
 * One button serves both sources, because reload reads the outlet's queue again either way: a demo
 * queue turns live as soon as the outlet has open orders, and otherwise comes back as a fresh copy
 * of the seed.
 */
function Introduction({ counter: { source, reload } }: { counter: Counter }) {
  const colors = useThemeColor();
  const isLive = source === 'live';
  return (
    <Card style={[styles.wrapped, styles.introduction]}>
      <View style={styles.words}>
        <View style={styles.wrapped}>
          <Aside text="walk-up sale · one person at the till" />
          <AppText variant="sm" weight="semiBold" style={{ color: isLive ? colors.success : colors.warningStrong }}>
            {isLive ? 'This store’s live queue' : 'demo tickets (no open orders yet)'}
          </AppText>
        </View>
        <Strong text="Customer walks up. You serve. Sale closes." />
        <Aside text="Tap a line to confirm it is in hand — that is the pick. Take money in this same pane. No packing station and no hand-off. Live tickets come from this outlet’s fulfilment queue. Overlay taps do not write production fulfilment. Warehouse, Packing, and Delivery stay in the drawer for multi-staff shops." />
      </View>
      <GhostButton
        icon="refresh"
        title={isLive ? 'Reload queue' : 'Reset demo'}
        onPress={() => void reload().then(() => showSuccessToast('Queue refreshed'))}
      />
      <ScreenLink icon="people-outline" title="Team fulfilment" href="/(tabs)/orders" />
    </Card>
  );
}

/**
 * The arrow goes before every chip except the first, so four steps get three arrows. The key sits
 * on the Fragment because arrow and chip are separate children of the wrapping row.
 */
function MapStrip() {
  return (
    <View style={styles.wrapped}>
      {STEPS.map(([label, value], at) => (
        <Fragment key={label}>
          {at > 0 ? <Aside text="→" /> : null}
          <MapChip label={label} value={value} />
        </Fragment>
      ))}
    </View>
  );
}

function MapChip({ label, value }: { label: string; value: string }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.chip, { backgroundColor: colors.surface }]}>
      <AppText variant="sm" weight="semiBold" style={{ color: colors.neutralStrong }}>
        {label}
      </AppText>
      <Aside text={value} />
    </View>
  );
}

/**
 * `words` asks for 420 and may grow or shrink, but not below 240. In the wrapping introduction
 * card that pushes the buttons onto a row of their own when the width runs short, instead of
 * squeezing the text.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { gap: 12, paddingHorizontal: 16 },
  stack: { gap: 12 },
  panes: { flex: 1, flexDirection: 'row' },
  wrapped: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  introduction: { paddingVertical: 12 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 420, minWidth: 240, gap: 4 },
  chip: { flexDirection: 'row', gap: 8, paddingHorizontal: 12, paddingVertical: 4, borderRadius: KIT_RADIUS.pill },
});
