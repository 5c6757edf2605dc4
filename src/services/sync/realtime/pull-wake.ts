import { createSingleTimer } from '@/lib/async/single-timer';
import { computeSocketWakeDelayMs } from '@/lib/sync/cycle/wake-timing';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { notificationHistoryService } from '@/services/messages/notification-history';

const wake = createSingleTimer();

/** Asks for a pull because of something the server told. Whatever it tells in a row is answered by one pull. */
export function schedulePullFromSocket(reason: string): void {
  wake.arm(computeSocketWakeDelayMs(), () => {
    console.log('[RealtimeSync] Triggering pull after socket event', reason);
    notificationHistoryService.addDebugEvent({ title: 'socket:pull', body: reason });
    void triggerThrottledSync(5000, 'background');
  });
}

/** For the end of a session: nothing is pulled any more for its user or outlet. */
export function cancelPendingSocketPull(): void {
  wake.disarm();
}
