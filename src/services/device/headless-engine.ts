/** The system may start the application for a task alone, without any screen: then nothing else has loaded the engine. */
export async function loadHeadlessEngine() {
  const { runSyncCycle } = await import('@/services/sync/background-sync/engine');
  const { letSyncReportToSupport } = await import('./diagnostics-report-service/from-sync');
  const { ensureGateBReleaseListeners } = await import('@/services/sync/background-sync/recovery');
  // The cycle may merge the customer of a stored sale.
  await import('@/stores/cart');
  letSyncReportToSupport();
  ensureGateBReleaseListeners();
  return runSyncCycle;
}

/** The system's patience is short, and a write takes a moment. */
const LONGEST_WAIT_MS = 5000;

/**
 * For the work of a task. Without a screen the application ends soon after it, while its process may live on: a write
 * that was cut off would keep the database locked there.
 */
export async function untilWritten<T>(work: () => Promise<T>): Promise<T> {
  try {
    return await work();
  } finally {
    const { waitForLocalWriteIdle } = await import('@/db/db-turn');
    await waitForLocalWriteIdle(LONGEST_WAIT_MS);
  }
}
