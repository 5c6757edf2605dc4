/*
 * Stacks the screens of this group, none with a header.
 */
import { Stack } from 'expo-router';

export default function OutletEntryLayout() {
  return <Stack screenOptions={{ headerShown: false }} />;
}
