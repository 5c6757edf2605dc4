/*
 * Lays out a form screen: a header, a body column of limited width and an optional footer that
 * stays below the body. The body either scrolls or fills the space, and body and footer together
 * can make way for the keyboard. The embedded form returns that content alone, while the full form
 * adds the safe area, the background and the header. Room for the floating tab bar is added once,
 * under whichever part comes last.
 */
import type { ReactNode } from 'react';
import {
  KeyboardAvoidingView,
  Platform,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Text } from '@/components/base/Text';
import { BackButton } from '@/components/navigation/BackButton';
import { FrameMenuButton, useIsInMenu } from '@/components/navigation/frame-menu';
import { useFloatingTabBarClearance } from '@/components/navigation/tab-bar-clearance';
import { FORM_SCREEN_DEFAULT_MAX_WIDTH } from '@/theme/kit-tokens';
import type { SafeAreaEdge } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

/**
 * Used by the scrolling body and the header, whose greatest width counts it twice; the two stay in
 * line only while they share it.
 */
const SIDE_SPACING = 16;
const TITLE_LINE = 34;
const END_SPACING = 32;

export interface FormScreenLayoutProps {
  children?: ReactNode;
  title?: string;
  subtitle?: string;
  /**
   * Either this or a title brings up the built-in header. With neither, the subtitle and
   * headerRight are not shown.
   */
  onBack?: () => void;
  /**
   * Limits the content column itself, without the spacing at its sides.
   */
  maxWidth?: number;
  /** Only body and footer, for use inside another screen or pane. */
  embedded?: boolean;
  /**
   * When false, the body has neither side padding nor end spacing, and contentContainerStyle has
   * no effect, since all three belong to the scroller.
   */
  scrollable?: boolean;
  keyboardAvoiding?: boolean;
  /** Stays in view below the body, typically the submit button. */
  footer?: ReactNode;
  /** Stands at the right of the built-in header. */
  headerRight?: ReactNode;
  /** Replaces the built-in header. */
  header?: ReactNode;
  /**
   * Used by the full screen only; an embedded form leaves the edges to what surrounds it.
   */
  safeAreaEdges?: readonly SafeAreaEdge[];
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
}

export function FormScreenLayout({
  children,
  title,
  subtitle,
  onBack,
  maxWidth = FORM_SCREEN_DEFAULT_MAX_WIDTH,
  embedded = false,
  scrollable = true,
  keyboardAvoiding = true,
  footer,
  headerRight,
  header,
  safeAreaEdges,
  style,
  contentStyle,
  contentContainerStyle,
}: FormScreenLayoutProps) {
  const colors = useThemeColor();
  // What floats over the page must not lie on its last button.
  const clearance = useFloatingTabBarClearance();
  // With a clearance of 80, a full screen without a footer ends in 32 + 80 = 112. With a footer
  // the body keeps 32 and the footer takes the 80; an embedded form adds no clearance to either.
  const end = { paddingBottom: END_SPACING + (embedded || footer ? 0 : clearance) };
  const column = <View style={[styles.column, { maxWidth }, contentStyle]}>{children}</View>;
  const body = scrollable ? (
    <ScrollView
      style={styles.fill}
      contentContainerStyle={[styles.scrollContent, end, contentContainerStyle]}
      keyboardShouldPersistTaps="handled"
    >
      {column}
    </ScrollView>
  ) : (
    <View style={styles.fill}>{column}</View>
  );
  // Android resizes the window for the keyboard itself: a second adjustment there makes the page jump.
  const foot = footer && !embedded ? <View style={{ paddingBottom: clearance }}>{footer}</View> : footer;
  // The footer lies inside the keyboard view with the body, so on iOS the submit button moves up
  // along with the fields.
  const content = keyboardAvoiding ? (
    <KeyboardAvoidingView style={styles.fill} behavior={Platform.OS === 'ios' ? 'padding' : undefined}>
      {body}
      {foot}
    </KeyboardAvoidingView>
  ) : (
    <>
      {body}
      {foot}
    </>
  );
  // Returns before the header is considered, so title, header and onBack do nothing in an embedded
  // form.
  if (embedded) return <View style={[styles.fill, style]}>{content}</View>;
  return (
    <AppSafeAreaView edges={safeAreaEdges} style={[styles.fill, { backgroundColor: colors.backgroundSoft }, style]}>
      {header ?? (title || onBack ? <FormHeader {...{ title, subtitle, onBack, headerRight, maxWidth }} /> : null)}
      {content}
    </AppSafeAreaView>
  );
}

/**
 * The width is required here because the layout has already filled in its default.
 */
type FormHeaderProps = Pick<FormScreenLayoutProps, 'title' | 'subtitle' | 'onBack' | 'headerRight'> & {
  maxWidth: number;
};

/**
 * The header's own padding lies within its width: for a column of 600 the limit is 632, which
 * leaves 600 for the texts and buttons.
 */
function FormHeader({ title, subtitle, onBack, headerRight, maxWidth }: FormHeaderProps) {
  const colors = useThemeColor();
  // Gives the boxes at both sides the height of one title line, 51 for text enlarged by 1.5. As
  // the row aligns to the top, their content centres on the first line even when the title wraps.
  const titleLine = TITLE_LINE * useTextEnlargement('xl');
  // Inside the menu the back button is left out, even when onBack is given.
  const isInMenu = useIsInMenu();
  return (
    // In line with the content column under it.
    <View style={[styles.header, { maxWidth: maxWidth + 2 * SIDE_SPACING }]}>
      {onBack && !isInMenu ? (
        <View style={[styles.back, { minHeight: titleLine }]}>
          <BackButton onPress={onBack} />
        </View>
      ) : null}
      <View style={styles.headerTexts}>
        {title ? (
          <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
            {title}
          </Text>
        ) : null}
        {subtitle ? <Text style={[styles.subtitle, { color: colors.neutral }]}>{subtitle}</Text> : null}
      </View>
      {headerRight ? <View style={[styles.back, { minHeight: titleLine }]}>{headerRight}</View> : null}
      <FrameMenuButton />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  column: { width: '100%', alignSelf: 'center' },
  scrollContent: { flexGrow: 1, paddingHorizontal: SIDE_SPACING },
  header: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    alignSelf: 'center',
    gap: 12,
    width: '100%',
    paddingHorizontal: SIDE_SPACING,
    paddingVertical: 12,
  },
  back: { justifyContent: 'center' },
  headerTexts: { flex: 1, gap: 4 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', lineHeight: TITLE_LINE },
  subtitle: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22 },
});
