import { backgroundTasks } from '@/platform/background-task';

export const BACKGROUND_SYNC_TASK_NAME = 'background-sync';

/**
 * Loaded with the entry of the application: the system may start it for this task alone, without any screen. The engine
 * itself loads when the task runs.
 */
backgroundTasks.define(BACKGROUND_SYNC_TASK_NAME, async () => {
  const { runSyncCycle } = await import('./engine');
  const { status } = await runSyncCycle('background');
  return status !== 'failed';
});
