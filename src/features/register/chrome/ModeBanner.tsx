import { useEffect, useState } from 'react';
import { visitElapsedLabel } from '@/lib/field/open-visits';
import { useCartStore } from '@/stores/cart';
import { IconButton } from '../IconButton';
import { NoticeStrip } from './NoticeStrip';

/** Says so when the till sells for a visit or a delivery order. */
export function ModeBanner() {
  const visit = useCartStore((cart) => cart.activeVisit);
  const order = useCartStore((cart) => cart.pendingOrder);
  const clearPendingOrder = useCartStore((cart) => cart.clearPendingOrder);
  if (visit) {
    const title = visit.customerName ? `Field visit · ${visit.customerName}` : 'Field visit';
    return (
      <NoticeStrip
        tone="info"
        icon="walk-outline"
        title={title}
        subtitle={<VisitElapsedTicker startedAt={visit.startedAt} />}
      />
    );
  }
  if (!order) return null;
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

function VisitElapsedTicker({ startedAt }: { startedAt: string }) {
  const label = useVisitElapsedLabel(startedAt);
  return label ? `Elapsed ${label}` : 'Sales in progress';
}

function useVisitElapsedLabel(startedAt: string): string {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (Number.isNaN(Date.parse(startedAt))) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [startedAt]);
  return visitElapsedLabel(startedAt, now);
}
