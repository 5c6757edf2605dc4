import { useSyncExternalStore } from 'react';
import { type SyncHealthState, syncEvents } from '@/stores/sync-events';

let latest = syncEvents.getState();

function subscribe(redraw: () => void): () => void {
  return syncEvents.subscribeHealth((state) => {
    latest = state;
    redraw();
  });
}

/** How this device's sync is doing; the component redraws at every change. */
export function useSyncHealth(): SyncHealthState {
  return useSyncExternalStore(subscribe, () => latest);
}
