import { useEffect } from 'react';
import { useBadge } from '@/components/badges/use-badge';
import { showWarningToast } from '@/components/overlays/toast';
import { senderNameOf } from '@/lib/messages/staff-message';
import { messagesBadge } from '@/services/device/badges';
import { useAuthStore } from '@/stores/auth-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';

/** Keeps the count of unread messages, and says when an urgent one comes: without holding up the sale. */
export function useMessageWatch(storeId: string): void {
  const userId = useAuthStore((state) => state.user?.id);
  const urgent = useBadge(messagesBadge, userId ? { storeId, userId } : null);

  // The server wakes a cycle for a new message. That one pulls nothing and so ends unannounced: only its time shows.
  useEffect(() => {
    if (!userId) return;
    return useSyncAttentionStore.subscribe((now, before) => {
      if (now.lastSyncAt !== before.lastSyncAt) messagesBadge.recount({ storeId, userId });
    });
  }, [storeId, userId]);

  useEffect(() => {
    if (urgent)
      showWarningToast(`Urgent message from ${senderNameOf(urgent)}: ${urgent.subject}`, { duration: 'long' });
  }, [urgent]);
}
