import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { useThemeColor } from '@/theme/theme-store';
import { withInFront } from './InFront';

/** A group's screens, each with a header of its own. The ground behind them is the theme's, also while one comes. */
export function ScreenStack({ children }: { children?: ReactNode }) {
  const { backgroundSoft } = useThemeColor();
  return (
    <Stack
      screenLayout={withInFront}
      screenOptions={{ headerShown: false, contentStyle: { backgroundColor: backgroundSoft } }}
    >
      {children}
    </Stack>
  );
}
