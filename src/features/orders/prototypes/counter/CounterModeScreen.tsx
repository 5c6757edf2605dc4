/*
 * Runs a trial counter queue on sample tickets held in memory. The screen keeps the tickets and
 * the chosen id; the rules work out the next action for a ticket and return a changed ticket for
 * each action or exception. That ticket travels up from the open detail through `onChange`,
 * replaces the old one in the array, and the list is sorted again from there. Payment, rare
 * actions and short items each go through a sheet before the ticket changes.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { FlatList, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Banner, Button } from '@/components/kit';
import { OrderText } from '@/components/orders/OrderText';
import { useOrdersViewer } from '@/components/orders/use-orders-viewer';
import { workStyles as styles, WorkPage } from '@/components/orders/WorkPage';
import { showInfoToast } from '@/components/overlays/toast';
import { FigureRow } from '@/components/payments/FigureRow';
import { PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { fulfillmentStatusLabel } from '@/lib/orders/status-marks';
import { useThemeColor } from '@/theme/theme-store';
import { QueueRow } from '../../QueueRow';
import { PrototypeLayout } from '../PrototypeLayout';
import { applyCounterAction, applyCounterException, resolveNextAction } from './rules';
import { MoreSheet, ShortItemsSheet, TenderSheet } from './sheets';
import {
  amountDueCents,
  type CounterTicket,
  isTicketClosed,
  moneyStatusLabel,
  SAMPLE_TICKETS,
  sortForCounter,
  ticketItemCount,
} from './ticket';

interface TicketProps {
  ticket: CounterTicket;
  money(cents: number): string;
}

/** A trial of one next action for each ticket, with all that is rare behind one button. */
export function CounterModeScreen() {
  const { canView, money } = useOrdersViewer();
  // Seeded from the samples and changed only here, so leaving the screen for good brings the
  // samples back.
  const [tickets, setTickets] = useState(SAMPLE_TICKETS);
  const [chosenId, setChosenId] = useState<string | null>(null);
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  if (!canView) return null;

  const sorted = sortForCounter(tickets);
  // With a split, the first sorted ticket is open until one is chosen, and again after `onBack`
  // clears the choice. On a narrow screen nothing opens by itself.
  const open = tickets.find(({ id }) => id === chosenId) ?? (isSplit ? sorted[0] : undefined);
  const replace = (ticket: CounterTicket) => {
    setTickets(tickets.map((other) => (other.id === ticket.id ? ticket : other)));
    // The open ticket may be there only because it sorted first. An action can move it down the
    // list, so it is pinned by id to keep the detail on the ticket just worked on.
    setChosenId(ticket.id);
  };
  return (
    <PrototypeLayout
      title="Counter mode"
      subtitle="Prototype with sample tickets. Nothing is recorded."
      list={
        <FlatList
          data={sorted}
          keyboardShouldPersistTaps="handled"
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => (
            <TicketRow ticket={item} money={money} isSelected={item === open} onPress={() => setChosenId(item.id)} />
          )}
        />
      }
      detail={open && <TicketWork key={open.id} ticket={open} money={money} onChange={replace} />}
      onBack={() => setChosenId(null)}
    />
  );
}

/**
 * `isSelected` and `onPress` pass through to the row untouched in the rest spread.
 */
function TicketRow({ ticket, money, ...row }: TicketProps & { isSelected: boolean; onPress(): void }) {
  const colors = useThemeColor();
  const [next, count, isClosed] = [resolveNextAction(ticket), ticketItemCount(ticket), isTicketClosed(ticket)];
  return (
    <QueueRow
      {...row}
      title={ticket.customerName}
      figure={money(ticket.totalCents)}
      accessibilityLabel={`${ticket.customerName}, ${money(ticket.totalCents)}, next: ${next.label}`}
      isMuted={isClosed}
      lines={[]}
    >
      <View style={styles.row}>
        <Icon name={next.icon} size={16} color={colors.neutral} />
        <OrderText as="label">{isClosed ? 'Closed' : next.label}</OrderText>
      </View>
      <OrderText as="note">
        {`${ticket.channelLabel} · ${count} item${count === 1 ? '' : 's'} · ${fulfillmentStatusLabel(ticket.fulfillmentStatus)}`}
      </OrderText>
    </QueueRow>
  );
}

