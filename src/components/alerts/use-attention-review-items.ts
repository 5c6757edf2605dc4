/*
 * Collects what waits for the signed-in person into one flat list, each entry with its category,
 * count, title and the screen that deals with it. The queue state and the new orders come from the
 * caller; permissions, stock, setup tasks and messages are read here by hooks. Nothing is stored:
 * the list is built again at each render. The dashboard model turns it into cards and holds back
 * its number while `loading` is true.
 */
import { usePermission } from '@/components/access/use-permission';
import { useInventoryAlerts } from '@/components/badges';
import { useLocalData } from '@/components/data';
import type { SyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { useSetupTasks } from '@/components/workspace/use-setup-tasks';
import { syncQueueHeadline } from '@/lib/sync/outbox/queue-indicator';
import { hasNoProducts } from '@/services/catalog/has-no-products';
import { useMessageStore } from '@/stores/message-store';
import type { AttentionCategory, AttentionReviewItem } from './alert-cards';

const LOW_STOCK_HREF = '/(tabs)/stockloom/low-stock';

const counted = (count: number, one: string, many: string) => (count === 1 ? `1 ${one}` : `${count} ${many}`);

/** What needs the signed-in person at this outlet, as far as this device knows. */
export function useAttentionReviewItems(storeId: string, sync: SyncQueueIndicator, newOrders: number) {
  const { can } = usePermission(storeId);
  const stock = useInventoryAlerts();
  const tasks = useSetupTasks();
  const messages = useMessageStore((state) => state.unreadCount);
  // The key names the outlet, so that each has an answer of its own. It is null for somebody who
  // may not create products, as the task would be none of theirs.
  const isEmpty = useLocalData(
    can('products', 'create') ? `no-products:${storeId}` : null,
    ['products', 'store_products'],
    () => hasNoProducts(storeId),
  );
  // Gives a list of one or none, so that spreading it below leaves out whatever has a count of 0.
  const item = (category: AttentionCategory, count: number, title: string, href: string): AttentionReviewItem[] =>
    count > 0 ? [{ category, count, title, href }] : [];
  const { outOfStockCount: out, lowStockCount: low } = stock;
  const { summary } = sync;
  // Those that need a choice count among the failed ones, too.
  const retried = { ...summary, failed: summary.failed - summary.needsReview };
  // With `failed: 3` and `needsReview: 1` there is a review item of 1 and a retry item of 2, not
  // 3. The retry headline gets the reduced summary too, or its text and its count could differ.
  const items = [
    ...item('device', sync.deviceUpdateMessage ? 1 : 0, syncQueueHeadline('device_update', summary), '/sync'),
    ...item('sync', summary.needsReview, syncQueueHeadline('review', summary), '/sync'),
    ...item('sync', retried.failed, syncQueueHeadline('retry', retried), '/sync'),
    ...item('setup', isEmpty.data ? 1 : 0, 'Add your first product', '/(tabs)/products'),
    ...tasks.flatMap(({ label, route }) => item('setup', 1, label, route)),
    ...item('inbox', messages, counted(messages, 'unread message', 'unread messages'), '/(tabs)/messages'),
    ...item('orders', newOrders, counted(newOrders, 'new order waits', 'new orders wait'), '/(tabs)/orders'),
    ...item('stock', out, counted(out, 'product is sold out', 'products are sold out'), LOW_STOCK_HREF),
    ...item('stock', low, counted(low, 'product runs low', 'products run low'), LOW_STOCK_HREF),
  ];
  // Only the stock counts hold up the answer. The other items are simply absent until their data
  // is there.
  return { items, loading: stock.loading };
}
