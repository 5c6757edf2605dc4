/*
 * Gives the index, purchases and store/[id] screens one shared cart and order list. The provider
 * wraps the Stack, so going from one screen to another leaves its state in place, while unmounting
 * this layout drops it.
 */
import { Stack } from 'expo-router';
import { withInFront } from '@/components/navigation/InFront';
import { useThemeColor } from '@/theme/theme-store';
import { SourcingMockProvider } from './SourcingMockProvider';

export function SourcingLayout() {
  const { backgroundSoft } = useThemeColor();
  return (
    <SourcingMockProvider>
      <Stack
        screenLayout={withInFront}
        screenOptions={{ headerShown: false, animation: 'fade', contentStyle: { backgroundColor: backgroundSoft } }}
      >
        <Stack.Screen name="index" options={{ title: 'Sourcing' }} />
        <Stack.Screen name="purchases" options={{ title: 'Purchases' }} />
        <Stack.Screen name="store/[id]" options={{ title: 'Seller' }} />
      </Stack>
    </SourcingMockProvider>
  );
}