/**
 * The parent keys this by ticket id, so a sheet left open for one ticket is gone when another is
 * shown.
 */
function TicketWork({ ticket, money, onChange }: TicketProps & { onChange(ticket: CounterTicket): void }) {
  // One value for all three sheets, so two cannot be open together and choosing from "more" swaps
  // one for the next.
  const [sheet, setSheet] = useState<'tender' | 'more' | 'short' | null>(null);
  const next = resolveNextAction(ticket);
  const shown = { ticket, money, onClose: () => setSheet(null) };
  // Used by the paths that start in a sheet, so that the sheet closes along with the change.
  const finish = (changed: CounterTicket) => {
    setSheet(null);
    onChange(changed);
  };
  // The first two ids only open another sheet and return, since the ticket changes when that sheet
  // is confirmed. The rest reach `applyCounterException`: "print" and "open_team" do their own
  // step first and are then applied to the ticket like the others.
  const pick = (id: string) => {
    if (id === 'take_payment_now') return setSheet('tender');
    if (id === 'mark_short') return setSheet('short');
    if (id === 'print') showInfoToast('A sample ticket has no receipt.');
    if (id === 'open_team') router.navigate('/(tabs)/orders');
    finish(applyCounterException(ticket, id));
  };
  // An action that needs a tender opens the sheet instead of changing the ticket; the sheet then
  // applies "take_payment" with the tender chosen. Others are applied at once by their id.
  const footer = (
    <>
      <OrderText as="note">{next.hint}</OrderText>
      <Button
        title={next.label}
        disabled={next.tone === 'done'}
        onPress={() => (next.needsTender ? setSheet('tender') : onChange(applyCounterAction(ticket, next.id)))}
      />
      <Button title="Something else" variant="ghost" onPress={() => setSheet('more')} />
    </>
  );
  // Each line shows quantity times unit price, so 3 at 250 cents comes to 750. The main figure is
  // the amount due, and falls back to the ticket total when that is 0: a ticket of 1200 with
  // nothing due shows 1200 beside its money status.
  return (
    <WorkPage footer={footer}>
      <OrderText as="title" role="heading" aria-level={2}>{`${ticket.customerName} · ${ticket.ref}`}</OrderText>
      {ticket.shortNote ? <Banner tone="warning">{ticket.shortNote}</Banner> : null}
      <View style={styles.section}>
        {ticket.items.map(({ id, name, qty, uom, unitPriceCents, short }) => (
          <FigureRow
            key={id}
            label={`${qty} ${uom} · ${name}${short ? ' (short)' : ''}`}
            figure={money(qty * unitPriceCents)}
          />
        ))}
        <FigureRow
          isMain
          label={moneyStatusLabel(ticket.moneyStatus)}
          figure={money(amountDueCents(ticket) || ticket.totalCents)}
        />
      </View>
      <View style={styles.section}>
        {ticket.trail.map(({ id, label, detail, at }) => (
          <FigureRow key={id} label={[label, detail].filter(Boolean).join(' · ')} figure={at} />
        ))}
        <OrderText as="note">{`Stands for: ${next.mapsTo}`}</OrderText>
      </View>
      {sheet === 'tender' ? (
        <TenderSheet {...shown} onTender={(tender) => finish(applyCounterAction(ticket, 'take_payment', { tender }))} />
      ) : null}
      {sheet === 'more' ? <MoreSheet {...shown} onPick={pick} /> : null}
      {sheet === 'short' ? (
        <ShortItemsSheet
          {...shown}
          onConfirm={(shortItemIds) => finish(applyCounterException(ticket, 'mark_short', { shortItemIds }))}
        />
      ) : null}
    </WorkPage>
  );
}
