import { useEffect } from 'react';
import { useBadge } from '@/components/badges/use-badge';
import { showWarningToast } from '@/components/overlays/toast';
import { senderNameOf } from '@/lib/messages/staff-message';
import { messagesBadge } from '@/services/device/badges';
import { useAuthStore } from '@/stores/auth-store';

/** Keeps the count of unread messages, and says when an urgent one comes: without holding up the sale. */
export function useMessageWatch(storeId: string): void {
  const userId = useAuthStore((state) => state.user?.id);
  const urgent = useBadge(messagesBadge, userId ? { storeId, userId } : null);
  useEffect(() => {
    if (urgent)
      showWarningToast(`Urgent message from ${senderNameOf(urgent)}: ${urgent.subject}`, { duration: 'long' });
  }, [urgent]);
}
