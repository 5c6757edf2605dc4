import { Banner } from '@/components/kit';
import { packedBeforeEditText } from '@/lib/orders/order-texts';

export function PackedBeforeEdit({ order }: { order: Parameters<typeof packedBeforeEditText>[0] }) {
  const text = packedBeforeEditText(order);
  return text ? <Banner tone="warning">{text}</Banner> : null;
}
