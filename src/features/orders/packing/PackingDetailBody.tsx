/*
 * Shows one packing page: the customer, a checklist of items added up over the orders, a card for
 * each order, and a footer to complete the packing. Ticks and supply drafts are changed through
 * the packing store, while the queue brings the permissions, the checklist and the completing
 * itself. The footer's button merely opens the day sheet; confirming a day there sends it with the
 * drafted supply to the queue, whose callback closes the sheet and passes on the next page.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Button } from '@/components/kit';
import { DeliveryDaySheet } from '@/components/orders/DeliveryDaySheet';
import { TickRow } from '@/components/orders/OrderLines';
import { OrderText } from '@/components/orders/OrderText';
import { workStyles as styles, WorkPage } from '@/components/orders/WorkPage';
import { countOfOrders, formatItemQuantity } from '@/lib/orders/order-texts';
import { buildPackingPageHtml } from '@/lib/orders/packing/documents';
import {
  formatPackingPageDates,
  getEligiblePackingOrders,
  getPackingPageProgress,
  isLineTicked,
  NO_INSTITUTION,
  type PackingPage,
} from '@/lib/orders/packing/pages';
import { PackingOrderCard, supplyLinesOf } from './PackingOrderCard';
import { draftSupply, togglePackedChecklistItem, usePackingStore } from './packing-store';
import type { PackingQueue } from './use-packing-queue';

interface DetailProps {
  page: PackingPage;
  queue: PackingQueue;
  /** With the next page that has orders in packing. */
  onCompleted(nextPageId: string | null): void;
}

/** One customer's parcel. */
export function PackingDetailBody({ page, queue, onCompleted }: DetailProps) {
  const drafts = usePackingStore((state) => state.drafts);
  const [isChoosingDay, setIsChoosingDay] = useState(false);
  // Whether there is a footer depends on `inPacking`, what it holds on `eligible`. With three
  // orders in packing and none that this user may pack, it is the permission note; with two
  // allowed, it is the button, those two cards are open, and the sheet offers to mark two orders.
  const inPacking = getEligiblePackingOrders(page);
  const eligible = inPacking.filter(queue.mayPack);
  // Counts checklist lines, not orders. Unticked lines do not block completing, they just add a
  // warning to the sheet: 3 packed of 5 reads "2 of 5 lines are not ticked."
  const { packed, total, ready } = getPackingPageProgress(page, queue.checklist);

  // Takes the drafts as they stand when the day is confirmed, with an entry for each order on the
  // page and not just the eligible ones. The sheet is closed in the callback, not on confirming,
  // so until then it stays open and can show that it is busy.
  const complete = (day: Date) => {
    const supply = new Map(page.orders.map((order) => [order.id, supplyLinesOf(order, drafts)]));
    return queue.completePackingPage(page, { day, supply }, (nextPageId) => {
      setIsChoosingDay(false);
      onCompleted(nextPageId);
    });
  };
  // Any running work of the queue disables the button, not just a completion.
  const footer =
    eligible.length > 0 ? (
      <Button title="Complete packing" disabled={queue.running !== null} onPress={() => setIsChoosingDay(true)} />
    ) : (
      <OrderText as="note">You need permission to fulfil orders.</OrderText>
    );
  // Entries that are false, null or empty are filtered out before joining, so a page without an
  // institution or a phone number leaves no stray dot.
  const facts = [
    page.institution !== NO_INSTITUTION && page.institution,
    page.customerPhone,
    formatPackingPageDates(page.deliveryDates),
  ];
  return (
    <WorkPage footer={inPacking.length > 0 && footer}>
      <View style={styles.apart}>
        <View style={styles.shrink}>
          <OrderText as="title" role="heading" aria-level={2}>
            {page.customer}
          </OrderText>
          <OrderText as="note">{facts.filter(Boolean).join(' · ')}</OrderText>
        </View>
        <DocumentPrintButton
          kind="report"
          label="Packing sheet"
          job={{
            title: `Packing Sheet - ${page.customer}`,
            noun: 'Packing sheet',
            // Passed as a function, so the document is built when the print job asks for it and
            // not on each render.
            buildA4: () => buildPackingPageHtml(page, queue.printing()),
          }}
        />
      </View>
      <View style={styles.section}>
        <View style={styles.apart}>
          <OrderText as="label" role="heading" aria-level={3}>
            Checklist
          </OrderText>
          <OrderText as="note">{`${packed} of ${total} packed`}</OrderText>
        </View>
        <View>
          {page.aggregatedItems.map((line) => (
            <TickRow
              key={line.key}
              name={line.productName}
              isTicked={isLineTicked(page, line, queue.checklist)}
              onToggle={() => togglePackedChecklistItem(page, line)}
              trailing={
                <>
                  <OrderText as="strong">{`${formatItemQuantity(line.quantity)} ${line.unit}`}</OrderText>
                  <OrderText as="note">{`${line.orderCount} order(s)`}</OrderText>
                </>
              }
            >
              <OrderText as="note">
                {line.unavailable > 0
                  ? `${formatItemQuantity(line.unavailable)} more ordered, and not supplied`
                  : 'Ready for dispatch'}
              </OrderText>
            </TickRow>
          ))}
        </View>
      </View>
      {page.orders.map((order) => (
        <PackingOrderCard
          key={order.id}
          order={order}
          queue={queue}
          isOpen={eligible.includes(order)}
          drafts={drafts}
          onDraft={draftSupply}
        />
      ))}
      {isChoosingDay ? (
        <DeliveryDaySheet
          title="Complete packing"
          subtitle={`${ready ? '' : `${total - packed} of ${total} lines are not ticked. `}Propose a delivery day for ${page.customer}.`}
          confirmLabel={`Mark ${countOfOrders(eligible.length)} packed`}
          busy={queue.running !== null}
          onConfirm={complete}
          onClose={() => setIsChoosingDay(false)}
        />
      ) : null}
    </WorkPage>
  );
}
