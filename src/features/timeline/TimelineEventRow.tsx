/*
 * Draws one event of the timeline: a rail with an icon and connecting line on the left, and the
 * title, amount, facts and closing notes on the right. The event supplies the content, while the
 * parent decides about highlighting, position and whether there is a cheque to open. When there is
 * one, a button fills the area beneath the texts, and those texts let touches through to it. Long
 * facts are the exception, since they are buttons themselves and have to keep their own touches.
 */
import type { Ref } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { formatCurrency } from '@/lib/money';
import { type FormatDate, joinFacts, type OrderTimelineEvent } from '@/lib/orders/timeline/records';
import { timelineIconForSettlement } from '@/lib/orders/timeline/settlement-modes';
import { shownAmountCents } from '@/lib/orders/timeline/statement';
import { TIMELINE_SYNC_STATE_LABEL } from '@/lib/orders/timeline/sync-states';
import { customerBalanceAfterLabel } from '@/lib/receivables/running-balance';
import { OPACITY } from '@/theme/interaction';
import { useResponsiveValue } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { TIMELINE_DETAIL_MAX_CHARS, TruncatedTooltipText } from './TruncatedTooltipText';
import { Fact, type } from './text';

/**
 * Icons that follow from the kind alone. tender_payment and cheque_status are absent because
 * theirs depend on more of the event. A new kind needs either an entry here or a branch in iconOf.
 */
const KIND_ICONS = {
  sale_created: 'receipt-outline',
  order_cancelled: 'close-circle-outline',
  undo_sale: 'arrow-undo-outline',
  charge_reversed: 'arrow-undo-outline',
  store_credit: 'wallet-outline',
  change_credit: 'wallet-outline',
  fulfillment: 'cube-outline',
  ledger_charge: 'alert-circle-outline',
} as const;

/**
 * The two special kinds are dealt with before the lookup, which also narrows event.kind to the
 * keys of KIND_ICONS. For a cheque status the tone decides: danger gives the cross, success the
 * tick, and any other tone the document.
 */
function iconOf(event: OrderTimelineEvent): IconName {
  if (event.kind === 'tender_payment') return timelineIconForSettlement(event);
  if (event.kind !== 'cheque_status') return KIND_ICONS[event.kind];
  if (event.tone === 'danger') return 'close-circle-outline';
  return event.tone === 'success' ? 'checkmark-circle-outline' : 'document-text-outline';
}

interface TimelineEventRowProps {
  event: OrderTimelineEvent;
  isLast: boolean;
  isHighlighted: boolean;
  currencyCode: string;
  formatDate: FormatDate;
  /**
   * Passing it turns the row's body into a button and adds the "View cheque" line. Leave it
   * undefined for events without a cheque.
   */
  onViewCheque?: () => void;
  /**
   * Attached to the outermost view, so the parent can measure the whole row when scrolling to it.
   */
  ref?: Ref<View>;
}

/**
 * The press area is a sibling drawn before the texts, so they lie on top of it and need
 * passesTouches to avoid blocking it. A fact does so only while it fits maxChars. Its length is
 * counted by spreading the string, just as truncateWithEllipsis does; a plain .length counts an
 * emoji as two or more and could disagree about which facts are buttons.
 */
export function TimelineEventRow(props: TimelineEventRowProps) {
  const { event, isLast, isHighlighted, currencyCode, formatDate, onViewCheque, ref } = props;
  // A balance of 0 is still shown, because the check below is for undefined and not for a falsy
  // value. The last of the debt story lines is set in the stronger style.
  const { customerBalanceAfterCents: balance, syncState, debtStoryLines: story = [] } = event;
  // The event's tone is used directly as a colour name, so any tone other than neutral must exist
  // in the theme. Neutral is drawn in the primary colour.
  const colors = useThemeColor();
  // 40 characters on mobile and 80 on desktop. The same value must go to the shortened text and to
  // the touch check beside it.
  const maxChars = useResponsiveValue({ mobile: TIMELINE_DETAIL_MAX_CHARS, desktop: 2 * TIMELINE_DETAIL_MAX_CHARS });
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const strong = { color: colors.neutralStrong };
  // The Set drops repeats, such as a detail that also occurs in detailLines, and so makes each
  // text usable as a React key. Empty strings are filtered out, and the detail stays ahead of the
  // other lines.
  const facts = new Set([event.detail ?? '', ...(event.detailLines ?? [])].filter(Boolean));
  return (
    <View
      ref={ref}
      role="listitem"
      collapsable={false}
      style={[styles.row, isHighlighted && { backgroundColor: colors.surfaceAccent }]}
    >
      <View style={styles.rail}>
        <View style={[styles.dot, { backgroundColor: colors[event.tone === 'neutral' ? 'primary' : event.tone] }]}>
          <Icon name={iconOf(event)} size={16} color={colors.primaryOnSurface} />
        </View>
        {isLast ? null : <View style={[styles.line, { backgroundColor: colors.surfaceBorderStrong }]} />}
      </View>
      <View style={[type.fill, styles.body]}>
        {/* Under the texts and not around them: a shortened fact is a button of its own. */}
        {onViewCheque ? (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={`View cheque: ${event.title}`}
            onPress={onViewCheque}
            style={({ pressed }) => [
              StyleSheet.absoluteFill,
              pressed && [styles.pressed, { backgroundColor: colors.surfaceAccent }],
            ]}
          />
        ) : null}
        <View style={[styles.head, onViewCheque && styles.passesTouches]}>
          <Text style={[type.strong, styles.title, strong]}>{event.title}</Text>
          {shownAmountCents(event) > 0 ? (
            <Text style={[type.strong, type.figure, strong]}>{money(shownAmountCents(event))}</Text>
          ) : null}
        </View>
        {[...facts].map((fact) => (
          <View key={fact} style={onViewCheque && [...fact].length <= maxChars && styles.passesTouches}>
            <TruncatedTooltipText text={fact} maxChars={maxChars} style={[type.fact, strong]} />
          </View>
        ))}
        <View style={[styles.foot, onViewCheque && styles.passesTouches]}>
          <Fact text={joinFacts(formatDate(event.at), event.actorName)} />
          {story.map((line, index) => (
            <Text key={line} style={[index === story.length - 1 ? type.strongFact : type.fact, strong]}>
              {line}
            </Text>
          ))}
          {balance === undefined ? null : <Fact text={customerBalanceAfterLabel(balance, money)} />}
          {syncState ? (
            <Text style={[type.strongFact, { color: colors.warningStrong }]}>
              {TIMELINE_SYNC_STATE_LABEL[syncState]}
            </Text>
          ) : null}
          {onViewCheque ? <Text style={[type.strongFact, { color: colors.primary }]}>View cheque</Text> : null}
        </View>
      </View>
    </View>
  );
}

/**
 * The negative margin and equal padding let the highlight reach 8 beyond the text on each side
 * without shifting it. The rail's line takes up the height left under the dot, so it grows with
 * the row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12, marginHorizontal: -8, paddingHorizontal: 8, borderRadius: KIT_RADIUS.control },
  rail: { alignItems: 'center', paddingTop: 4, gap: 4 },
  dot: { width: 32, height: 32, borderRadius: KIT_RADIUS.pill, alignItems: 'center', justifyContent: 'center' },
  line: { flex: 1, width: 2 },
  body: { gap: 2, paddingTop: 8, paddingBottom: 12 },
  head: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  title: { flexShrink: 1 },
  foot: { gap: 2 },
  passesTouches: { pointerEvents: 'none' },
  pressed: { opacity: OPACITY.pressedIcon },
});
