/*
 * Lays out the suggested shops as a strip of cards that scrolls sideways and snaps from card to
 * card. Each card shows the shop's badge, planned time, place and balance, with buttons to begin a
 * visit, call or navigate. The cards carry out nothing themselves: a tap hands the shop to one of
 * three callbacks from the parent. What a shop lacks decides whether a part is dropped or a button
 * is disabled.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { fieldDistanceLabel } from '@/lib/field/geofence';
import type { NextStopShop } from '@/lib/field/home-model';
import {
  beginVisitAccessibilityLabel,
  beginVisitButtonLabel,
  clientCarouselBadgeLabel,
  nextStopVisitCustomerId,
  shopHasMapPin,
} from '@/lib/field/next-stop';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';

/**
 * Every callback gets the whole shop, so the parent can take the id, phone or position it needs.
 */
interface ShopActions {
  onBegin(shop: NextStopShop): void;
  onCall(shop: NextStopShop): void;
  onNavigate(shop: NextStopShop): void;
}

/** On every theme: white has to stand out from it. */
const BLUE = ['#1235b3', '#3B6BF0'] as const;
/**
 * These colours are fixed rather than read from the theme, because the blue behind them is the
 * same in light and dark.
 */
const [ON_BLUE, ON_BLUE_SOFT, OWING] = ['#FFFFFF', 'rgba(255, 255, 255, 0.2)', '#FFE3A3'];
/**
 * Shared by the call and navigate buttons, so the two look alike on the blue.
 */
const ROUND = { color: ON_BLUE, fill: ON_BLUE_SOFT };

/** The shops to go to next, side by side; the first is the nearest or owes most. */
export function NextStops({ shops, ...actions }: ShopActions & { shops: readonly NextStopShop[] }) {
  const { width } = useResponsive();
  // Leaves part of the next card in view as a hint to scroll. At a width of 360 the card is 304;
  // with 16 of padding and the gap of 12, 28 remain for the next one. From 396 up the card stays
  // at 340. A lone shop takes the width less 32 instead, up to 420.
  const cardWidth = Math.min(340, width - 56);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      horizontal
      showsHorizontalScrollIndicator={false}
      snapToInterval={cardWidth + 12}
      decelerationRate="fast"
      contentContainerStyle={styles.strip}
      style={styles.scroll}
    >
      {shops.map((shop) => (
        <View key={shop.customerId} style={{ width: shops.length === 1 ? width - 32 : cardWidth, maxWidth: 420 }}>
          <NextStopHero shop={shop} {...actions} />
        </View>
      ))}
    </ScrollView>
  );
}

