/*
 * Sets out what the order costs, what has come off it and what is still to be taken. Settled
 * tickets end with how they were paid; for the others Collecting offers the tenders and, if
 * settling isn't the ticket's next step, its own button to take the money. The chosen tender and
 * the fee answer are written back to serving, where the footer reads the same tender.
 */
import { View } from 'react-native';
import { Button, FilterChip } from '@/components/kit';
import { OrderText } from '@/components/orders/OrderText';
import { workStyles as styles } from '@/components/orders/WorkPage';
import { DeliveryFeeTaken } from '@/components/payments/DeliveryFeeTaken';
import { FigureRow } from '@/components/payments/FigureRow';
import { DOOR_TENDERS } from '@/lib/orders/cod-tender';
import { isOnAccountMoney, isWaitingOnCheque, outstandingCentsOf } from '@/lib/orders/tickets/money';
import {
  COD_CHEQUE_WAITING_PAYMENT_MESSAGE,
  COD_KEEPS_SOME_MESSAGE,
  deliveryFeeText,
  NO_PROMPT_MESSAGE,
} from '@/lib/sales/cod';
import { TENDERS } from '@/lib/sales/tenders';
import type { Serving } from './use-serving';
import { servePaidByMethodLabel } from './wording';

export function TicketPayment({ serving }: { serving: Serving }) {
  const { ticket, money } = serving;
  const { totalCents, shortSupplyCents, deliveryFeeCents } = ticket.charges;
  const isSettled = ticket.money.kind === 'settled';
  // What is left of the total after goods not supplied, money still owed and a waiting cheque:
  // 10000 − 1500 − 4000 − 2000 gives 2500 paid or returned. The cheque is taken out so that it
  // isn't counted as paid; it has a row of its own. A result of zero or less shows no row.
  const goneCents = totalCents - shortSupplyCents - outstandingCentsOf(ticket.money) - ticket.waitingChequeCents;
  // Nothing is asked for at the door on an account order, so the delivery fee text gets 0 though
  // the balance is still outstanding.
  const askedCents = isOnAccountMoney(ticket.money) ? 0 : outstandingCentsOf(ticket.money);
  const toTake = isWaitingOnCheque(ticket) ? 'Payment' : 'Take payment';
  // Settled wins over on account, and toTake is used only when neither applies.
  const title = isSettled ? 'Paid' : isOnAccountMoney(ticket.money) ? 'Ordered on account' : toTake;
  return (
    <View style={styles.section}>
      <OrderText as="label" role="heading" aria-level={3}>
        {title}
      </OrderText>
      <FigureRow label="Order total" figure={money(totalCents)} />
      {shortSupplyCents > 0 ? <FigureRow label="Not supplied" figure={`−${money(shortSupplyCents)}`} /> : null}
      {!isSettled && goneCents > 0 ? <FigureRow label="Paid or returned" figure={`−${money(goneCents)}`} /> : null}
      {deliveryFeeCents > 0 ? (
        <OrderText as="note">{deliveryFeeText(money, deliveryFeeCents, askedCents)}</OrderText>
      ) : null}
      {isSettled ? (
        <FigureRow label="Paid by" figure={servePaidByMethodLabel(ticket)} />
      ) : (
        <>
          {ticket.waitingChequeCents > 0 ? (
            <>
              <FigureRow label="Waiting on a cheque" figure={money(ticket.waitingChequeCents)} />
              <View style={styles.row}>
                <Button title="See the cheque" variant="secondary" onPress={() => serving.open('cheque')} />
              </View>
            </>
          ) : null}
          <Collecting serving={serving} />
        </>
      )}
    </View>
  );
}

function Collecting({ serving }: { serving: Serving }) {
  const { ticket, tender, isPrompted } = serving;
  // A waiting cheque stops the collecting here, so no tender or button is offered for the same
  // money.
  if (isWaitingOnCheque(ticket)) {
    return ticket.codDelivery ? <OrderText as="note">{COD_CHEQUE_WAITING_PAYMENT_MESSAGE}</OrderText> : null;
  }
  const settle = serving.actionOf('settle');
  // Covers a ticket with no settle action, where the optional chain gives undefined, and narrows
  // command so that a method can be added to it below.
  if (settle?.command.type !== 'settle' || ticket.money.kind !== 'owing') return null;
  const { command } = settle;
  // When the blocked settle is also the next step, the footer already gives the reason, so nothing
  // is repeated here.
  if (settle.blocked) return settle === ticket.next ? null : <OrderText as="note">{settle.blocked.message}</OrderText>;

  // Without MoMo, cash is the one tender left. When a prompt is needed, the number button takes
  // the place of both the fee question and the take button. The take button is also left out when
  // settling is the next step, because the footer then holds it.
  return (
    <>
      {ticket.codDelivery && ticket.stage === 'shipped' ? (
        <OrderText as="note">{COD_KEEPS_SOME_MESSAGE}</OrderText>
      ) : null}
      <View style={styles.row}>
        {DOOR_TENDERS.filter((id) => serving.takesMomo || id === 'cash').map((id) => (
          <FilterChip
            key={id}
            label={TENDERS[id].names.order}
            selected={id === tender}
            onPress={() => serving.enter({ tender: id })}
          />
        ))}
      </View>
      {ticket.charges.deliveryFeeCents > 0 && !isPrompted ? (
        <DeliveryFeeTaken taken={serving.isFeeTaken} onChange={(feeTaken) => serving.enter({ feeTaken })} />
      ) : null}
      {isPrompted ? (
        <Button
          title="Enter MoMo number"
          variant="secondary"
          disabled={!serving.isOnline}
          onPress={() => serving.open('wallet')}
          style={{ alignSelf: 'flex-start' }}
        />
      ) : null}
      {isPrompted || settle === ticket.next ? null : (
        <Button
          title={`Take ${serving.toTakeText} now`}
          variant="secondary"
          disabled={serving.running !== null}
          loading={serving.running === 'settle'}
          onPress={() => serving.run({ ...command, method: tender })}
          style={{ alignSelf: 'flex-start' }}
        />
      )}
      {tender === 'mobile_money' && !isPrompted ? <OrderText as="note">{NO_PROMPT_MESSAGE}</OrderText> : null}
      {isPrompted && !serving.isOnline ? (
        <OrderText as="note">Connect to prompt the customer's phone.</OrderText>
      ) : null}
    </>
  );
}
