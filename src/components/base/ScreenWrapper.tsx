/*
 * Lays out a screen as a safe area around a keyboard-avoiding view, with either a scroll view or a
 * plain view for the content. The sides are cleared by the safe area, the top by padding on it,
 * and the bottom by padding inside the content, so that scrolled content can still pass beneath
 * the bar.
 */
import type { ReactNode } from 'react';
import { KeyboardAvoidingView, ScrollView, type ScrollViewProps, StyleSheet, View, type ViewProps } from 'react-native';
import { TAB_SCREEN_LIST_PADDING_BOTTOM, useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { AppSafeAreaView } from './AppSafeAreaView';

/**
 * Top and bottom are left out because both are padded below; naming them here would add the space
 * twice.
 */
const EDGES = ['left', 'right'] as const;
const FOOTER_ROOM = 80;

interface ScreenWrapperProps extends Pick<ScrollViewProps, 'contentContainerStyle' | 'refreshControl'> {
  children?: ReactNode;
  scrollable?: boolean;
  hasFixedFooter?: boolean;
  includeTopSafeArea?: boolean;
  backgroundColor?: string;
  style?: ViewProps['style'];
}

/** A plain screen, clear of the device's edges and the tab bar. */
export function ScreenWrapper(props: ScreenWrapperProps) {
  // `refreshControl` has an effect only together with `scrollable`, as the plain view doesn't take
  // it.
  const { children, scrollable = false, includeTopSafeArea = true, contentContainerStyle, refreshControl } = props;
  const colors = useThemeColor();
  const top = useResolvedTopSafeInset();
  // A plain screen gets 24, or 80 + 24 = 104 with a fixed footer. The footer itself is not
  // measured: a higher one would cover the end of the content.
  const extra = (props.hasFixedFooter ? FOOTER_ROOM : 0) + (scrollable ? TAB_SCREEN_LIST_PADDING_BOTTOM : 24);
  // The caller's style comes second, so a `paddingBottom` in it replaces the computed one.
  const content = [
    { paddingBottom: useTabBarSafePadding(extra, { includeTabBar: !scrollable }) },
    contentContainerStyle,
  ];
  const backgroundColor = props.backgroundColor ?? colors.backgroundSoft;
  return (
    <AppSafeAreaView
      edges={EDGES}
      style={[styles.fill, { backgroundColor }, includeTopSafeArea && { paddingTop: top }, props.style]}
    >
      <KeyboardAvoidingView behavior="height" style={styles.fill}>
        {scrollable ? (
          <ScrollView
            keyboardShouldPersistTaps="handled"
            tabIndex={0}
            style={styles.fill}
            showsVerticalScrollIndicator={false}
            refreshControl={refreshControl}
            contentContainerStyle={content}
          >
            {children}
          </ScrollView>
        ) : (
          <View style={[styles.fill, content]}>{children}</View>
        )}
      </KeyboardAvoidingView>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
