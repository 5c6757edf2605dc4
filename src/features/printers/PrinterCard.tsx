/*
 * Shows one printer with its connection state and everything that can be done to it. The caller
 * owns the record and the connection flag; the card itself remembers only whether a test print is
 * running. Setup and settings go back to the caller, the drawer goes through the hook result
 * passed in, and the other changes go to the printer actions. The list of actions is built on each
 * render, and its order decides which become buttons.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Card, StatusBadge } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { ConnectionLine, Hint, IconTile, Label, layout, PRINTER_ICONS } from '@/components/printing/parts';
import { printTestPage } from '@/components/printing/test-print';
import type { useOpenCashDrawerAction } from '@/components/printing/use-open-cash-drawer';
import { WIFI_PRINTER_CONFIG } from '@/constants/printing';
import type { PrinterRecord } from '@/lib/printing/printer';
import { resolveBadgeColors } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { type OverflowAction, OverflowActionRow } from './OverflowActionRow';
import { askToRemove, makeDefault, toggleConnection } from './printer-actions';

interface PrinterCardProps {
  printer: PrinterRecord;
  isConnected: boolean;
  drawer: ReturnType<typeof useOpenCashDrawerAction>;
  onSetup: () => void;
  onSettings: () => void;
}

/** As long as a Bluetooth address. */
const SHOWN_ADDRESS = 17;

/**
 * The order of the checks matters. A wifi printer that has a `transport` skips the host and port
 * form and falls through to the later lines. A missing port, or 0, is shown as the default port.
 */
function placeOf({ type, address, port, metadata }: PrinterRecord): string {
  if (type === 'device') return 'Built-in Printer';
  if (type === 'wifi' && !metadata.transport) return `${address}:${port || WIFI_PRINTER_CONFIG.DEFAULT_PORT}`;
  // The browser makes up an id that is on no printer.
  if (metadata.transport === 'web-bluetooth') return 'Bluetooth';
  // Cuts long identifiers to 17 characters, so one of 36 loses its last 19, while an address such
  // as AA:BB:CC:DD:EE:FF fits whole.
  return address.slice(0, SHOWN_ADDRESS);
}

export function PrinterCard({ printer, isConnected, drawer, onSetup, onSettings }: PrinterCardProps) {
  const colors = useThemeColor();
  const [isTesting, setIsTesting] = useState(false);
  const { id, name, type, paperSize, scaleFactor = 1, isDefault } = printer;
  const isBuiltIn = type === 'device';
  const status = resolveBadgeColors(isConnected ? 'success' : 'warning', colors);

  // The busy flag goes up before the wait, which turns the Test button into a spinner and blocks a
  // second press until the print call has finished.
  const test = async () => {
    setIsTesting(true);
    await printTestPage(id);
    setIsTesting(false);
  };
  // Setup, Settings and Test are present for every printer, so with the row's default of three
  // they are the buttons and the conditional ones go to the menu. A built-in default printer
  // without a drawer to open has just these three and no menu. An entry whose condition fails is
  // `false` and is filtered out before the row gets the list.
  const actions: (OverflowAction | false)[] = [
    { id: 'setup', label: 'Setup', icon: 'construct-outline', onPress: onSetup },
    { id: 'settings', label: 'Settings', icon: 'options-outline', onPress: onSettings },
    { id: 'test', label: 'Test', icon: 'print-outline', busy: isTesting, onPress: test },
    drawer.canOpen && {
      id: 'drawer',
      label: 'Drawer',
      icon: 'cash-outline',
      busy: drawer.busy,
      onPress: () => drawer.openDrawer(id),
    },
    !isDefault && {
      id: 'default',
      label: 'Set Default',
      icon: 'star-outline',
      tone: 'warning',
      onPress: () => makeDefault(printer),
    },
    !isBuiltIn && {
      id: 'remove',
      label: 'Remove',
      icon: 'trash-outline',
      tone: 'danger',
      onPress: () => askToRemove(printer),
    },
  ];

  return (
    <Card style={layout.stack}>
      <View style={layout.row}>
        <IconTile icon={PRINTER_ICONS[type]} color={status.foreground} background={status.background} />
        <View style={layout.fill}>
          <View style={layout.wrap}>
            <Label>{name}</Label>
            {isDefault ? <StatusBadge tone="primary" label="DEFAULT" /> : null}
          </View>
          <Hint>{placeOf(printer)}</Hint>
          <ConnectionLine
            isConnected={isConnected}
            facts={scaleFactor === 1 ? [paperSize] : [paperSize, `${scaleFactor.toFixed(1)}x`]}
          />
        </View>
        {isBuiltIn ? null : (
          <IconButton
            icon={isConnected ? 'link' : 'link-outline'}
            color={isConnected ? colors.success : colors.neutral}
            label={`${isConnected ? 'Disconnect' : 'Reconnect'} ${name}`}
            onPress={() => toggleConnection(printer)}
          />
        )}
      </View>
      {isConnected || isBuiltIn ? null : <Hint>Turn on the printer, then tap the link icon to connect.</Hint>}
      <OverflowActionRow
        actions={actions.filter((action) => action !== false)}
        menuTitle={name}
        moreAccessibilityLabel={`More actions for ${name}`}
      />
    </Card>
  );
}
