import { STORAGE_KEYS } from '@/constants/printing';
import { hasReceiptDialog } from '@/lib/receipts/digital-delivery';
import { keyValueStore } from '@/platform/storage/key-value';

/** Whether this device has a receipt printer, without starting what drives it. */
export async function hasSavedThermalPrinter(): Promise<boolean> {
  try {
    const saved: unknown = JSON.parse((await keyValueStore.getItem(STORAGE_KEYS.PRINTERS)) ?? '[]');
    return Array.isArray(saved) && saved.length > 0;
  } catch {
    return false;
  }
}

/** Whether a receipt without a printer goes to the browser's dialog at once. All tabs go by it. */
export const isReceiptDialogChosen = async (): Promise<boolean> =>
  hasReceiptDialog() && (await keyValueStore.getItem(STORAGE_KEYS.RECEIPT_DIALOG)) !== null;

/** A device that can't keep it prints all the same, and asks again. */
export const chooseReceiptDialog = (): Promise<void> =>
  keyValueStore
    .setItem(STORAGE_KEYS.RECEIPT_DIALOG, 'chosen')
    .catch((error) => console.warn('[Printing] The choice of the print dialog was not kept', error));
