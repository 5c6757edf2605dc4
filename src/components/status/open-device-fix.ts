import { openQuickFixAssistant, useQuickFixStore } from '@/stores/quick-fix-store';

/** The fix that was held back, else the one that the device's message asks for. */
export function openDeviceFix(deviceUpdateMessage: string | null): void {
  const asked = deviceUpdateMessage?.includes('update') ? 'update_app' : 'repair_device';
  openQuickFixAssistant(useQuickFixStore.getState().pendingAutoKind ?? asked);
}
