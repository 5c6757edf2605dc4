import { keyValueStore } from '@/platform/storage/key-value';

/** Goes with the data when the device is cleared. */
const KEY = 'pos:store-code';

/** By which people took over this till last: the next one needn't type it. */
export const readLastStoreCode = (): Promise<string | null> => keyValueStore.getItem(KEY).catch(() => null);

export const rememberStoreCode = (code: string): Promise<void> => keyValueStore.setItem(KEY, code).catch(() => {});
