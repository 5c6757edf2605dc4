/*
 * Puts the auth pages in one shared stack; each name must match a route beside this layout.
 */
import { Stack } from 'expo-router';
import { ScreenStack } from '@/components/navigation/ScreenStack';

export default function AuthLayout() {
  return (
    <ScreenStack>
      <Stack.Screen name="welcome" />
      <Stack.Screen name="login" />
      <Stack.Screen name="signup" />
    </ScreenStack>
  );
}
