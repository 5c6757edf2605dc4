/*
 * Shows the chosen ticket: who the customer is, how fulfilment and payment stand, and the lines to
 * confirm in hand. It keeps no state of its own. The ticket comes from the counter, the phase is
 * derived from it, and each press hands change the ticket's id with a function that makes the new
 * ticket. The phase then decides what can still be pressed.
 */
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button, EmptyState, StatusBadge } from '@/components/kit';
import { showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { COUNTER_TITLE, channelLabel, fulfillmentLabel, lineQuantityLabel, paymentLabel } from './labels';
import { Aside, Strong } from './parts';
import {
  deriveCounterPhase,
  lineAmountCents,
  markAllInHand,
  readyLineCount,
  startServing,
  toggleLineReady,
  type WalkUpLine,
} from './ticket';
import type { Counter } from './use-counter';

/**
 * Waiting and serving look alike here; the badge's label carries the fulfilment status in words.
 * The const assertion keeps the tones as literals instead of plain strings.
 */
const PHASE_TONES = { waiting: 'neutral', serving: 'neutral', ready: 'primary', closed: 'success' } as const;

export function ItemsPane({ counter: { selected: ticket, change } }: { counter: Counter }) {
  const colors = useThemeColor();
  // Hooks belong above this return, so that their number stays the same whether or not a ticket is
  // chosen.
  if (!ticket) {
    return (
      <EmptyState title={COUNTER_TITLE} description="Choose a customer at the counter to confirm items in hand." />
    );
  }
  // Derived at each render, so it can't disagree with the ticket. Closed takes away "All in hand"
  // and disables the lines; only waiting offers "Serve this customer".
  const phase = deriveCounterPhase(ticket);
  // The initial is taken by spreading the name, which splits it by code points, so a first
  // character made of two UTF-16 units isn't cut in half. Filtering before the join keeps a
  // missing note from leaving a separator behind: "5 min ago" without a note stays "5 min ago".
  return (
    <>
      <View style={styles.row}>
        <View aria-hidden style={[styles.mark, styles.avatar, { backgroundColor: colors.primarySoft }]}>
          <AppText variant="lg" weight="bold" style={{ color: colors.primary }}>
            {[...ticket.customer][0]}
          </AppText>
        </View>
        <View style={styles.grows}>
          <AppText role="heading" aria-level={2} variant="lg" weight="semiBold" style={{ color: colors.neutralStrong }}>
            {ticket.customer}
          </AppText>
          <Aside text={`${ticket.number} · ${ticket.phone} · ${channelLabel(ticket.channel)}`} />
          <Aside text={[ticket.placedAgo, ticket.note].filter(Boolean).join(' · ')} />
        </View>
      </View>
      <View style={styles.pills}>
        <StatusBadge tone={PHASE_TONES[phase]} label={`Fulfilment · ${fulfillmentLabel(ticket.fulfillmentStatus)}`} />
        <StatusBadge
          tone={ticket.paymentStatus === 'paid' ? 'success' : 'warning'}
          label={`Payment · ${paymentLabel(ticket)}`}
        />
      </View>
      <View style={styles.row}>
        <Strong grows text={`In hand ${readyLineCount(ticket)}/${ticket.lines.length}`} />
        {phase === 'closed' ? null : (
          <Button
            variant="secondary"
            size="sm"
            title="All in hand"
            accessibilityLabel="Mark all items in hand"
            onPress={() => {
              // change gets the function, not a finished ticket. The lines below do the same, and
              // toggleLineReady works on the ticket that change passes in, not on the one this
              // render has captured.
              change(ticket.id, markAllInHand);
              showSuccessToast('All items in hand · packed');
            }}
          />
        )}
      </View>
      <ScrollView keyboardShouldPersistTaps="handled">
        {ticket.lines.map((line) => (
          <LineRow
            key={line.id}
            line={line}
            disabled={phase === 'closed'}
            onPress={() => change(ticket.id, (now) => toggleLineReady(now, line.id))}
          />
        ))}
      </ScrollView>
      {/* Below the lines: it goes with the first tap on one, and they must stay under the finger. */}
      {phase === 'waiting' ? (
        <Button title="Serve this customer" onPress={() => change(ticket.id, startServing)} />
      ) : null}
    </>
  );
}

/**
 * The whole row is one button that works both ways: a press confirms the line, another takes that
 * back. Icon, colours, strike-through and the spoken label all follow ready, so they change
 * together.
 */
function LineRow({ line, disabled, onPress }: { line: WalkUpLine; disabled: boolean; onPress(): void }) {
  const colors = useThemeColor();
  const { name, ready } = line;
  // Amounts are kept in cents until money turns them into text. lineAmountCents also needs the
  // currency, so both come from the same hook.
  const { money, currencyCode } = useOutletMoney();
  // Used in the spoken label and in the visible text, so both name the same quantity.
  const quantity = lineQuantityLabel(line);
  // The label holds name, quantity and state together, because a screen reader reads it in place
  // of the texts inside. It also says what a tap will do, which sighted users gather from the
  // icon.
  return (
    <Pressable
      role="button"
      accessibilityLabel={`${name}, ${quantity}, ${ready ? 'in hand, tap to undo' : 'tap to confirm in hand'}`}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        styles.line,
        { borderColor: colors.surfaceBorder },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <View style={[styles.mark, { backgroundColor: ready ? colors.successSurface : colors.surfaceMuted }]}>
        <Icon
          name={ready ? 'checkmark' : 'hand-left-outline'}
          size={20}
          color={ready ? colors.success : colors.neutral}
        />
      </View>
      <View style={styles.grows}>
        <AppText
          weight="medium"
          style={[{ color: ready ? colors.neutral : colors.neutralStrong }, ready && styles.done]}
        >
          {name}
        </AppText>
        <Aside text={`${quantity} · ${money(line.unitCents)} each`} />
      </View>
      <Strong text={money(lineAmountCents(line, currencyCode))} />
    </Pressable>
  );
}

/**
 * avatar is applied after mark and overrides its size and radius: 48 with a radius of 24 makes a
 * circle, while the centring stays. The negative outlineOffset draws the focus outline inside the
 * row, where the scroll view can't clip it.
 */
const styles = StyleSheet.create({
  grows: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  mark: { width: 36, height: 36, borderRadius: 8, alignItems: 'center', justifyContent: 'center' },
  avatar: { width: 48, height: 48, borderRadius: 24 },
  line: { paddingVertical: 12, borderTopWidth: 1, outlineOffset: -3 },
  done: { textDecorationLine: 'line-through' },
});
