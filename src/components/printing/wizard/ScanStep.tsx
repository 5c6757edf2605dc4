/*
 * Looks for printers of one kind, lists them as they turn up and makes the tapped one the saved
 * default printer. The scan begins on mounting and is stopped on leaving. For Wi-Fi a typed
 * address is a second way in, and both ways run through the same waiting state. Success hands the
 * printer to the wizard, while a failure brings the list back.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { Banner, Button, TextField } from '@/components/kit';
import { networkFind, parseNetworkAddress } from '@/lib/printing/finds';
import type { DiscoveredPrinter, PrinterRecord } from '@/lib/printing/printer';
import { isElectron } from '@/platform/app/runtime';
import { type DiscoveryType, printerDiscovery } from '@/services/printing/printers/setup/discovery';
import { Label, layout, PRINTER_ICONS } from '../parts';
import { Choice } from './Choice';
import { CopyPrinterSupportDetailsButton } from './CopyPrinterSupportDetailsButton';
import { adoptAddress, adoptFind } from './connect-printer';
import { Working } from './Working';

interface ScanStepProps {
  type: DiscoveryType;
  onDone: (printer: PrinterRecord) => void;
  onBack: () => void;
}

const NOTHING_FOUND: Record<DiscoveryType, string> = {
  bluetooth: 'Turn on the printer and Bluetooth, and keep them close together.',
  wifi: 'Type the printer’s address below. Most printers print it when you hold FEED while turning them on.',
  device: 'This device has no built-in printer that Vesk POS can use.',
};

/**
 * A find with a system name counts as Bluetooth whatever its own type says. A desktop printer of
 * type 'usb' with such a name is thus listed in the Bluetooth scan, the one the wizard opens for
 * the desktop's printers.
 */
const belongsTo = (type: DiscoveryType, find: DiscoveredPrinter) =>
  (find.capabilities?.systemName ? 'bluetooth' : find.type) === type;

/** The list keeps its order while it grows: a row must not move from under a finger. */
function useFinds(type: DiscoveryType) {
  const [finds, setFinds] = useState<DiscoveredPrinter[]>([]);
  const [isScanning, setIsScanning] = useState(true);
  // The scanning flag drives the scan: setting it starts one, and the end of the scan clears it.
  // Searching again therefore needs no more than setting the flag, and the earlier finds stay in
  // the list.
  useEffect(() => {
    if (!isScanning) return;
    // Belongs to this one run, so a scan that ends after its cleanup cannot mark a newer one as
    // finished.
    let isShown = true;
    const note = (find: DiscoveredPrinter) => {
      if (!belongsTo(type, find)) return;
      setFinds((list) => {
        // A printer may be reported more than once. The same id with the same name returns the old
        // list, which spares a render; a new name replaces the entry in its place.
        const known = list.find(({ id }) => id === find.id);
        if (!known) return [...list, find];
        return known.name === find.name ? list : list.map((other) => (other === known ? find : other));
      });
    };
    void printerDiscovery.startDiscovery(note, { types: [type] }).then(() => isShown && setIsScanning(false));
    return () => {
      isShown = false;
      printerDiscovery.stopDiscovery();
    };
  }, [type, isScanning]);
  // Sorts a copy, since sorting in place would change the state. Likely printers come first, and
  // as the sort is stable, the order of arrival holds within both groups.
  return {
    finds: [...finds].sort((a, b) => Number(b.isPrinter) - Number(a.isPrinter)),
    isScanning,
    scanAgain: () => setIsScanning(true),
  };
}

export function ScanStep({ type, onDone, onBack }: ScanStepProps) {
  const { finds, isScanning, scanAgain } = useFinds(type);
  // Holds the name to show while connecting; null means that the list is shown.
  const [connecting, setConnecting] = useState<string | null>(null);
  const [address, setAddress] = useState('');
  const [error, setError] = useState<string>();

  // The work has already begun when its promise arrives here. A null needs no message, as the
  // adoption has shown its own alert.
  const follow = async (name: string, adoption: Promise<PrinterRecord | null>) => {
    setConnecting(name);
    const printer = await adoption;
    setConnecting(null);
    if (printer) onDone(printer);
  };
  const addByAddress = () => {
    // An address that cannot be read sets the error and goes no further; a readable one clears the
    // error of an earlier try.
    const place = parseNetworkAddress(address);
    setError(place ? undefined : 'Type an address such as 192.168.1.50.');
    if (place) void follow(place.address, adoptAddress(networkFind(place.address, place.port)));
  };

  // Comes after the hooks, so the finds and the typed address survive the wait and are there again
  // if connecting fails.
  if (connecting) return <Working>{`Connecting to ${connecting}…`}</Working>;
  return (
    <View style={layout.stack}>
      <Label>Choose your printer</Label>
      {finds.map((find) => (
        <Choice
          key={find.id}
          icon={PRINTER_ICONS[find.type]}
          label={find.name}
          description={find.isPrinter ? find.address : 'May not be a printer'}
          onPress={() => follow(find.name, adoptFind(find))}
        />
      ))}
      {isScanning ? <Working>Looking for printers…</Working> : null}
      {isScanning || finds.length ? null : (
        <Banner title="No printer found">
          {isElectron() && type === 'bluetooth'
            ? 'Add the printer in this computer’s settings first.'
            : NOTHING_FOUND[type]}
        </Banner>
      )}
      {type === 'wifi' ? (
        <>
          <TextField
            label="Printer address"
            placeholder="192.168.1.50"
            autoCapitalize="none"
            autoCorrect={false}
            value={address}
            error={error}
            onChangeText={setAddress}
            onSubmitEditing={addByAddress}
          />
          <Button title="Add this printer" onPress={addByAddress} />
        </>
      ) : null}
      <View style={layout.row}>
        <Button variant="secondary" title="Back" style={layout.grow} onPress={onBack} />
        <Button
          variant="secondary"
          title="Search again"
          style={layout.grow}
          disabled={isScanning}
          onPress={scanAgain}
        />
      </View>
      <CopyPrinterSupportDetailsButton variant="compact" />
    </View>
  );
}
