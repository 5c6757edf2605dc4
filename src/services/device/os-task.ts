import { BACKGROUND_SYNC_TASK_NAME } from '@/constants/background-tasks';
import { backgroundTasks } from '@/platform/app/background-task';
import { loadHeadlessEngine, untilWritten } from './headless-engine';

// Loaded with the entry of the application. The engine itself loads when the task runs.
backgroundTasks.define(BACKGROUND_SYNC_TASK_NAME, () =>
  untilWritten(async () => {
    const runSyncCycle = await loadHeadlessEngine();
    const { status } = await runSyncCycle('background');
    return status !== 'failed';
  }),
);
