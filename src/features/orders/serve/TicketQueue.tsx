/*
 * Shows the ticket queue in two forms that both select through queue.select: a full list, and a
 * compact strip for narrow windows. The strip shows chips for a short queue and a single button
 * for a long one, which opens the full list in a sheet. The queue itself holds the tickets and the
 * selection; only the strip's own display state is kept here.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useNow } from '@/components/dates/use-now';
import { Button, FilterChip, Sheet } from '@/components/kit';
import { OrderText } from '@/components/orders/OrderText';
import { MasterList } from '@/components/split/MasterList';
import { fulfillmentStatusLabel } from '@/lib/orders/status-marks';
import { serveHeadlineCents, serveMoneyLabel } from '@/lib/orders/tickets/money';
import { nextTicketQueueUsesPicker, ticketQueuePosition } from '@/lib/orders/tickets/queue';
import { TICKET_QUEUE_LIMIT } from '@/services/orders/tickets';
import { useThemeColor } from '@/theme/theme-store';
import { QueueRow } from '../QueueRow';
import type { ServeQueue } from './use-serve-queue';
import { formatProcessAge } from './wording';

interface QueueProps {
  queue: ServeQueue;
  money(cents: number): string;
}

/**
 * onPicked runs after a ticket is selected. The sheet passes its close there; a list that stays on
 * screen leaves it out.
 */
export function TicketList({ queue, money, onPicked }: QueueProps & { onPicked?(): void }) {
  const { tickets, selected } = queue;
  const now = useNow(30_000);
  // Selection and time come from outside the rows' data, so extraData carries them to have the
  // rows drawn again when either changes. The note at the end appears once the queue reaches the
  // limit, also when it holds exactly that many.
  return (
    <MasterList
      data={tickets}
      extraData={[selected, now]}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => (
        <QueueRow
          title={item.customerName}
          figure={money(serveHeadlineCents(item))}
          lines={[
            [`${fulfillmentStatusLabel(item.stage)} · ${formatProcessAge(item.placedAt, now)}`, serveMoneyLabel(item)],
          ]}
          accessibilityLabel={`${item.customerName}, ticket ${item.code}, ${fulfillmentStatusLabel(item.stage)}`}
          isSelected={item === selected}
          onPress={() => {
            queue.select(item.id);
            onPicked?.();
          }}
        />
      )}
      ListFooterComponent={
        tickets.length >= TICKET_QUEUE_LIMIT ? (
          <OrderText as="note" style={styles.foot}>
            {`These are the newest ${TICKET_QUEUE_LIMIT}. Open older orders from the Orders tab.`}
          </OrderText>
        ) : null
      }
    />
  );
}

/** The queue above the ticket on a narrow window: a few side by side, many behind one button. */
export function TicketStrip({ queue, money }: QueueProps) {
  const colors = useThemeColor();
  const { tickets, selected } = queue;
  // The last choice is fed back into nextTicketQueueUsesPicker, so the answer can depend on the
  // form now showing as well as on the number of tickets.
  const [wasPicker, setWasPicker] = useState(false);
  const [isPicking, setIsPicking] = useState(false);
  const isPicker = nextTicketQueueUsesPicker(tickets.length, wasPicker);
  // Set during render, not in an effect, so React renders again with the new value before its
  // children. The comparison is what stops the loop: without it each render would set off another.
  if (isPicker !== wasPicker) setWasPicker(isPicker);

  if (!isPicker) {
    return (
      <ScrollView
        keyboardShouldPersistTaps="handled"
        horizontal
        showsHorizontalScrollIndicator={false}
        style={styles.strip}
        contentContainerStyle={styles.chips}
      >
        {tickets.map((ticket) => (
          <FilterChip
            key={ticket.id}
            label={ticket.customerName}
            selected={ticket === selected}
            onPress={() => queue.select(ticket.id)}
          />
        ))}
      </ScrollView>
    );
  }
  // The title needs an index above 0: index 3 with total 12 reads "Ticket 3 of 12", while 0 or no
  // index reads "Choose a ticket".
  const { index, total } = ticketQueuePosition(
    tickets.map(({ id }) => id),
    selected?.id,
  );
  const close = () => setIsPicking(false);
  return (
    <>
      <Button
        variant="outline"
        title={index ? `Ticket ${index} of ${total}` : 'Choose a ticket'}
        icon={<Icon name="chevron-down" size={16} color={colors.primary} />}
        onPress={() => setIsPicking(true)}
      />
      <Sheet visible={isPicking} title="Tickets" onClose={close}>
        <View style={styles.picker}>
          <TicketList queue={queue} money={money} onPicked={close} />
        </View>
      </Sheet>
    </>
  );
}

/**
 * A React Native ScrollView grows and shrinks by default, so strip turns both off to keep the
 * chips at their own height above the ticket. The picker's fixed height gives the list in the
 * sheet a bounded space to scroll in.
 */
const styles = StyleSheet.create({
  foot: { padding: 16 },
  strip: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 8, padding: 4 },
  picker: { height: 440, flexShrink: 1, marginHorizontal: -12 },
});
