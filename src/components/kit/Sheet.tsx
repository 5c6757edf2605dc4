/*
 * Lays a panel over a backdrop while `visible` is set, and draws nothing otherwise. Window height,
 * keyboard cover and safe area go into `sheetHeights`, whose limits apply when the body scrolls;
 * the ScrollView then reports its content's height into state, and the next render sizes the body
 * by it. A sheet that doesn't scroll is limited at its panel alone. The overlay's dismissal and a
 * press on the backdrop both call `onClose`, and the owner must then clear `visible`, since no
 * open state is kept here.
 */
import { type ReactNode, useState } from 'react';
import { ScrollView, type StyleProp, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import { useIsKeyboardOpen, useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { ELEVATION } from '@/theme/elevation';
import { FOCUS_ROOM } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { isTight, pageHeight, sheetHeights } from './sheet-geometry';

export interface SheetProps {
  /**
   * While false the children are not rendered either, so state held inside them is lost with each
   * closing.
   */
  visible: boolean;
  onClose: () => void;
  title?: string;
  /** Spoken in place of the title, for a sheet that draws its own head. */
  label?: string;
  children?: ReactNode;
  /**
   * Comes last on the panel, so it can override the height limit and the bottom padding.
   */
  style?: StyleProp<ViewStyle>;
  /** The body scrolls and stays clear of the on-screen keyboard. */
  scroll?: boolean;
  /** Stays in view below a body that scrolls. */
  footer?: ReactNode;
  closeOnBrowserBack?: boolean;
  /** It belongs to the lock itself, and opens over it. */
  overLock?: boolean;
}

/** A short form or question: along the bottom edge on phones, a dialog in the middle of wider windows. */
export function Sheet({
  visible,
  onClose,
  title,
  label = title,
  children,
  style,
  scroll = false,
  footer,
  closeOnBrowserBack,
  overLock,
}: SheetProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const window = useWindowDimensions();
  const insets = useSafeAreaInsets();
  const lift = useKeyboardCover();
  // Without a keyboard, what is left above the sheet closes it.
  const isFull = useIsKeyboardOpen() && isTight(window.height, lift);
  // Zero stands for not yet measured, when only `maxHeight` holds the body. The state outlives a
  // closing as long as the parent keeps the sheet mounted, so it opens again at its last height.
  const [contentHeight, setContentHeight] = useState(0);
  // Has to stay below the hooks: returning above them would change their number whenever `visible`
  // flips.
  if (!visible) return null;

  // An empty title counts as none, just as in the render below, so no room is reckoned for a
  // heading that isn't drawn.
  const heights = sheetHeights({
    windowHeight: window.height,
    lift,
    bottomInset: insets.bottom,
    isMobile,
    hasTitle: Boolean(title),
  });
  // Without `scroll` the panel may take 80% of the page height, 640 of 800 for instance, or all of
  // its parent when the open keyboard leaves little room. The backdrop is out of the Tab order but
  // can still be pressed.
  return (
    <Overlay
      onDismiss={onClose}
      label={label}
      closeOnBrowserBack={closeOnBrowserBack}
      overLock={overLock}
      style={isMobile ? [styles.atBottom, { paddingTop: insets.top }] : styles.centred}
    >
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        onPress={onClose}
        style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
      />
      <View
        style={[
          styles.panel,
          isMobile ? styles.phonePanel : styles.dialogPanel,
          {
            backgroundColor: colors.surface,
            maxHeight: scroll ? heights.sheet : isFull ? '100%' : pageHeight(window.height) * 0.8,
            paddingBottom: 20 + insets.bottom,
          },
          style,
        ]}
      >
        {title ? (
          <Text role="heading" aria-level={2} style={[styles.title, { color: colors.neutralStrong }]}>
            {title}
          </Text>
        ) : null}
        {scroll ? (
          <ScrollView
            bounces={false}
            nestedScrollEnabled
            keyboardShouldPersistTaps="handled"
            onContentSizeChange={(_, height) => {
              // Rounded up, so that a fraction of a pixel doesn't leave the body shorter than its
              // content: 312.4 becomes 313. Under a limit of 400 the body is then 313 high, while
              // content of 500 stops at 400 and scrolls.
              const measured = Math.ceil(height);
              // A report of zero keeps the last measure.
              if (measured > 0) setContentHeight(measured);
            }}
            style={[
              styles.body,
              contentHeight ? { height: Math.min(contentHeight, heights.body) } : { maxHeight: heights.body },
            ]}
            contentContainerStyle={styles.bodyContent}
          >
            {children}
          </ScrollView>
        ) : (
          children
        )}
        {footer}
      </View>
    </Overlay>
  );
}

/**
 * The body's negative margin and its content's equal padding cancel out. The content stays in line
 * with the title, and a focus ring at its edge has room before the ScrollView clips it.
 */
const styles = StyleSheet.create({
  atBottom: { justifyContent: 'flex-end' },
  centred: { justifyContent: 'center', alignItems: 'center' },
  backdrop: StyleSheet.absoluteFill,
  // The keyboard may leave less than it would take.
  panel: { flexShrink: 1, width: '100%', padding: 20 },
  phonePanel: {
    borderTopLeftRadius: KIT_RADIUS.sheet,
    borderTopRightRadius: KIT_RADIUS.sheet,
    boxShadow: ELEVATION.sheet,
  },
  dialogPanel: { maxWidth: 480, borderRadius: KIT_RADIUS.sheet, boxShadow: ELEVATION.dialog },
  body: { flexGrow: 0, flexShrink: 1, margin: -FOCUS_ROOM },
  bodyContent: { padding: FOCUS_ROOM },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700', marginBottom: 12 },
});
