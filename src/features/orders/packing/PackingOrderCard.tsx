/*
 * Shows one order of a parcel and lets the packer say which lines come up short. While the order
 * is open and undecided, each line is an input whose changes go up through `onDraft`; after that
 * the lines are read-only. The card keeps no state: drafts come from the caller, and
 * `supplyLinesOf` merges them with what is recorded into the lines that the short-pick button
 * sends to the queue.
 */
import { StyleSheet, View } from 'react-native';
import { Button, Card, StatusBadge } from '@/components/kit';
import { type SupplyDraft, SupplyRow } from '@/components/orders/OrderLines';
import { OrderText } from '@/components/orders/OrderText';
import { UnsuppliedMoney } from '@/components/orders/UnsuppliedMoney';
import { workStyles } from '@/components/orders/WorkPage';
import {
  formatDate,
  formatItemQuantity,
  formatShortOrderReference,
  fulfilFromText,
  packNameOf,
} from '@/lib/orders/order-texts';
import { isMarketplacePackingOrder, orderHasFulfillmentDecision } from '@/lib/orders/packing/pages';
import type { OrderReportItem, OrderReportRecord } from '@/lib/orders/report/row';
import { DEFAULT_SHORT_REASON, isPartialSupply, orderedQuantityOf, type SupplyLine } from '@/lib/orders/short-pick';
import type { PackingQueue } from './use-packing-queue';

/** By the id of the line. */
type Drafts = Readonly<Record<string, SupplyDraft>>;

/**
 * A recorded quantity wins over a draft, and a draft over the ordered amount. With 3 ordered and a
 * draft of 2 the line says 2; once 1 is recorded it says 1, whatever the draft holds. `??` keeps a
 * typed 0 as 0, which `||` would turn back into the full amount. The reason uses `||` after
 * trimming, so a blank one gets the default.
 */
export const supplyLinesOf = (order: OrderReportRecord, drafts: Drafts): SupplyLine[] =>
  order.items.map((item) => ({
    itemId: item.id,
    fulfilledSelectedQuantity: item.fulfilledSelectedQuantity ?? drafts[item.id]?.quantity ?? orderedQuantityOf(item),
    shortReason: (item.shortReason ?? drafts[item.id]?.reason)?.trim() || DEFAULT_SHORT_REASON,
  }));

interface CardProps {
  order: OrderReportRecord;
  queue: PackingQueue;
  /** It is in packing, and this person may pack it. */
  isOpen: boolean;
  drafts: Drafts;
  onDraft(itemId: string, draft: SupplyDraft): void;
}

const orderedText = (item: OrderReportItem) =>
  ['Ordered', formatItemQuantity(orderedQuantityOf(item)), packNameOf(item)].filter(Boolean).join(' ');

export function PackingOrderCard({ order, queue, isOpen, drafts, onDraft }: CardProps) {
  const isDecided = orderHasFulfillmentDecision(order);
  // A recorded decision closes the inputs even while the order is still in packing, and takes the
  // button away with them.
  const isEditable = isOpen && !isDecided;
  const lines = supplyLinesOf(order, drafts);
  // Keyed by the id that `lines` carry as `itemId`, so the two can be compared line by line.
  const ordered = new Map(order.items.map((item) => [item.id, orderedQuantityOf(item)]));
  return (
    <Card style={workStyles.section}>
      <View style={workStyles.apart}>
        <OrderText as="label">{`#${formatShortOrderReference(order.id)}`}</OrderText>
        <OrderText as="note">
          {[
            order.displayStatusLabel,
            order.expectedDeliveryAt && formatDate(order.expectedDeliveryAt),
            fulfilFromText(order),
          ]
            .filter(Boolean)
            .join(' · ')}
        </OrderText>
      </View>
      <View>
        {order.items.map((item) =>
          isEditable ? (
            <SupplyRow
              key={item.id}
              name={item.productName}
              note={orderedText(item)}
              ordered={orderedQuantityOf(item)}
              draft={drafts[item.id]}
              onChange={(draft) => onDraft(item.id, draft)}
            />
          ) : (
            <RecordedLine key={item.id} item={item} />
          ),
        )}
      </View>
      {isEditable ? (
        <Button
          title="Can't supply some"
          variant="secondary"
          disabled={!isPartialSupply(lines, ordered)}
          loading={queue.running === order.id}
          onPress={() => queue.handleShortPickOrder(order, lines)}
        />
      ) : null}
      {order.shortSupplyGoodsCents > 0 ? (
        <UnsuppliedMoney storeId={order.storeId} orderId={order.id} money={queue.viewer.money} />
      ) : null}
      {isDecided ? (
        <StatusBadge label={isMarketplacePackingOrder(order) ? 'Short-pick saved' : 'Fulfil qty recorded'} />
      ) : null}
    </Card>
  );
}

/**
 * Also drawn for an order that is not open and has no decision yet. Nothing is recorded then, so
 * the first figure falls back to the ordered one: 3 ordered gives 3 and 3, and a recorded 1 gives
 * 1 and 3.
 */
function RecordedLine({ item }: { item: OrderReportItem }) {
  const ordered = orderedQuantityOf(item);
  return (
    <View style={styles.line}>
      <View style={workStyles.fill}>
        <OrderText numberOfLines={2}>{item.productName}</OrderText>
        <OrderText as="note">{[orderedText(item), item.shortReason].filter(Boolean).join(' · ')}</OrderText>
      </View>
      <OrderText as="strong">
        {[item.fulfilledSelectedQuantity ?? ordered, ordered].map(formatItemQuantity).join(' / ')}
      </OrderText>
    </View>
  );
}

const styles = StyleSheet.create({ line: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 4 } });
