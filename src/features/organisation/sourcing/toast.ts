/*
 * Shows a brief info toast; getState reads the store without a hook, so event handlers can call
 * it.
 */
import { useToastStore } from '@/components/overlays/toast';

const TOAST_MS = 2200;

export const showDeskToast = (message: string) => useToastStore.getState().show(message, 'info', TOAST_MS);
