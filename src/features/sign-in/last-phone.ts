import { keyValueStore } from '@/platform/storage/key-value';

/** Goes with the data when the device is cleared. */
const KEY = 'pos:sign-in-phone';

/** The number that signed in here last: most tills have one cashier a day, who then only confirms it. */
export const readSignInPhone = (): Promise<string | null> => keyValueStore.getItem(KEY).catch(() => null);

export const rememberSignInPhone = (phone: string): Promise<void> => keyValueStore.setItem(KEY, phone).catch(() => {});