function NextStopHero({ shop, onBegin, onCall, onNavigate }: ShopActions & { shop: NextStopShop }) {
  const { money } = useOutletMoney();
  // Missing parts are dropped before joining, so no stray dot appears; with neither hint nor
  // distance the whole place line is left out.
  const place = [shop.placeHint, fieldDistanceLabel(shop.distanceMeters)].filter(Boolean).join(' · ');
  // A shop without a customer id to visit keeps its begin button, dimmed and disabled, with a
  // label that says the visit is unavailable.
  const canVisit = nextStopVisitCustomerId(shop) !== null;
  // Without a pin the navigate button stays but is disabled and its label gives the reason. The
  // call button differs: it is absent when there is no phone number.
  const hasPin = shopHasMapPin(shop);
  return (
    <View role="group" aria-label={shop.name} style={styles.card}>
      <Svg style={StyleSheet.absoluteFill} width="100%" height="100%" preserveAspectRatio="none">
        <Defs>
          <LinearGradient id="next-stop" x1="0" y1="0" x2="1" y2="1">
            <Stop offset="0" stopColor={BLUE[0]} />
            <Stop offset="1" stopColor={BLUE[1]} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill="url(#next-stop)" />
      </Svg>
      {shop.badge || shop.plannedTimeLabel ? (
        <View style={styles.line}>
          {shop.badge ? (
            <View style={styles.pill}>
              <View style={styles.dot} />
              <White small>{clientCarouselBadgeLabel(shop.badge)}</White>
            </View>
          ) : (
            <View />
          )}
          {shop.plannedTimeLabel ? <Fact icon="time-outline" text={shop.plannedTimeLabel} /> : null}
        </View>
      ) : null}
      <AppText variant="lg" weight="bold" numberOfLines={2} style={styles.white}>
        {shop.name}
      </AppText>
      {place ? <Fact icon="location-outline" text={place} /> : null}
      <View style={styles.owing}>
        {shop.balanceCents > 0 ? (
          <>
            <AppText variant="sm" weight="semiBold" style={styles.warn}>
              OWING
            </AppText>
            <AppText variant="lg" weight="bold" style={[styles.warn, styles.digits]}>
              {money(shop.balanceCents)}
            </AppText>
          </>
        ) : null}
      </View>
      <View style={styles.line}>
        <Pressable
          role="button"
          disabled={!canVisit}
          accessibilityState={{ disabled: !canVisit }}
          accessibilityLabel={
            canVisit ? beginVisitAccessibilityLabel(shop.name) : `Begin visit unavailable for ${shop.name}`
          }
          onPress={() => onBegin(shop)}
          style={({ pressed }) => [styles.begin, (pressed || !canVisit) && styles.dim]}
        >
          <AppText weight="bold" style={{ color: BLUE[0] }}>
            {beginVisitButtonLabel()}
          </AppText>
        </Pressable>
        {shop.phone ? (
          <IconButton
            {...ROUND}
            icon="call-outline"
            label={`Call ${shop.contactName || shop.name || 'customer'}`}
            onPress={() => onCall(shop)}
          />
        ) : null}
        <IconButton
          {...ROUND}
          icon="navigate-outline"
          label={hasPin ? `Navigate to ${shop.name}` : `${shop.name} has no map location`}
          disabled={!hasPin}
          onPress={() => onNavigate(shop)}
        />
      </View>
    </View>
  );
}

/**
 * Text in white, held to one line; it may shrink, so a long place is cut off instead of pushing
 * its neighbours out of the card.
 */
const White = ({ children, small }: { children: string; small?: boolean }) => (
  <AppText variant={small ? 'sm' : 'md'} weight="medium" numberOfLines={1} style={[styles.white, styles.shrinks]}>
    {children}
  </AppText>
);

/**
 * The icon has a fixed size and only the text gives way when space is short.
 */
const Fact = ({ icon, text }: { icon: IconName; text: string }) => (
  <View style={styles.fact}>
    <Icon name={icon} size={16} color={ON_BLUE} />
    <White small>{text}</White>
  </View>
);

/**
 * The scroll area reaches 16 past its parent on both sides and the strip pads 16 back in, so cards
 * rest in line with the content yet slide to the edge. The strip's gap of 12 must equal the 12 in
 * snapToInterval, or the snapping drifts further with each card. The owing block keeps its height
 * of 44 without a balance and takes up spare height, which holds the buttons at the bottom.
 */
const styles = StyleSheet.create({
  scroll: { marginHorizontal: -16, flexGrow: 0 },
  strip: { gap: 12, paddingHorizontal: 16 },
  card: { minHeight: 208, gap: 8, padding: 16, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: KIT_RADIUS.pill,
    backgroundColor: ON_BLUE_SOFT,
  },
  dot: { width: 7, height: 7, borderRadius: 4, backgroundColor: ON_BLUE },
  fact: { flexDirection: 'row', alignItems: 'center', gap: 4, flexShrink: 1 },
  white: { color: ON_BLUE },
  shrinks: { flexShrink: 1 },
  owing: { flexGrow: 1, minHeight: 44, justifyContent: 'center' },
  warn: { color: OWING },
  digits: { fontVariant: ['tabular-nums'] },
  begin: {
    flexGrow: 1,
    minHeight: TOUCH_TARGET,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KIT_RADIUS.control,
    backgroundColor: ON_BLUE,
  },
  dim: { opacity: OPACITY.disabled },
});
