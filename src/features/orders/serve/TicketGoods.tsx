/*
 * Lists the ticket's lines in one of two modes, switched by serving.isSupplying: rows to tick off
 * as goods are fetched, or rows to enter how much of each can be supplied. Ticks and drafts both
 * live in serving and not here, so the footer can save the same drafts this list edits. From the
 * packed stage on, the ticks are fixed and the count gives way to "Confirmed".
 */
import { View } from 'react-native';
import { Button } from '@/components/kit';
import { SupplyRow, TickRow } from '@/components/orders/OrderLines';
import { OrderText } from '@/components/orders/OrderText';
import { workStyles as styles } from '@/components/orders/WorkPage';
import { payableCents } from '@/lib/money';
import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { fulfilFromText } from '@/lib/orders/order-texts';
import { isShort } from '@/lib/orders/short-pick';
import { useThemeColor } from '@/theme/theme-store';
import type { Serving } from './use-serving';
import { serveLineOrderedMeta, serveLineSupplyMeta } from './wording';

export function TicketGoods({ serving }: { serving: Serving }) {
  const { ticket, ticks, supply, isSupplying, money, currencyCode } = serving;
  const colors = useThemeColor();
  const fulfilFrom = fulfilFromText(ticket);
  const isPacked = isAtOrPast(ticket.stage, 'packed');
  const shortPick = serving.actionOf('short_pick');
  // A line with no draft is measured as ordered against ordered, so it counts as in full. With
  // three lines and one draft of 2 out of 5, the heading reads "2 of 3 in full".
  const inFull = ticket.lines.filter(
    ({ id, selectedQuantity: ordered }) => !isShort(supply[id]?.quantity ?? ordered, ordered),
  );
  // Only an exact 0 takes a line off the list to fetch; a line with no supplied quantity recorded
  // stays on it.
  const toFetch = ticket.lines.filter((line) => line.fulfilledSelectedQuantity !== 0);
  // Ticks are counted through toFetch, so a tick left on a line that is now supplied at 0 adds
  // nothing. Four lines, one of them at 0 and two of the others ticked, give "2 of 3 in hand".
  const count = isSupplying
    ? `${inFull.length} of ${ticket.lines.length} in full`
    : `${toFetch.filter(({ id }) => ticks.includes(id)).length} of ${toFetch.length} in hand`;
  // Each draft is spread over the earlier ones, so editing one line keeps the rest. A line
  // supplied at 0 is neither ticked nor able to be toggled, even once packed, while the other
  // lines show as ticked from then on whatever ticks holds.
  return (
    <View style={styles.section}>
      <View style={styles.apart}>
        <OrderText as="label" role="heading" aria-level={3}>
          {isSupplying ? 'What can you supply?' : 'Goods'}
        </OrderText>
        <OrderText as="note">{isPacked ? 'Confirmed' : count}</OrderText>
      </View>
      {fulfilFrom ? <OrderText as="strong">{fulfilFrom}</OrderText> : null}
      <View>
        {ticket.lines.map((line) =>
          isSupplying ? (
            <SupplyRow
              key={line.id}
              name={line.name}
              note={serveLineOrderedMeta(line, money)}
              ordered={line.selectedQuantity}
              draft={supply[line.id]}
              onChange={(draft) => serving.enter({ supply: { ...supply, [line.id]: draft } })}
            />
          ) : (
            <TickRow
              key={line.id}
              name={line.name}
              isTicked={toFetch.includes(line) && (isPacked || ticks.includes(line.id))}
              onToggle={isPacked || !toFetch.includes(line) ? undefined : () => serving.toggleLine(line.id)}
              trailing={<OrderText>{money(payableCents(line.lineTotalCents, currencyCode))}</OrderText>}
            >
              <OrderText as="note">{serveLineOrderedMeta(line, money)}</OrderText>
              {serveLineSupplyMeta(line) ? (
                <OrderText as="label" style={{ color: colors.warningStrong }}>
                  {serveLineSupplyMeta(line)}
                </OrderText>
              ) : null}
            </TickRow>
          ),
        )}
      </View>
      {shortPick && !isSupplying ? (
        <View style={styles.row}>
          <Button
            title={shortPick.label}
            variant="secondary"
            disabled={shortPick.blocked !== null}
            onPress={() => serving.enter({ isSupplying: true })}
          />
          {shortPick.blocked?.reason === 'needs_connection' ? (
            <OrderText as="note">{shortPick.blocked.message}</OrderText>
          ) : null}
        </View>
      ) : null}
    </View>
  );
}
