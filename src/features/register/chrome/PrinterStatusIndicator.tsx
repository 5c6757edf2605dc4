/*
 * A header button that shows the till printer's state as an icon, a coloured dot and a count of
 * waiting receipts. What a tap does depends on that state: set up, reconnect, switch printers,
 * confirm the connection or open the settings. A long press leads to the settings in each state.
 * The switcher opens from a tap or after a failed reconnect, when there is more than one printer.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '@/components/kit/IconButton';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { QuickPrinterSwitcher } from '@/components/printing/QuickPrinterSwitcher';
import { reconnectPrinter } from '@/components/printing/use-printer';
import type { PrinterRecord } from '@/lib/printing/printer';
import { requestPrinterSetup } from '@/services/documents/printer-setup';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { CountMark } from '../CountMark';
import { useHeaderLook } from './header-look';
import { LONG_AT_TOP, receiptCount, useTillPrinter } from './printer-state';

const openSettings = () => router.push('/printer-settings');

/** A phone without a printer leaves the room to the search. */
export function PrinterStatusIndicator() {
  const colors = useThemeColor();
  const look = useHeaderLook();
  const { isMobile } = useResponsive();
  const { printer, connected, waiting, hasOthers } = useTillPrinter();
  const [isConnecting, setIsConnecting] = useState(false);
  const [isSwitching, setIsSwitching] = useState(false);
  if (!printer && isMobile) return null;

  // Takes the printer as an argument because press has already ruled out null. The count it tells
  // of is the one from the render in which the button was tapped.
  function reconnect(known: PrinterRecord) {
    setIsConnecting(true);
    reconnectPrinter(known)
      .then((isBack) => {
        // With receipts waiting, the toast says that they are printing now. The plain success
        // message is for an empty queue.
        if (isBack && waiting > 0)
          return showInfoToast(`Connected — printing ${receiptCount(waiting, 'queued ')}…`, LONG_AT_TOP);
        if (isBack) return showSuccessToast('Printer connected!');
        showWarningToast('Could not connect. Long press for settings', LONG_AT_TOP);
        // A printer that doesn't answer brings up the others, if there are any. An error that is
        // thrown only gets the toast.
        setIsSwitching(hasOthers);
      })
      .catch((error) => {
        console.error('[PrinterIndicator] Manual reconnect failed:', error);
        showWarningToast('Connection failed. Long press for settings', LONG_AT_TOP);
      })
      .finally(() => setIsConnecting(false));
  }

  // The order of the checks makes the choice: no printer, then no connection, then an empty queue,
  // and what is left is a connected printer with receipts waiting. The later branches rely on the
  // earlier ones having returned.
  function press() {
    if (!printer) return openSettings();
    // A tap during a running attempt does nothing, so two attempts from this button don't overlap.
    if (!connected) return isConnecting || reconnect(printer);
    if (waiting === 0 && hasOthers) return setIsSwitching(true);
    if (waiting === 0) return showSuccessToast(printer.name ? `Connected to ${printer.name}` : 'Printer connected');
    openSettings();
    showInfoToast(`${receiptCount(waiting)} waiting — opening printer settings`);
  }

  // Connecting goes before both other states, so the label tells of a running attempt and not of
  // the state before it.
  const state = isConnecting ? 'connecting' : connected ? 'connected' : 'not connected';
  return (
    <>
      <IconButton
        label={printer ? `Printer: ${printer.name}, ${state}` : 'Set up a printer'}
        icon={isConnecting ? 'sync' : connected ? 'print' : 'print-outline'}
        onPress={press}
        onLongPress={openSettings}
        {...look.button}
      >
        {printer ? (
          <View style={[styles.dot, { backgroundColor: connected ? colors.brandGreen : colors.warning }]} />
        ) : null}
        <CountMark count={waiting} />
      </IconButton>
      {isSwitching ? (
        <QuickPrinterSwitcher
          visible
          onClose={() => setIsSwitching(false)}
          onAddPrinter={() => requestPrinterSetup()}
          onConfigurePrinter={() => {
            // Closed before the page changes, so that the switcher is not still open on the way
            // back.
            setIsSwitching(false);
            openSettings();
          }}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  dot: { position: 'absolute', right: 5, bottom: 5, width: 8, height: 8, borderRadius: 4 },
});
