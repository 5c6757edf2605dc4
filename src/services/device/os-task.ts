import { BACKGROUND_SYNC_TASK_NAME } from '@/constants/background-tasks';
import { backgroundTasks } from '@/platform/background-task';

/**
 * Loaded with the entry of the application: the system may start it for this task alone, without any screen. The engine
 * itself loads when the task runs.
 */
backgroundTasks.define(BACKGROUND_SYNC_TASK_NAME, async () => {
  const { runSyncCycle } = await import('@/services/sync/background-sync/engine');
  const { letSyncReportToSupport } = await import('./diagnostics-report-service/from-sync');
  const { ensureGateBReleaseListeners } = await import('@/services/sync/background-sync/recovery');
  // The cycle may merge the customer of a stored sale.
  await import('@/stores/cart');
  letSyncReportToSupport();
  ensureGateBReleaseListeners();
  const { status } = await runSyncCycle('background');
  return status !== 'failed';
});
