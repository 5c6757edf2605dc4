/*
 * Draws a titled panel over a backdrop while it is mounted. The backdrop, the Close button and the
 * overlay's own dismissal share one handler, which asks first when something would be lost and
 * then calls the caller's close. The window and the keyboard set the greatest height; `fill`
 * decides whether the panel takes all of it or just stays below it.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { Overlay } from '@/components/overlays/Overlay';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { ELEVATION } from '@/theme/elevation';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { WorkbenchButton } from './WorkbenchButton';

interface IntakeDialogProps {
  title: string;
  onClose: () => void;
  /** What would be lost with it, as a sentence: it is asked for before the dialog closes. */
  holds?: string | false;
  children?: ReactNode;
  /** As high as the window allows; what is in it scrolls by itself. */
  fill?: boolean;
}

/** Shown while it is mounted. */
export function IntakeDialog({ title, onClose: close, holds, children, fill = false }: IntakeDialogProps) {
  // With nothing in `holds` the dialog closes at once. Otherwise the close waits for the answer,
  // and a refusal leaves everything as it is.
  const onClose = async () => {
    if (!holds || (await askToDrop(holds))) close();
  };
  const colors = useThemeColor();
  const { width, height } = useWindowDimensions();
  // A dialog that doesn't fill keeps the roomy spacing in any window. A filled one is compact at
  // 1000 by 759 and roomy at 1000 by 760.
  const isCompact = fill && (width < 600 || height < 760);
  const room = isCompact ? 12 : 20;
  // Nine tenths of what the keyboard leaves free: a window 800 high with 300 covered gives (800 -
  // 300) * 0.9 = 450.
  const most = (height - useKeyboardCover()) * 0.9;
  return (
    <Overlay onDismiss={onClose} label={title} style={styles.layer}>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        onPress={onClose}
        style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdropOverlay }]}
      />
      <View
        style={[
          styles.panel,
          { backgroundColor: colors.surface, padding: room, gap: isCompact ? 8 : 16 },
          fill ? { height: most } : { maxHeight: most },
        ]}
      >
        <View style={styles.head}>
          <Text
            role="heading"
            aria-level={2}
            style={[styles.title, { color: colors.neutralStrong, fontSize: isCompact ? 18 : 22 }]}
          >
            {title}
          </Text>
          <WorkbenchButton variant="ghost" title="Close" onPress={onClose} />
        </View>
        {fill ? (
          <View style={styles.fill}>{children}</View>
        ) : (
          <ScrollView
            keyboardShouldPersistTaps="handled"
            style={styles.body}
            contentContainerStyle={styles.scrolled}
            tabIndex={-1}
          >
            {children}
          </ScrollView>
        )}
      </View>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  layer: { alignItems: 'center', justifyContent: 'center' },
  panel: { width: '100%', maxWidth: 720, borderRadius: KIT_RADIUS.sheet, boxShadow: ELEVATION.dialog },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, fontWeight: '700' },
  fill: { flex: 1, minHeight: 0 },
  // Room for the ring around a focus, which a scrolling area would cut.
  body: { flexGrow: 0, flexShrink: 1, margin: -4 },
  scrolled: { padding: 4, gap: 12 },
});
