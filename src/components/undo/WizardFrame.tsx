/*
 * Draws the frame around each page of a wizard: subject, title, a thin progress bar, the page
 * itself and its footer. The close button and the overlay's dismissal share one path, which asks
 * first when `holds` has a sentence. A new `title` counts as a new page, because the heading and
 * the layout are keyed by it and mount again.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { FocusedHeading } from '@/components/base/FocusedHeading';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { Button, KIT_RADIUS } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { Overlay } from '@/components/overlays/Overlay';
import { PaymentSheetLayout } from '@/components/payments/PaymentSheetLayout';
import { ELEVATION } from '@/theme/elevation';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';

interface WizardFrameProps {
  title: string;
  /** What is being worked on. */
  subject: string;
  /** From 0 to 1. */
  progress?: number;
  footer?: ReactNode;
  children: ReactNode;
  /** What would be lost with it, as a sentence: it is asked for before the dialog closes. */
  holds?: string | false | null;
  /**
   * Called once closing is settled: at once when nothing is held, otherwise after the person has
   * agreed.
   */
  onClose(): void;
}

/** The whole screen of a phone, a dialog of one size in wider windows. A tap beside it loses no answers. */
export function WizardFrame({ title, subject, progress, footer, children, holds, onClose }: WizardFrameProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { top } = useSafeAreaInsets();
  // If the person chooses to stay, nothing is called and the page remains as it is.
  const close = async () => {
    if (!holds || (await askToDrop(holds))) onClose();
  };
  // The bar's width is the share in percent: 0.5 gives 50%, and a missing `progress` gives 0%.
  const header = (
    <>
      <View style={styles.header}>
        <View style={styles.titles}>
          <Hint>{subject}</Hint>
          <FocusedHeading key={title}>
            <AppText variant="lg" weight="bold" style={{ color: colors.neutralStrong }}>
              {title}
            </AppText>
          </FocusedHeading>
        </View>
        <Button
          variant="ghost"
          accessibilityLabel="Close"
          icon={<Icon name="close" size={22} color={colors.neutralStrong} />}
          onPress={() => void close()}
          style={styles.close}
        />
      </View>
      <View style={{ backgroundColor: colors.surfaceBorder }}>
        <View style={{ height: 2, width: `${(progress ?? 0) * 100}%`, backgroundColor: colors.primary }} />
      </View>
    </>
  );
  // State kept inside a page is lost when the title changes, as the keyed layout mounts its
  // children anew; what must last belongs above the frame. The top inset is added on phones, where
  // the panel reaches the edge of the screen.
  return (
    <Overlay
      onDismiss={() => void close()}
      label={subject}
      style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <View style={[styles.panel, isMobile ? { paddingTop: top } : styles.dialog, { backgroundColor: colors.surface }]}>
        <PaymentSheetLayout key={title} header={header} footer={footer} keyboardAvoiding showsVerticalScrollIndicator>
          {children}
        </PaymentSheetLayout>
      </View>
    </Overlay>
  );
}

/**
 * `dialog` follows `panel` in the style list and overrides its height: 92% of a backdrop 800 high
 * is 736, while one of 1000 stops at 780.
 */
const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center' },
  panel: { width: '100%', height: '100%', overflow: 'hidden' },
  dialog: { maxWidth: 560, height: '92%', maxHeight: 780, borderRadius: KIT_RADIUS.sheet, boxShadow: ELEVATION.dialog },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingVertical: 12,
    paddingLeft: 16,
    paddingRight: 8,
  },
  titles: { flex: 1 },
  close: { width: 44, paddingHorizontal: 0 },
});
