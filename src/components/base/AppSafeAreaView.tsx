import { createContext, type ReactNode, use } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { SafeAreaView, useSafeAreaInsets } from 'react-native-safe-area-context';
import { bottomSafePadding, type SafeAreaEdge, SCREEN_SAFE_AREA_EDGES, topSafePadding } from '@/theme/safe-area';

/** True below a bar that keeps clear of the window's top by itself. */
export const TopClearedContext = createContext(false);

interface AppSafeAreaViewProps {
  edges?: readonly SafeAreaEdge[];
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  mode?: 'padding' | 'margin';
}

/** The container of every screen: the platform clears the sides, our own rule the top and the bottom. */
export function AppSafeAreaView({ edges = SCREEN_SAFE_AREA_EDGES, style, children, mode }: AppSafeAreaViewProps) {
  const insets = useSafeAreaInsets();
  const isTopCleared = use(TopClearedContext);
  return (
    <SafeAreaView
      edges={edges.filter((edge) => edge === 'left' || edge === 'right')}
      mode={mode}
      style={[
        edges.includes('top') && !isTopCleared && { paddingTop: topSafePadding(insets.top) },
        edges.includes('bottom') && { paddingBottom: bottomSafePadding(insets.bottom) },
        style,
      ]}
    >
      {children}
    </SafeAreaView>
  );
}
