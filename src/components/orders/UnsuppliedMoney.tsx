import { useLocalData } from '@/components/data';
import { Banner, Button } from '@/components/kit';
import { unsuppliedMoneyText } from '@/lib/orders/tickets/money';
import { UNDO_LABELS } from '@/lib/sales/undo/planner';
import { ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { readUnsuppliedMoney } from '@/services/orders/tickets';

interface UnsuppliedNoticeProps {
  charged: Parameters<typeof unsuppliedMoneyText>[0];
  money(cents: number): string;
  /** For whoever may undo the sale. */
  onRefund?(): void;
}

/** Of an order that came short: what its customer still is to get back. */
export function UnsuppliedNotice({ charged, money, onRefund }: UnsuppliedNoticeProps) {
  const text = unsuppliedMoneyText(charged, money, Boolean(onRefund));
  if (!text) return null;
  return (
    <>
      <Banner tone="warning">{text}</Banner>
      {onRefund ? (
        <Button
          variant="secondary"
          title={UNDO_LABELS.refund_unsupplied}
          onPress={onRefund}
          style={{ alignSelf: 'flex-start' }}
        />
      ) : null}
    </>
  );
}

interface UnsuppliedMoneyProps extends Omit<UnsuppliedNoticeProps, 'charged'> {
  storeId: string;
  orderId: string;
}

export function UnsuppliedMoney({ storeId, orderId, ...rest }: UnsuppliedMoneyProps) {
  const { data } = useLocalData(`${storeId}:${orderId}`, ORDER_QUEUE_TABLES, () =>
    readUnsuppliedMoney(storeId, [orderId]),
  );
  return data ? <UnsuppliedNotice charged={data} {...rest} /> : null;
}
