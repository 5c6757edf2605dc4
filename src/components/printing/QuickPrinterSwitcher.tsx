/*
 * Lists the configured printers in a sheet and makes the tapped one the default, connecting it
 * where needed. The printer hook owns the list, the default and the connections; the only state
 * here is which row is switching. A tap goes through `choose`, which closes the sheet once the
 * switch succeeds and leaves it open when it fails. Adding a printer and changing its settings are
 * handed to the caller.
 */
import { useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Button, Card, EmptyState, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import type { PrinterRecord } from '@/lib/printing/printer';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { ConnectionLine, IconTile, Label, layout, PRINTER_ICONS, SheetHead } from './parts';
import { usePrinter } from './use-printer';

interface QuickPrinterSwitcherProps {
  visible: boolean;
  onClose: () => void;
  /**
   * Without it the rows have no settings button. The default printer's row never has one, as its
   * tick stands in that place.
   */
  onConfigurePrinter?: (printer: PrinterRecord) => void;
  onAddPrinter?: () => void;
}

/** Chooses the till's printer without leaving the sale. */
export function QuickPrinterSwitcher({
  visible,
  onClose,
  onConfigurePrinter,
  onAddPrinter,
}: QuickPrinterSwitcherProps) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  const { printers, defaultPrinter, isConnected, connect, setDefaultPrinter } = usePrinter();
  // The printer whose switch is under way, or null. Its row is disabled and shows a spinner, which
  // is checked before the tick because the row can become the default before its connection is
  // ready.
  const [switchingId, setSwitchingId] = useState<string | null>(null);

  const choose = ({ id, type }: PrinterRecord) => {
    // The current default just closes the sheet; no connection is tried.
    if (id === defaultPrinter?.id) return onClose();
    setSwitchingId(id);
    // The default is set before connecting, so a failed connection doesn't undo the choice. A
    // printer that is already connected, or of type 'device', skips `connect`. A rejection from
    // either step is logged and keeps the sheet open, and `finally` frees the row in both cases.
    setDefaultPrinter(id)
      .then(() => isConnected(id) || type === 'device' || connect(id))
      .then(onClose, (error) => console.error('[QuickPrinterSwitcher] Error switching printer:', error))
      .finally(() => setSwitchingId(null));
  };

  // The choice and the settings button sit side by side rather than nested, so pressing one
  // doesn't trigger the other.
  const row = (printer: PrinterRecord) => {
    const { id, name } = printer;
    const isDefault = id === defaultPrinter?.id;
    return (
      <Card key={id} selected={isDefault} padded={false} style={styles.row}>
        <Pressable
          role="button"
          accessibilityState={{ selected: isDefault }}
          disabled={switchingId === id}
          onPress={() => choose(printer)}
          style={[layout.row, styles.choice]}
        >
          <IconTile
            icon={PRINTER_ICONS[printer.type]}
            {...(isDefault && { color: colors.primaryOnSurface, background: colors.primary })}
          />
          <View style={layout.fill}>
            <Label color={isDefault ? colors.primary : undefined}>{name}</Label>
            <ConnectionLine isConnected={isConnected(id)} facts={[printer.paperSize]} />
          </View>
        </Pressable>
        <View style={styles.end}>
          {switchingId === id ? (
            <ActivityIndicator color={colors.primary} />
          ) : isDefault ? (
            <Icon name="checkmark-circle" size={22} color={colors.primary} />
          ) : onConfigurePrinter ? (
            <IconButton
              icon="settings-outline"
              label={`Settings of ${name}`}
              onPress={() => onConfigurePrinter(printer)}
            />
          ) : null}
        </View>
      </Card>
    );
  };

  return (
    <Sheet visible={visible} onClose={onClose} style={[layout.stack, !isMobile && styles.dialog]}>
      <SheetHead title="Select Printer" onClose={onClose} />
      {printers.length ? (
        <ScrollView keyboardShouldPersistTaps="handled" style={styles.list} contentContainerStyle={layout.list}>
          {printers.map(row)}
        </ScrollView>
      ) : (
        <EmptyState icon="print-outline" title="No printers configured" />
      )}
      <Button
        title="Add New Printer"
        variant={printers.length ? 'secondary' : 'primary'}
        onPress={() => {
          // Closes first, so that whatever the caller opens for adding doesn't compete with this
          // sheet. Without a handler the button only closes.
          onClose();
          onAddPrinter?.();
        }}
      />
    </Sheet>
  );
}

/**
 * The list stops growing at 300 and scrolls, which keeps the add button in reach. The fixed width
 * of `end` gives names the same room whether a spinner, a tick, a button or nothing stands there.
 */
const styles = StyleSheet.create({
  dialog: { maxWidth: 360 },
  list: { maxHeight: 300, flexGrow: 0 },
  row: { flexDirection: 'row', alignItems: 'center' },
  choice: { flex: 1, padding: 12, outlineOffset: -3 },
  end: { width: TOUCH_TARGET, alignItems: 'center' },
});
