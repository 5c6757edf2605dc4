import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Banner, Button, EmptyState, Sheet } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useFulfilmentMode } from '@/components/orders/use-fulfilment-mode';
import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { RecordSalePayment } from '@/components/payments/RecordSalePayment';
import { usePlace } from '@/components/place';
import { orderItemSubtitle, stopHubShortId, stopHubWhenLabel } from '@/lib/field/customer-brief';
import { formatCurrency } from '@/lib/money';
import { isOnline } from '@/lib/network';
import { maySeeOrder } from '@/lib/orders/queue/filters';
import { fulfillmentStatusLabel } from '@/lib/orders/status-marks';
import { serveHeadlineCents, serveMoneyLabel } from '@/lib/orders/tickets/money';
import { ticketsHref } from '@/lib/orders/tickets/queue';
import { messageOr } from '@/lib/values/error-message';
import { isOfflineMutationBlocked } from '@/services/access/offline-policy';
import { fulfillTicketFromFieldBag, type OpenTicket, type StopHub } from '@/services/field';
import { ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { loadFulfilmentQueue } from '@/services/orders/tickets';
import { salesService } from '@/services/sales/records';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';

/** The orders that this customer waits for, each handed over from the van. One that isn't paid is paid first. */
export function FulfilSheet({ hub, onClose }: { hub: StopHub; onClose(): void }) {
  const { visit, tickets, bagLocationId, gate } = hub;
  const colors = useThemeColor();
  const { currencyCode: currency } = usePlace();
  const userId = useAuthStore((auth) => auth.user?.id ?? null);
  const { can, role } = usePermission();
  const { mode } = useFulfilmentMode();
  const [busyId, setBusyId] = useState<string | null>(null);
  const [payingId, setPayingId] = useState<string | null>(null);
  const { store_id: storeId, customer_id: customerId } = visit;
  const rights = {
    userId,
    jobRole: role,
    canFulfil: can('orders', 'fulfill'),
    canTakePayment: can('payments', 'process'),
  };
  // Only for their money, which is the same for whoever looks.
  const orders = useLocalData(`${storeId} ${customerId}`, ORDER_QUEUE_TABLES, () =>
    loadFulfilmentQueue({ storeId, customerId, viewer: { ...rights, deviceWritable: true, online: true } }),
  );

  function moneyOf({ id, total_cents }: OpenTicket): string {
    const order = orders.data?.find((one) => one.id === id);
    if (order) return `${formatCurrency(serveHeadlineCents(order), currency)} · ${serveMoneyLabel(order)}`;
    return orders.status === 'loading' ? ' ' : `${formatCurrency(total_cents, currency)} · Order total`;
  }

  /** There the rep leaves out what is missing. Serve has only the orders that they may see. */
  async function hasTicket(saleId: string): Promise<boolean> {
    const sale = mode === 'tickets' ? await salesService.getSaleDetail(storeId, saleId) : null;
    const canViewAll = can('orders', 'read_all') || can('sales', 'read_all');
    return sale !== null && maySeeOrder(sale, { userId: userId ?? '', jobRole: role, canViewAll });
  }

  function openTicket(saleId: string) {
    onClose();
    router.push(ticketsHref(saleId, Date.now(), true));
  }

  async function handOver(saleId: string) {
    if (!bagLocationId || busyId) return;
    setBusyId(saleId);
    try {
      const viewer = {
        ...rights,
        deviceWritable: !(await isOfflineMutationBlocked()),
        online: await isOnline(),
      };
      const of = { saleId, storeId, visitId: visit.id, bagLocationId, viewer };
      const result = await fulfillTicketFromFieldBag(of);
      if (result.ok) {
        showSuccessToast('Handed over');
        if (tickets.length <= 1) onClose();
      } else if (result.codOverride && result.codOverride.owedCents > 0) {
        showAlert(`${formatCurrency(result.codOverride.owedCents, currency)} is still owed`, result.message, [
          { text: 'Cancel', style: 'cancel' },
          { text: 'Take payment', onPress: () => setPayingId(saleId) },
        ]);
      } else if (result.isShort && (await hasTicket(saleId))) {
        showAlert('Not handed over', result.message, [
          { text: 'Cancel', style: 'cancel' },
          { text: 'Open ticket', onPress: () => openTicket(saleId) },
        ]);
      } else showAlert('Not handed over', result.message);
    } catch (error) {
      showAlert('Not handed over', messageOr(error, 'Could not hand this order over. Try again.'));
    } finally {
      setBusyId(null);
    }
  }

  if (payingId) return <RecordSalePayment saleId={payingId} onClose={() => setPayingId(null)} />;
  return (
    <Sheet visible scroll title="Deliver orders" onClose={() => !busyId && onClose()}>
      {gate.assigned ? null : <Banner tone="warning">{gate.message}</Banner>}
      {tickets.map((ticket) => (
        <View key={ticket.id} style={[styles.row, { borderColor: colors.surfaceBorder }]}>
          <View style={styles.words}>
            <Label numberOfLines={2}>{titleOf(ticket)}</Label>
            <Hint>{`${stopHubWhenLabel(ticket.placed_at)} · ${fulfillmentStatusLabel(ticket.fulfillment_status)}`}</Hint>
            <Label style={styles.figure}>{moneyOf(ticket)}</Label>
          </View>
          <Button
            size="sm"
            title="Hand over"
            accessibilityLabel={`Hand over ${titleOf(ticket)}`}
            loading={busyId === ticket.id}
            disabled={!bagLocationId || busyId !== null}
            onPress={() => void handOver(ticket.id)}
          />
        </View>
      ))}
      {tickets.length === 0 ? <EmptyState icon="cube-outline" title="No order is waiting" /> : null}
    </Sheet>
  );
}

const titleOf = ({ id, first_item_name, item_count }: OpenTicket) =>
  orderItemSubtitle(first_item_name, item_count) ?? `Order ${stopHubShortId(id)}`;

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  words: { flex: 1, minWidth: 0, gap: 2 },
  figure: { fontVariant: ['tabular-nums'] },
});
