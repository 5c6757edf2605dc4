const SYNC_UNFINISHED = "Sync hasn't finished. Open Sync status for details.";
const READY_BUT_UNFINISHED = "Store is ready. Sync hasn't finished. Open Sync status for details.";

/** Told after signing in or opening an outlet. The next clean sync takes it back. */
export function getTransientCriticalConvergenceWarning(context: string): string {
  return context === 'login' || context === 'store-select' ? SYNC_UNFINISHED : READY_BUT_UNFINISHED;
}

export function isTransientCriticalConvergenceWarning(text: string | null | undefined): boolean {
  return text === SYNC_UNFINISHED || text === READY_BUT_UNFINISHED;
}
