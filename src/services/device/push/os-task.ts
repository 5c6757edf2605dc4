/*
 * Tells the platform, merely by being imported, which pushes to present and what to run for one in
 * the background. The answering code is imported inside the task, so the start of the application
 * doesn't load it.
 */
import { BACKGROUND_NOTIFICATION_TASK } from '@/constants/background-tasks';
import { pushPlatform } from '@/platform/app/push';
import { untilWritten } from '../headless-engine';

// Loaded with the entry of the application, before any push can come.

pushPlatform.presentWhen(({ type, silent }) => type !== 'sync' || silent !== true);

pushPlatform.defineTask(BACKGROUND_NOTIFICATION_TASK, async ({ data, error }) => {
  if (error) return console.error('[PushService] Background task error:', error);
  // A failed import or sync ends in the log, and the task still resolves.
  try {
    const { answerInBackground } = await import('./in-background');
    await untilWritten(() => answerInBackground(data));
  } catch (failure) {
    console.error('[PushService] Background sync failed:', failure);
  }
});
