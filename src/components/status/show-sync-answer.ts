import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import type { SyncAnswer } from '@/lib/sync/cycle/cycle-words';

const TOASTS = { success: showSuccessToast, info: showInfoToast, error: showErrorToast } as const;

/** Tells the person what came of the sync they asked for; null when something else has told it. */
export function showSyncAnswer(answer: SyncAnswer | null): void {
  if (answer) TOASTS[answer.tone](answer.text);
}
