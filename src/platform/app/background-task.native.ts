/*
 * Runs named jobs through Expo's scheduler: a job is defined under a name, and registering the
 * same name has the system start it.
 */
import * as BackgroundTask from 'expo-background-task';
import * as TaskManager from 'expo-task-manager';
import type { BackgroundTasks } from './background-task';

export type { BackgroundTasks } from './background-task';

/** The system takes no shorter interval. */
const SHORTEST_INTERVAL_MINUTES = 15;

export const backgroundTasks: BackgroundTasks = {
  areAllowed: async () => (await BackgroundTask.getStatusAsync()) !== BackgroundTask.BackgroundTaskStatus.Restricted,
  define(name, run) {
    const { Success, Failed } = BackgroundTask.BackgroundTaskResult;
    // A rejected run counts as Failed, just like an answer of false.
    TaskManager.defineTask(name, async () => ((await run().catch(() => false)) ? Success : Failed));
  },
  isRegistered: (name) => TaskManager.isTaskRegisteredAsync(name),
  // Seconds become whole minutes, rounded up: 1000 gives 17, while 300 gives 5 and is raised to
  // 15.
  register: (name, minimumIntervalSeconds) =>
    BackgroundTask.registerTaskAsync(name, {
      minimumInterval: Math.max(SHORTEST_INTERVAL_MINUTES, Math.ceil(minimumIntervalSeconds / 60)),
    }),
  unregister: (name) => BackgroundTask.unregisterTaskAsync(name),
};
