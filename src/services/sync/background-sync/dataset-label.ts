/*
 * Reads the label kept in local app state and publishes it in memory, and asks the server only
 * when no label is in force and the waiting time has passed. The answer goes to decideDatasetLabel
 * together with the depth of the unsent queue, and it is stored and published only on 'adopt'. The
 * signal is checked again after each wait, so an aborted cycle doesn't publish a label.
 */
import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import {
  DATASET_LABEL_KEY,
  decideDatasetLabel,
  getCurrentDatasetLabel,
  setCurrentDatasetLabel,
} from '@/lib/sync/dataset-label';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { runSyncRequestWithAuthRefresh } from './sync-session';

const REQUEST_TIMEOUT_MS = 10_000;
/** A server that gives no labels isn't asked again with every sale. */
const ASK_AGAIN_AFTER_MS = 60 * 60_000;

/**
 * Kept in memory, so after a restart the first call without a label may ask at once.
 */
let nextQuestionAt = 0;

/** Gives this device's data the server's label, once nothing is left to send. Never fails its cycle. */
export async function refreshDatasetLabel(queueDepth: number, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return;
  try {
    const stored = await withLocalDb((db) => readAppState(db, DATASET_LABEL_KEY));
    if (signal?.aborted) return;
    setCurrentDatasetLabel(stored);
    if (getCurrentDatasetLabel() || Date.now() < nextQuestionAt) return;

    const serverLabel = await fetchServerLabel(signal);
    if (signal?.aborted) return;
    // A request that throws skips this line, so the next cycle may ask again without waiting the
    // hour.
    if (!serverLabel) nextQuestionAt = Date.now() + ASK_AGAIN_AFTER_MS;
    const decision = decideDatasetLabel({ localLabel: null, serverLabel, queueDepth });
    if (decision === 'wait_for_queue') {
      console.warn('[backgroundSync] Unlabelled local data with unsent work; label after the queue drains');
    }
    if (decision !== 'adopt') return;
    // Stored before it is published: if the write fails, memory holds no label that storage lacks.
    // After an abort during the write, the next call reads the stored label.
    await withDbTransaction((db) => writeAppState(db, DATASET_LABEL_KEY, serverLabel), 'dataset-label');
    if (!signal?.aborted) setCurrentDatasetLabel(serverLabel);
  } catch (error) {
    console.warn('[backgroundSync] Dataset label refresh skipped', error);
  }
}

async function fetchServerLabel(signal?: AbortSignal): Promise<string | null> {
  const answer = await runSyncRequestWithAuthRefresh(
    (token) =>
      apiClient.get('/sync/dataset', token ? { Authorization: `Bearer ${token}` } : undefined, {
        skipSessionInvalidation: true,
        suppressPermissionDenied: true,
        timeoutMs: REQUEST_TIMEOUT_MS,
        signal,
      }),
    signal,
  );
  const label = isRecord(answer) && isRecord(answer.dataset) ? answer.dataset.label : null;
  // A blank label, such as '  ', counts as none.
  return typeof label === 'string' ? label.trim() || null : null;
}
