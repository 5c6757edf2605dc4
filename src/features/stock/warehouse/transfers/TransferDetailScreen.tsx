import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useStoreTimezone } from '@/components/dates';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import { Button, Card, KIT_WIDE_BREAKPOINT, StatusBadge } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { type SheetButton, showActionSheet, showAlert, showError, showInfo } from '@/components/overlays/alerts';
import { useRouteText } from '@/components/stock/use-route-text';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { inventoryAdjustPath } from '@/lib/stock/inventory-paths';
import {
  buildTransferNoteHtml,
  receiveConfirmationText,
  type ServerTransfer,
  transferNoteFromTransfer,
  transferNoteTitle,
} from '@/lib/stock/transfer';
import { messageOr } from '@/lib/values/error-message';
import { STOCK_DOCUMENTS } from '@/services/stock/stock-documents';
import { warehouseService } from '@/services/stock/warehouse-service';
import { useAuthStore } from '@/stores/auth-store';
import { useMinWidth } from '@/theme/responsive';
import { GoodsLines } from '../GoodsLines';
import { transferRouteText, transferStateText } from '../texts';
import { NeedsWarehouseRight, WarehouseScreen } from '../WarehouseFrame';

const TITLE = 'Transfer';

const TONES = { pending: 'warning', shipped: 'primary', received: 'success', cancelled: 'neutral' } as const;
const toneOf = (status: string) => (Object.hasOwn(TONES, status) ? TONES[status as keyof typeof TONES] : 'neutral');

interface TransferDetailProps {
  /** After each step that succeeded. */
  onUpdated?(): void;
}

/** One transfer on its way from a warehouse to an outlet's floor. */
export function TransferDetailScreen({ onUpdated }: TransferDetailProps) {
  const id = useRouteText('transferId') ?? '';
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const transfer = useServerData(
    `transfer:${storeId}:${id}`,
    () => warehouseService.getTransfer(id),
    [STOCK_DOCUMENTS],
    ({ status }) => status === 'pending' || status === 'shipped',
  );
  return (
    <NeedsWarehouseRight title={TITLE}>
      <WarehouseScreen
        title={transfer.data?.reference_number ? `${TITLE} ${transfer.data.reference_number}` : TITLE}
        subtitle={transfer.data ? transferRouteText(transfer.data) : ' '}
      >
        <Loaded from={transfer} what="the transfer">
          {(data) => <TransferDetail transfer={data} onUpdated={onUpdated} onStale={transfer.retry} />}
        </Loaded>
      </WarehouseScreen>
    </NeedsWarehouseRight>
  );
}

interface ShownTransfer extends TransferDetailProps {
  transfer: ServerTransfer;
  /** A colleague has taken a step meanwhile. */
  onStale(): void;
}

function TransferDetail({ transfer, ...on }: ShownTransfer) {
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const storeName = useAuthStore((auth) => auth.selectedStore?.name || 'Store');
  const timezone = useStoreTimezone(useAuthStore((auth) => auth.selectedStore?.id ?? ''));
  const paddingBottom = useTabBarSafePadding(16);
  const note = transferNoteFromTransfer(transfer, storeName);
  const job = {
    title: transferNoteTitle(note),
    noun: 'Transfer note',
    rowCount: note.lines.length,
    buildA4: () => buildTransferNoteHtml(note),
  };
  return (
    <View style={[styles.page, { paddingBottom }]}>
      <Card style={styles.card}>
        <View style={styles.line}>
          <StatusBadge showDot label={transferStateText(note.status)} tone={toneOf(note.status)} />
          <Hint>{formatStoreDateTime(transfer.created_at, timezone)}</Hint>
        </View>
        {note.status === 'pending' && transfer.can_receive ? (
          <Hint>
            {transfer.can_send
              ? 'Are the goods here already? Ship the transfer first, then receive it.'
              : `It can be received once somebody at ${transfer.source_store_name || 'the source'} has marked it as shipped.`}
          </Hint>
        ) : null}
        {transfer.notes ? <RowText numberOfLines={6}>{transfer.notes}</RowText> : null}
        <SectionHeading inCard>Products</SectionHeading>
        <GoodsLines items={transfer.items} />
      </Card>
      <View style={[styles.steps, isWide && styles.beside]}>
        <DocumentPrintButton kind="transfer_note" job={job} />
        <Steps transfer={transfer} status={note.status} {...on} />
      </View>
    </View>
  );
}

