/*
 * Lays out one ticket around its next step, with the footer holding the button for that step. The
 * head, the goods, the payment and the handover all read the same serving object and act through
 * its run, open and enter. While short supply is being entered, the handover and the timeline and
 * undo buttons are hidden, which leaves the goods as the work at hand. Actions other than the next
 * step are offered inside their own sections.
 */
import { View } from 'react-native';
import { useNow } from '@/components/dates/use-now';
import { Button } from '@/components/kit';
import { FulfillmentStatusMark } from '@/components/orders/FulfillmentStatusMark';
import { OrderText } from '@/components/orders/OrderText';
import { PackedBeforeEdit } from '@/components/orders/PackedBeforeEdit';
import { UnsuppliedNotice } from '@/components/orders/UnsuppliedMoney';
import { workStyles as styles, WorkPage } from '@/components/orders/WorkPage';
import { openOrderTimeline } from '@/components/receipts/open-order-timeline';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { deliveryAddressSummary, parseOrderDeliveryAddress } from '@/lib/orders/delivery-address';
import { serveHeadlineCents, serveMoneyLabel } from '@/lib/orders/tickets/money';
import type { FulfilmentTicket } from '@/lib/orders/tickets/types';
import { TicketFooter } from './TicketFooter';
import { TicketGoods } from './TicketGoods';
import { TicketPayment } from './TicketPayment';
import type { ServeQueue } from './use-serve-queue';
import type { Serving } from './use-serving';
import { formatProcessAge } from './wording';

/** For goods that aren't supplied. Cancelling the rest with them is another matter. */
const isOwedForMissing = ({ charges }: FulfilmentTicket) =>
  charges.unsuppliedPaidCents > 0 || charges.unsuppliedOnAccountCents > 0;

/** One ticket in the order of its work: the goods, the money, the handover. */
export function TicketPage({ serving, queue }: { serving: Serving; queue: ServeQueue }) {
  const { ticket } = serving;
  // Whoever has sent one out packs the next: another that is on its way is paid and handed over at the door.
  const isOut = ticket.stage === 'shipped';
  // Takes the first match in queue order and skips tickets with no next step. If this ticket is
  // shipped and the queue goes on with a shipped one and then a packed one, the packed one is
  // offered, provided it has a next step.
  const other = queue.tickets.find(
    ({ id, next, stage }) => id !== ticket.id && next && !(isOut && stage === 'shipped'),
  );
  // The tender must be in view beside the button that takes it.
  const isPaying = ticket.next?.command.type === 'settle';
  // An error alone is enough to keep the footer, since that is where it is shown.
  const hasFooter = ticket.next || other || serving.error;
  // Payment is drawn once, above the goods when settling is the next step and below them
  // otherwise; above, it also stays during short supply. The undo button reads "Cancel order" only
  // if the ticket can be cancelled and no money is owed for missing goods. Both labels open the
  // same undo dialog.
  return (
    <WorkPage footer={hasFooter && <TicketFooter serving={serving} other={other} onSelect={queue.select} />}>
      <TicketHead serving={serving} />
      <PackedBeforeEdit order={ticket} />
      <UnsuppliedNotice
        charged={[ticket.charges]}
        money={serving.money}
        onRefund={serving.canUndo ? () => serving.open('refund') : undefined}
      />
      {isPaying ? <TicketPayment serving={serving} /> : null}
      <TicketGoods serving={serving} />
      {serving.isSupplying ? null : (
        <>
          {isPaying ? null : <TicketPayment serving={serving} />}
          <Handover serving={serving} />
          <View style={styles.row}>
            <Button title="Timeline" variant="ghost" onPress={() => openOrderTimeline(ticket.id, ticket.storeId)} />
            {serving.canUndo ? (
              <Button
                title={ticket.cancelEligible && !isOwedForMissing(ticket) ? 'Cancel order' : 'Undo sale'}
                variant="ghost"
                onPress={() => serving.open('undo')}
              />
            ) : null}
          </View>
        </>
      )}
    </WorkPage>
  );
}

function TicketHead({ serving: { ticket, money } }: { serving: Serving }) {
  // Renews the time every 30 seconds, so the age in the head moves on while the ticket stays open.
  const now = useNow(30_000);
  const origin = ticket.authority.kind === 'marketplace' ? 'Marketplace' : 'Till';
  return (
    <View style={styles.head}>
      <View style={styles.apart}>
        <OrderText as="title" role="heading" aria-level={2}>
          {ticket.customerName}
        </OrderText>
        <FulfillmentStatusMark status={ticket.stage} />
      </View>
      <OrderText as="note">{`#${ticket.code} · ${origin} · ${formatProcessAge(ticket.placedAt, now)}`}</OrderText>
      <View style={styles.row}>
        <OrderText as="hero">{money(serveHeadlineCents(ticket))}</OrderText>
        <OrderText as="label">{serveMoneyLabel(ticket)}</OrderText>
      </View>
      {ticket.note ? <OrderText as="note">{ticket.note}</OrderText> : null}
    </View>
  );
}

function Handover({ serving }: { serving: Serving }) {
  const { handover, next, deliveryAddress, customerPhone } = serving.ticket;
  const isDelivery = handover.kind === 'delivery';
  // Parts that don't apply come out as false, null or empty and are filtered out, so the separator
  // never stands beside a gap. A pickup shows no date even if expectedAt is set.
  const facts = [
    isDelivery ? 'Delivery' : 'Pickup at the counter',
    isDelivery &&
      handover.expectedAt &&
      `${handover.dateLocked ? 'Delivery day' : 'Proposed for'} ${formatStoreDate(handover.expectedAt, serving.timezone)}`,
    deliveryAddressSummary(parseOrderDeliveryAddress(deliveryAddress)),
    customerPhone,
  ].filter(Boolean);
  // The step already in the footer is left out, by object identity: this works as long as actionOf
  // returns the very object held in ticket.next. A copy with equal fields would show the button
  // twice.
  const steps = [serving.actionOf('send_out'), serving.actionOf('complete')].flatMap((step) =>
    step && step !== next ? [step] : [],
  );
  // One message is enough for the section, so the first blocked step gives it. It is left out when
  // the footer already shows the same words for the next step.
  const obstacle = steps.find(({ blocked }) => blocked)?.blocked?.message;
  return (
    <View style={styles.section}>
      <OrderText as="label" role="heading" aria-level={3}>
        Handover
      </OrderText>
      <OrderText selectable>{facts.join(' · ')}</OrderText>
      <View style={styles.row}>
        {steps.map(({ command, label, blocked }) => (
          <Button
            key={label}
            title={label}
            variant="secondary"
            disabled={blocked !== null || serving.running !== null}
            loading={serving.running === command.type}
            onPress={() => serving.run(command)}
          />
        ))}
      </View>
      {obstacle && obstacle !== next?.blocked?.message ? <OrderText as="note">{obstacle}</OrderText> : null}
    </View>
  );
}
