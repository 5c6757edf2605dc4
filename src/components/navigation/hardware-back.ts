import { BackHandler, Platform } from 'react-native';

/** The system's Back key, which only Android has. The handler says whether it took the press. */
export function subscribeWizardHardwareBack(
  handler: () => boolean,
  platform: string = Platform.OS,
): (() => void) | undefined {
  if (platform !== 'android') return undefined;
  const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
  return () => subscription.remove();
}
