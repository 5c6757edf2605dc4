/*
 * Lists the counter's tickets as cards, the open ones before the closed, and lets the rep choose
 * one. It keeps no state: a press goes to counter.select, and ItemsPane and TillPane read the
 * chosen ticket from the same counter. In a compact layout the column becomes a rail that scrolls
 * sideways.
 */
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Card, EmptyState } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { COUNTER_TITLE, channelLabel, PHASE_WORDS, paymentLabel } from './labels';
import { Aside, Strong } from './parts';
import { deriveCounterPhase, isClosed, ticketTotalCents, type WalkUpTicket } from './ticket';
import type { Counter } from './use-counter';

export function QueuePane({ counter, isCompact }: { counter: Counter; isCompact: boolean }) {
  const colors = useThemeColor();
  const { tickets, selected, isLoading } = counter;
  // Filtering keeps the counter's order within both groups, so nothing is sorted here.
  const closed = tickets.filter(isClosed);
  // A plain function that returns an element, not a component: a component defined in here would
  // be a new type at each render and remount its cards. The selection is compared by identity, so
  // selected must be the very object from tickets.
  const card = (ticket: WalkUpTicket) => (
    <View key={ticket.id} style={isCompact && styles.onRail}>
      <TicketCard ticket={ticket} isSelected={ticket === selected} onPress={() => counter.select(ticket.id)} />
    </View>
  );
  // Loading doesn't hide tickets that are already there; the spinner stands above them. The empty
  // state waits until loading is over, so it isn't shown too early. On the rail the "Closed"
  // heading is left out, as it would stand between cards side by side, but the closed cards still
  // come last.
  return (
    <>
      <SectionHeading>At the counter</SectionHeading>
      {isLoading ? (
        <View style={styles.row}>
          <ActivityIndicator aria-hidden color={colors.primary} />
          <Aside text="Loading this store’s orders…" />
        </View>
      ) : null}
      {!isLoading && tickets.length === 0 ? (
        <EmptyState
          title={COUNTER_TITLE}
          description="No tickets at the counter yet. Reload this store’s queue or keep the demo tickets."
        />
      ) : null}
      <ScrollView keyboardShouldPersistTaps="handled" horizontal={isCompact} contentContainerStyle={styles.cards}>
        {tickets.filter((ticket) => !isClosed(ticket)).map(card)}
        {closed.length > 0 && !isCompact ? <SectionHeading>Closed</SectionHeading> : null}
        {closed.map(card)}
      </ScrollView>
    </>
  );
}

/**
 * A closed card is faded, except while it is selected, so that the chosen customer stays readable.
 */
function TicketCard({ ticket, isSelected, onPress }: { ticket: WalkUpTicket; isSelected: boolean; onPress(): void }) {
  const colors = useThemeColor();
  const { money, currencyCode } = useOutletMoney();
  const phase = deriveCounterPhase(ticket);
  // Reckoned and formatted as in TillPane, so card and till show the same amount.
  const total = money(ticketTotalCents(ticket, currencyCode));
  // Built in here because the colours depend on the theme. Unlike the badge in ItemsPane, the dot
  // tells serving from waiting.
  const dots = { waiting: colors.neutral, serving: colors.warning, ready: colors.primary, closed: colors.success };
  return (
    <Card
      selected={isSelected}
      onPress={onPress}
      accessibilityLabel={`${ticket.customer}, ${PHASE_WORDS[phase]}, ${total}`}
      style={[styles.card, phase === 'closed' && !isSelected && { opacity: OPACITY.disabled }]}
    >
      <View style={styles.row}>
        <View style={[styles.dot, { backgroundColor: dots[phase] }]} />
        <Strong grows text={ticket.customer} />
        <Aside text={ticket.number} />
      </View>
      <Aside text={`${channelLabel(ticket.channel)} · ${PHASE_WORDS[phase]}`} />
      <View style={[styles.row, styles.apart]}>
        <Strong text={total} />
        <Aside text={paymentLabel(ticket)} />
      </View>
    </Card>
  );
}

/**
 * Cards on the rail need a width of their own, since content that scrolls sideways has no set
 * width to fill. In the column they stretch to the pane.
 */
const styles = StyleSheet.create({
  cards: { gap: 8 },
  onRail: { width: 260 },
  card: { gap: 4, padding: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  apart: { justifyContent: 'space-between', flexWrap: 'wrap', rowGap: 0 },
  dot: { width: 8, height: 8, borderRadius: 4 },
});
