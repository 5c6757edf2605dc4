import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { useThemeColor } from '@/theme/theme-store';
import { withInFront } from './InFront';

interface ScreenStackProps {
  /** The browser's title for a route. Naming the screens as children would warn of each whose file is still to come. */
  titleOf?(routeName: string): string | undefined;
  children?: ReactNode;
}

/** A group's screens, each with a header of its own. The ground behind them is the theme's, also while one comes. */
export function ScreenStack({ titleOf, children }: ScreenStackProps) {
  const { backgroundSoft } = useThemeColor();
  return (
    <Stack
      screenLayout={withInFront}
      screenOptions={({ route }) => ({
        title: titleOf?.(route.name),
        headerShown: false,
        contentStyle: { backgroundColor: backgroundSoft },
      })}
    >
      {children}
    </Stack>
  );
}
