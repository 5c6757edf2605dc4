/*
 * Shows filters over a dimmed backdrop, in a panel with a header, a scrolling body and a footer.
 * It keeps no state: the date control arrives ready-made in dates, other filters come as children,
 * and "Reset date" calls the reset it was given. The backdrop, the cross, Done and the overlay's
 * own dismissal all lead to the same onClose, so there is no separate way to cancel.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { touchSlop } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useFilterDockSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import type { FrameDates } from './date-controls';

/**
 * Sizes the cross and, through touchSlop, the area around it that still takes a press.
 */
const CLOSE_GLYPH = 24;

interface FiltersDockProps {
  /**
   * Without a section the date block isn't drawn; without a reset the footer's button stays in
   * place but is disabled.
   */
  dates: FrameDates;
  hint?: string;
  children?: ReactNode;
  onClose(): void;
}

/** The panel along the right edge. What is chosen in it holds at once. */
export function FiltersDock({ dates: { section, reset }, hint, children, onClose }: FiltersDockProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  // The safe paddings stand after the fixed ones in each style list, so they win where both set
  // the same property.
  const safe = useFilterDockSafePadding();
  const [strong, quiet, rule] = [
    { color: colors.neutralStrong },
    { color: colors.neutral },
    { borderColor: colors.surfaceBorder },
  ];
  // The backdrop is drawn before the panel, so the panel lies on top of it. Its tabIndex of -1
  // keeps it out of the tab order, where the cross and Done already close the panel. In the body,
  // "handled" lets a control take a press while the keyboard is open, instead of the first tap
  // only closing the keyboard.
  return (
    <Overlay onDismiss={onClose} label="Filters" style={styles.layer}>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        onPress={onClose}
        style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdropOverlay }]}
      />
      <View style={[styles.panel, !isMobile && styles.docked, safe.panel, { backgroundColor: colors.surface }]}>
        <View style={[styles.line, styles.header, rule, safe.header]}>
          <AppText role="heading" aria-level={2} variant="lg" weight="semiBold" style={strong}>
            Filters
          </AppText>
          <Pressable
            role="button"
            accessibilityLabel="Close filters"
            hitSlop={touchSlop(CLOSE_GLYPH)}
            onPress={onClose}
          >
            <Icon name="close" size={CLOSE_GLYPH} color={colors.neutral} />
          </Pressable>
        </View>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.body}>
          {section ? (
            <>
              <View style={styles.line}>
                <AppText weight="semiBold" style={strong}>
                  Date range
                </AppText>
                <AppText variant="sm" style={quiet}>
                  {section.value}
                </AppText>
              </View>
              {section.control}
            </>
          ) : null}
          {hint ? (
            <AppText variant="sm" style={quiet}>
              {hint}
            </AppText>
          ) : null}
          {children}
        </ScrollView>
        <View style={[styles.line, styles.footer, rule, safe.footer]}>
          <Button
            variant="secondary"
            title="Reset date"
            disabled={!reset}
            onPress={() => reset?.()}
            style={styles.grows}
          />
          <Button title="Done" accessibilityLabel="Done editing filters" onPress={onClose} style={styles.grows} />
        </View>
      </View>
    </Overlay>
  );
}

/**
 * A phone gets the full-width panel; elsewhere docked overrides that with 360, and its cap of 92%
 * takes over in a layer narrower than about 391 (360 / 0.92). Lines wrap, so with large text a
 * footer button can move to a second row.
 */
const styles = StyleSheet.create({
  layer: { alignItems: 'flex-end' },
  panel: { flex: 1, width: '100%' },
  docked: { width: 360, maxWidth: '92%', boxShadow: ELEVATION.dialog },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  header: { paddingHorizontal: 16, paddingBottom: 16, borderBottomWidth: 1 },
  body: { gap: 12, padding: 16 },
  footer: { paddingHorizontal: 16, paddingTop: 12, borderTopWidth: 1 },
  grows: { flexGrow: 1 },
});
