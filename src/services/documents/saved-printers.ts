import { STORAGE_KEYS } from '@/constants/printing';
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
