import { useLocalData } from '@/components/data';
import { Banner } from '@/components/kit';
import { unsuppliedMoneyText } from '@/lib/orders/tickets/money';
import { ORDER_QUEUE_TABLES } from '@/services/orders/queue';
import { readUnsuppliedMoney } from '@/services/orders/tickets';

interface UnsuppliedMoneyProps {
  storeId: string;
  orderId: string;
  money(cents: number): string;
}

/** Of an order that came short: what its customer still is to get back. */
export function UnsuppliedMoney({ storeId, orderId, money }: UnsuppliedMoneyProps) {
  const { data } = useLocalData(`${storeId}:${orderId}`, ORDER_QUEUE_TABLES, () =>
    readUnsuppliedMoney(storeId, [orderId]),
  );
  const text = data && unsuppliedMoneyText(data, money);
  return text ? <Banner tone="warning">{text}</Banner> : null;
}
