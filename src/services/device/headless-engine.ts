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
