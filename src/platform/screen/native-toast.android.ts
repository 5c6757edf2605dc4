import { Platform, ToastAndroid } from 'react-native';
import type { NativeToastOptions } from './native-toast';

export type { NativeToastOptions } from './native-toast';

const GRAVITY = { top: ToastAndroid.TOP, center: ToastAndroid.CENTER, bottom: ToastAndroid.BOTTOM };

export function showNativeToast(message: string, { duration, position = 'bottom' }: NativeToastOptions): boolean {
  console.log('[Toast] Attempting to show:', message, 'Platform:', Platform.OS);
  const shownFor = duration === 'long' ? ToastAndroid.LONG : ToastAndroid.SHORT;
  ToastAndroid.showWithGravity(message, shownFor, GRAVITY[position]);
  console.log('[Toast] Android toast shown successfully');
  return true;
}
