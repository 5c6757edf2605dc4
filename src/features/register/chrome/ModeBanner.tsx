/*
 * Picks the one notice that belongs above the products from what the cart store holds. A visit
 * goes before a delivery order, and that before a named customer; with none of them to show, the
 * notice of open visits gets the place. The buttons write back to the store or open the dialog
 * that ends the visit, and the change in the store then brings the next notice.
 */
import { useEffect, useState } from 'react';
import { EndVisit } from '@/components/field';
import { Button } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import type { ActiveVisit } from '@/lib/cart/records';
import { visitElapsedLabel } from '@/lib/field/open-visits';
import { useCartStore } from '@/stores/cart';
import { NoticeStrip } from './NoticeStrip';
import { OpenVisitsNotice } from './OpenVisitsNotice';

/** Says for whom the till sells, where no cart beside the products does. */
function CustomerBanner() {
  const name = useCartStore(({ checkout }) => checkout.customerName);
  // With the customer's id back at null, ModeBanner no longer picks this banner.
  const setCheckout = useCartStore((cart) => cart.setCheckout);
  return (
    <NoticeStrip tone="info" icon="person-outline" title={name ?? 'Named customer'} subtitle="This sale is theirs">
      <IconButton
        label="Take the customer off"
        icon="close"
        side={36}
        onPress={() => setCheckout({ customerId: null })}
      />
    </NoticeStrip>
  );
}

/** Says so when the till sells for a visit, a delivery order or, unless the cart is in sight, a customer. */
export function ModeBanner({ isCartInSight }: { isCartInSight: boolean }) {
  const visit = useCartStore((cart) => cart.activeVisit);
  const order = useCartStore((cart) => cart.pendingOrder);
  // Selects a yes or no, so other changes to the checkout don't draw the banner again.
  const hasCustomer = useCartStore((cart) => cart.checkout.customerId !== null);
  const clearPendingOrder = useCartStore((cart) => cart.clearPendingOrder);
  // The key gives another visit a banner of its own, so a dialog left open for the one before
  // doesn't carry over to it.
  if (visit) return <VisitBanner key={visit.visitId} visit={visit} />;
  // Where the cart is in sight, a customer gives way to the notice of open visits.
  if (!order) return hasCustomer && !isCartInSight ? <CustomerBanner /> : <OpenVisitsNotice />;
  return (
    <NoticeStrip
      tone="info"
      icon="bicycle-outline"
      title={order.customerName ? `Delivery order · ${order.customerName}` : 'New delivery order'}
      subtitle="Add items, then checkout — choose Deliver later in Payment if needed"
    >
      <IconButton label="Cancel delivery order" icon="close" side={36} onPress={clearPendingOrder} />
    </NoticeStrip>
  );
}

function VisitBanner({ visit }: { visit: ActiveVisit }) {
  const { visitId, customerName, startedAt, hubAction, ownerUserId } = visit;
  const storeId = useCartStore((cart) => cart.storeId);
  // The dialog gets the visit only while this is true, and null otherwise. Closing it and ending
  // the visit both set it back.
  const [isEnding, setIsEnding] = useState(false);
  // For a customer called "Corner Shop" the title is "Order for Corner Shop" or "Field visit ·
  // Corner Shop". Without a name it is "Field visit" for both.
  const kind = hubAction === 'take_order' ? 'Order for' : 'Field visit ·';
  const ending = { id: visitId, store_id: storeId ?? '', agent_user_id: ownerUserId ?? '', started_at: startedAt };
  return (
    <>
      <NoticeStrip
        tone="info"
        icon="walk-outline"
        title={customerName ? `${kind} ${customerName}` : 'Field visit'}
        subtitle={<VisitElapsedTicker startedAt={startedAt} />}
      >
        <Button
          size="sm"
          variant="outline"
          title="End sales"
          accessibilityLabel="End sales visit"
          onPress={() => setIsEnding(true)}
        />
      </NoticeStrip>
      <EndVisit
        visit={isEnding ? ending : null}
        onClose={() => setIsEnding(false)}
        onEnded={() => setIsEnding(false)}
      />
    </>
  );
}

/**
 * A component of its own, so that each second draws this text again and not the strip with its
 * button and dialog.
 */
function VisitElapsedTicker({ startedAt }: { startedAt: string }) {
  const label = useVisitElapsedLabel(startedAt);
  return label ? `Elapsed ${label}` : 'Sales in progress';
}

function useVisitElapsedLabel(startedAt: string): string {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // A start that can't be read as a date gets no timer, as there is nothing to count from.
    if (Number.isNaN(Date.parse(startedAt))) return;
    // Takes the time from the clock at each tick instead of adding a second, so late ticks don't
    // make the label fall behind.
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [startedAt]);
  return visitElapsedLabel(startedAt, now);
}