/** A transfer is received whole: what didn't come is taken off the stock of the outlet that it came to. */
function useMissingGoods({ destination_store_id: outletId, items }: ServerTransfer): SheetButton[] {
  const { can } = usePermission();
  const isHere = useAuthStore((auth) => auth.selectedStore?.id === outletId);
  if (!isHere || !can('inventory', 'adjust')) return [];
  const products = [...new Map(items.map((item) => [item.product_id, item.product_name || item.product_id]))];
  const adjust = products.map(([id, text]) => ({ text, onPress: () => router.push(inventoryAdjustPath(id)) }));
  const choose = () => showActionSheet('What is missing?', undefined, [...adjust, { text: 'Cancel', style: 'cancel' }]);
  return [{ text: 'Adjust stock', onPress: adjust.length === 1 ? adjust[0]?.onPress : choose }];
}

function Steps({ transfer, status, onUpdated, onStale }: ShownTransfer & { status: string }) {
  const { id, status: shown, can_send: maySend, can_receive: mayReceive } = transfer;
  const [busy, alone] = useOneAtATime();
  const missing = useMissingGoods(transfer);

  const take = (
    step: () => Promise<unknown>,
    said: { done?: string; failed: string; waysOn?: readonly SheetButton[] },
  ) =>
    alone(() =>
      step().then(
        () => {
          if (said.done) showAlert('Success', said.done, [{ text: 'OK' }, ...(said.waysOn ?? [])]);
          onUpdated?.();
        },
        (error) => showError(said.failed, messageOr(error, 'Try again.')),
      ),
    );

  const handleShip = () =>
    showAlert('Confirm Shipment', 'This will deduct stock from the warehouse. Proceed?', [
      { text: 'Cancel', style: 'cancel' },
      {
        text: 'Ship',
        onPress: () =>
          take(() => warehouseService.shipTransfer(id), {
            done: 'Transfer shipped successfully',
            failed: 'Failed to ship transfer',
          }),
      },
    ]);
  const handleCancel = () =>
    alone(async () => {
      const now = await warehouseService.getTransfer(id).catch((error) => {
        showError('Could not cancel', messageOr(error, 'Try again.'));
      });
      if (!now) return;
      if (now.status !== shown) {
        onStale();
        return showInfo(
          `This transfer is ${transferStateText(now.status).toLowerCase()} now`,
          'Somebody has just taken that step. Look at it again before you cancel.',
        );
      }
      const isOnRoad = status === 'shipped';
      showAlert(
        'Cancel this transfer?',
        isOnRoad ? 'The stock goes back to the source.' : 'The stock will stay at the source.',
        [
          { text: 'Keep transfer', style: 'cancel' },
          {
            text: 'Cancel transfer',
            style: 'destructive',
            onPress: () => take(() => warehouseService.cancelTransfer(id), { failed: 'Could not cancel' }),
          },
        ],
      );
    });
  const handleReceive = () =>
    alone(async () => {
      const preview = await warehouseService.previewReceiveTransfer(id).catch((error) => {
        console.warn('Preview error:', error);
        showError('Error', 'Failed to load preview');
      });
      if (!preview) return;
      showAlert('Confirm Receipt', receiveConfirmationText(preview), [
        { text: 'Cancel', style: 'cancel' },
        {
          text: 'Receive',
          onPress: () =>
            take(() => warehouseService.receiveTransfer(id), {
              done: `Transfer received successfully. If less came than was sent, ${
                missing.length > 0
                  ? 'adjust the stock.'
                  : `the stock of ${transfer.destination_store_name || 'the outlet'} has to be adjusted.`
              }`,
              failed: 'Failed to receive transfer',
              waysOn: missing,
            }),
        },
      ]);
    });

  const isOpen = status === 'pending' || status === 'shipped';
  return (
    <>
      {isOpen && maySend ? (
        <Button variant="outline" title="Cancel transfer" disabled={busy} onPress={handleCancel} />
      ) : null}
      {status === 'pending' && maySend ? <Button title="Ship" loading={busy} onPress={handleShip} /> : null}
      {status === 'shipped' && mayReceive ? <Button title="Receive" loading={busy} onPress={handleReceive} /> : null}
    </>
  );
}

const styles = StyleSheet.create({
  page: { gap: 16, width: '100%', maxWidth: 760 },
  card: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  steps: { gap: 8 },
  beside: { flexDirection: 'row', justifyContent: 'flex-end' },
});
