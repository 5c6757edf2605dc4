import { Stack } from 'expo-router';
import type { ComponentProps, ReactNode } from 'react';
import { useThemeColor } from '@/theme/theme-store';
import { withInFront } from './InFront';

interface ScreenStackProps {
  /** The browser's title for a route. Naming the screens as children would warn of each whose file is still to come. */
  titleOf?(routeName: string): string | undefined;
  /** Around each screen, in place of `withInFront`, which it calls. */
  screenLayout?: ComponentProps<typeof Stack>['screenLayout'];
  children?: ReactNode;
}

/** A group's screens, each with a header of its own. The ground behind them is the theme's, also while one comes. */
export function ScreenStack({ titleOf, screenLayout = withInFront, children }: ScreenStackProps) {
  const { backgroundSoft } = useThemeColor();
  return (
    <Stack
      screenLayout={screenLayout}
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
