import { nextTask } from '@/platform/next-task';

/** Well under the 50 ms from which a tap feels late. */
const LONGEST_STRETCH_MS = 12;

let resumedAt = 0;

/** For loops over many rows: lets taps and painting through when the thread has been busy for a while. */
export async function breathe(): Promise<void> {
  if (performance.now() - resumedAt < LONGEST_STRETCH_MS) return;
  await new Promise<void>(nextTask);
  resumedAt = performance.now();
}
