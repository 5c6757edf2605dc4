/*
 * Hands over to React Native and returns its promise unchanged.
 */
import { Linking } from 'react-native';

export function openAppSettingsPage(): Promise<void> {
  return Linking.openSettings();
}
