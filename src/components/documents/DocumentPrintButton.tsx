/*
 * Draws a split button: the wide part prints to the document's current target, and the narrow part
 * opens a menu with the other target, the PDF and the printer settings. `useDocumentPrint` decides
 * the targets and does the work, and its `busy` turns off both parts at once. The component keeps
 * no state of its own.
 */
import { useRouter } from 'expo-router';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { AnchoredMenu, type AnchoredMenuItem, Button, type ButtonVariant, resolveButtonColors } from '@/components/kit';
import type { DocumentKind, DocumentPrintTarget } from '@/lib/documents/kinds';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { DocumentPrintJob } from './print-document';
import { useDocumentPrint } from './use-document-print';

/**
 * Gives the label and icon of each target, for the main button as well as for the menu. The
 * `satisfies` makes a new target fail to compile until it has an entry here.
 */
const TARGETS = {
  a4: { label: 'Print A4', icon: 'document-text-outline' },
  receipt: { label: 'Print receipt', icon: 'receipt-outline' },
} as const satisfies Record<DocumentPrintTarget, Partial<AnchoredMenuItem>>;

interface Props {
  kind: DocumentKind;
  job: DocumentPrintJob;
  /**
   * Replaces the target's label on the main button, though not "Printing…" while a job runs.
   */
  label?: string;
  variant?: ButtonVariant;
  fullWidth?: boolean;
  disabled?: boolean;
  /**
   * Placed after the PDF and before the separator. They share one list with the entries `other`,
   * `pdf`, `separator` and `settings`, so their keys should differ from these.
   */
  extraItems?: readonly AnchoredMenuItem[];
  style?: StyleProp<ViewStyle>;
}

/** Prints where this kind of document usually goes; the other ways are in its menu. */
export function DocumentPrintButton({
  kind,
  job,
  label,
  variant = 'outline',
  fullWidth,
  disabled,
  extraItems = [],
  style,
}: Props) {
  const router = useRouter();
  // The icons are given as elements and don't take the button's text colour by themselves.
  const color = resolveButtonColors(variant, useThemeColor()).text;
  const { busy, target, alternateTarget, print, savePdf } = useDocumentPrint(kind, job);
  const isOff = disabled || busy;
  // If the target is the receipt printer and A4 is the alternative, the first entry reads "Print
  // A4". Without an alternative the menu begins with the PDF.
  const items: AnchoredMenuItem[] = [
    ...(alternateTarget ? [{ key: 'other', ...TARGETS[alternateTarget], onPress: () => print(alternateTarget) }] : []),
    { key: 'pdf', label: 'Save as PDF', icon: 'download-outline', onPress: savePdf },
    ...extraItems,
    { key: 'separator', label: '', type: 'separator' },
    {
      key: 'settings',
      label: 'Printer settings…',
      icon: 'settings-outline',
      onPress: () => router.push('/printer-settings'),
    },
  ];
  return (
    <View style={[fullWidth && styles.fullWidth, style]}>
      <Button
        title={busy ? 'Printing…' : (label ?? TARGETS[target].label)}
        variant={variant}
        disabled={isOff}
        icon={<Icon name="print-outline" size={18} color={color} />}
        onPress={() => print()}
        style={styles.main}
      />
      <AnchoredMenu items={items} disabled={isOff} runSingleItemDirectly={false}>
        {({ triggerRef, open, onPress }) => (
          <Button
            ref={triggerRef}
            accessibilityLabel="More print options"
            variant={variant}
            disabled={isOff}
            icon={<Icon name={open ? 'chevron-up' : 'chevron-down'} size={16} color={color} />}
            onPress={onPress}
            style={styles.trigger}
          />
        )}
      </AnchoredMenu>
    </View>
  );
}

/**
 * The main button leaves a strip of `TOUCH_TARGET` free on its right, and the trigger is laid over
 * exactly that strip. Change both widths together, or they overlap or come apart. The inner
 * corners are square and the trigger has no left border, so the two look like one button.
 */
const styles = StyleSheet.create({
  fullWidth: { alignSelf: 'stretch' },
  // Not a row in which it grows: beside other buttons, Android would make that as wide as the page.
  main: { marginRight: TOUCH_TARGET, borderTopRightRadius: 0, borderBottomRightRadius: 0 },
  trigger: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: 0,
    width: TOUCH_TARGET,
    paddingHorizontal: 0,
    borderLeftWidth: 0,
    borderTopLeftRadius: 0,
    borderBottomLeftRadius: 0,
  },
});
