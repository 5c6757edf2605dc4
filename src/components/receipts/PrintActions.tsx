/*
 * Offers the ways to get a receipt out, in two sets of buttons. `DigitalReceiptActions` shares a
 * PDF or uses the system's print dialog and adds a hint on why; `PrintReceiptButton` prints the
 * slip directly and keeps the A4 page in a menu. The slip and the digital actions run in the
 * parent, which reports back through `isPrinting`, while the A4 job is run here by
 * `useDocumentPrint`.
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { type DocumentPrintJob, useDocumentPrint } from '@/components/documents';
import { AnchoredMenu, type AnchoredMenuItem, Button, KIT_RADIUS } from '@/components/kit';
import { getPlatformPrintCapabilities } from '@/lib/printing/capabilities';
import {
  digitalReceiptPrimaryLabel,
  digitalReceiptSecondaryLabel,
  isSafariBrowser,
} from '@/lib/receipts/digital-delivery';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Only `onPrint` is required. In the digital set, a missing `onSharePdf` or `onAirPrint` leaves
 * out its button instead of showing it disabled.
 */
export interface PrintActionProps {
  onPrint: () => void;
  onSharePdf?: () => void;
  onAirPrint?: () => void;
  isPrinting?: boolean;
  /** No receipt printer can be reached from here. */
  digitalReceiptMode?: boolean;
}

/**
 * The spinner takes the place of the icon and is hidden from screen readers, because the title of
 * the button already tells the state.
 */
function Glyph({ name, isBusy }: { name: IconName; isBusy?: boolean }) {
  const colors = useThemeColor();
  return isBusy ? (
    <ActivityIndicator aria-hidden size="small" color={colors.primary} />
  ) : (
    <Icon name={name} size={20} color={colors.neutralStrong} />
  );
}

const SAFARI_HINT =
  'Thermal USB/Bluetooth printers are not available in Safari on iPhone. Use Share PDF or AirPrint, or the desktop / Android app for XPrinter.';

export function DigitalReceiptActions({ onSharePdf, onAirPrint, isPrinting }: PrintActionProps) {
  const colors = useThemeColor();
  // `isPrinting` disables either button made here, but the spinner shows only where `isBusy` is
  // passed, which is the share button.
  const button = (title: string, onPress: () => void, glyph: IconName, isBusy?: boolean) => (
    <Button
      variant="secondary"
      title={title}
      icon={<Glyph name={glyph} isBusy={isBusy} />}
      disabled={isPrinting}
      onPress={onPress}
      style={styles.grows}
    />
  );
  return (
    <>
      <View style={styles.row}>
        {onSharePdf
          ? button(isPrinting ? 'Preparing…' : digitalReceiptPrimaryLabel(), onSharePdf, 'share-outline', isPrinting)
          : null}
        {onAirPrint ? button(digitalReceiptSecondaryLabel(), onAirPrint, 'print-outline') : null}
      </View>
      <Text style={[styles.hint, { color: colors.neutral }]}>
        {isSafariBrowser() ? SAFARI_HINT : getPlatformPrintCapabilities().notices.join(' ')}
      </Text>
    </>
  );
}

/** The slip with one press, the A4 page behind the chevron. */
export function PrintReceiptButton({ onPrint, isPrinting, a4 }: PrintActionProps & { a4: DocumentPrintJob }) {
  const colors = useThemeColor();
  // This hook has a busy state of its own, apart from the parent's `isPrinting`.
  const page = useDocumentPrint('report', a4);
  // Either job blocks the main button and the menu alike, so a slip and an A4 page can't be
  // started over each other from here.
  const isBusy = isPrinting || page.busy;
  // `print` and `savePdf` are started without waiting for them; their progress comes back through
  // `page.busy`.
  const items: AnchoredMenuItem[] = [
    { key: 'a4', label: 'Print A4 receipt', icon: 'document-text-outline', onPress: () => void page.print() },
    { key: 'pdf', label: 'Save A4 as PDF', icon: 'download-outline', onPress: () => void page.savePdf() },
  ];
  // The A4 text shows only while no slip is printing: with both under way, the title reads
  // 'Printing...'.
  const idleTitle = page.busy ? 'Preparing A4…' : 'Print Receipt';
  // Two controls drawn as one split button. The menu opens upwards, and `runSingleItemDirectly` is
  // off, so the chevron is there to open a menu and not to start a job.
  return (
    <View style={styles.split}>
      <Button
        variant="secondary"
        title={isPrinting ? 'Printing...' : idleTitle}
        icon={<Glyph name="print-outline" isBusy={isBusy} />}
        disabled={isBusy}
        onPress={onPrint}
        style={[styles.grows, styles.main]}
      />
      <AnchoredMenu items={items} placement="above" disabled={isBusy} runSingleItemDirectly={false}>
        {({ triggerRef, open, onPress }) => (
          <Pressable
            ref={triggerRef}
            role="button"
            accessibilityLabel="More print options"
            accessibilityState={{ expanded: open, disabled: isBusy }}
            disabled={isBusy}
            onPress={onPress}
            style={({ pressed }) => [
              styles.chevron,
              { backgroundColor: colors.backgroundSoft, borderColor: colors.surfaceBorder },
              pressed && { opacity: OPACITY.pressed },
              isBusy && { opacity: OPACITY.disabled },
            ]}
          >
            <Glyph name={open ? 'chevron-up' : 'chevron-down'} />
          </Pressable>
        )}
      </AnchoredMenu>
    </View>
  );
}

/**
 * `main` loses its right corners and `chevron` its left border, so the halves meet without a gap
 * or a double line. `grows` gives the spare width to the main half, while the chevron keeps its
 * 48.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  split: { flexDirection: 'row' },
  grows: { flex: 1 },
  main: { borderTopRightRadius: 0, borderBottomRightRadius: 0 },
  chevron: {
    flexGrow: 0,
    alignItems: 'center',
    justifyContent: 'center',
    width: 48,
    minHeight: 44,
    borderWidth: 1,
    borderLeftWidth: 0,
    borderTopRightRadius: KIT_RADIUS.control,
    borderBottomRightRadius: KIT_RADIUS.control,
  },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '400', textAlign: 'center' },
});
