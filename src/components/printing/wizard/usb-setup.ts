/*
 * Steers the setup of a USB printer as a set of phases in a store. `detect` looks for candidates
 * and either connects the one clear choice or leaves the person at the list; `connect` and `pick`
 * pair a printer and hand it to `test`. `test` prints a page with the configuration at a given
 * index, so a caller moves on by calling it again with another index. The store, the detection
 * counter and the memory of an empty pick belong to one `createUsbSetup` call.
 */
import { createStore } from 'zustand';
import { delay } from '@/lib/dates/time';
import type { PrinterRecord } from '@/lib/printing/printer';
import { getUsbTestConfigs, USB_AUTO_CONFIGS, type UsbSource } from '@/lib/printing/usb';
import { messageOr } from '@/lib/values/error-message';
import { enhancedPrinterService as service } from '@/services/printing/printers';
import { recordPrinterDiag } from '@/services/printing/printers/diagnostics';
import {
  discoverUsbCandidates,
  type UsbCandidate,
  type UsbDiscoveryResult,
} from '@/services/printing/printers/setup/usb-candidates';

const CHECK_LINES = ['Checking this computer…', 'Looking for USB printers…'];
/**
 * Each line stays this long before the search begins, so two lines hold it back by 900 ms.
 */
const CHECK_LINE_MS = 450;

type Phase =
  | { phase: 'checking' | 'connecting'; line: string }
  | { phase: 'ports' | 'help'; error?: string }
  | {
      phase: 'testing';
      printer: PrinterRecord;
      source?: UsbSource;
      /**
       * Either `OWN_SETTINGS` or a place in the list that `getUsbTestConfigs` gives for `source`.
       * The source is missing for a printer that came from `pick`.
       */
      configIndex: number;
      isPrinting: boolean;
      error?: string;
    };

/**
 * Pairs by the route that the source allows. A raw queue needs its system name and a desktop
 * serial port its path; a candidate without them takes the browser's route. There an already
 * authorized port is tried first, and the port picker comes only if that gives nothing.
 */
async function pairCandidate({ source, label, systemName, path, vendorId, productId }: UsbCandidate) {
  const [{ profileId, paperSize, baudRate }] = getUsbTestConfigs(source);
  // The mark in the label is advice for the list and mustn't end up in the saved name: 'USB
  // Printer — Recommended' is saved as 'USB Printer'.
  const options = { name: label.replace(/\s*—\s*recommended/i, '').trim(), profileId, paperSize };
  if (source === 'electron_raw' && systemName) return service.pairElectronRawPrinter({ ...options, systemName });
  const serial = { ...options, vendorId, productId, baudRate };
  if (source === 'electron' && path) return service.pairElectronSerialPrinter({ ...serial, path });
  // The label of such a port names its chip; the port has a better name of its own.
  return (
    (await service.pairAuthorizedWebSerialPrinter({ ...serial, name: undefined })) ??
    service.pairUsbSerialPrinter({ profileId, paperSize })
  );
}

/** A printer that works already isn't what the person has come for. One of the same model may be: they choose. */
const isSaved = ({ systemName, path, portId, vendorId, productId }: UsbCandidate) =>
  service
    .getPrinters()
    .some(
      ({ address, metadata }) =>
        [systemName, path, portId].some((place) => place && [address, metadata.path].includes(place)) ||
        (vendorId && metadata.usbVendorId === vendorId && metadata.usbProductId === productId),
    );

function recordDetection(found: UsbDiscoveryResult): void {
  // Finding nothing is logged as a warning; an error is kept for a computer where detection isn't
  // supported.
  const level = ({ found: 'success', none: 'warn', unsupported: 'error' } as const)[found.status];
  recordPrinterDiag(level, `usb.discover.${found.status}`, found.statusLine, {
    candidateCount: found.candidates.length,
    webSerial: found.webSerialSupported,
    electronSerial: found.electronSerialSupported,
    electronRaw: found.electronRawSupported,
    rawQueueCount: found.rawQueueCount,
    rawQueueState: found.rawQueueState,
    selectableQueueCount: found.selectableQueues.length,
  });
}

/** Finds a printer on a cable, connects it, and tries one way to speak to it after another. */
export function createUsbSetup() {
  const store = createStore<{ now: Phase; found: UsbDiscoveryResult | null }>(() => ({
    now: { phase: 'checking', line: '' },
    found: null,
  }));
  // `setState` merges, so `found` outlives a change of phase and the list can be shown again
  // without a new search.
  const enter = (now: Phase) => store.setState({ now });
  // Number of the latest run. `detect` and `abandon` both raise it, which makes every earlier run
  // outdated.
  let detection = 0;
  // Set by a `pick` that came back empty, and never reset within this setup.
  let hasFoundNothing = false;

  async function detect(): Promise<void> {
    const own = ++detection;
    recordPrinterDiag('info', 'usb.discover.start', 'USB auto-detect started');
    for (const line of CHECK_LINES) {
      enter({ phase: 'checking', line });
      await delay(CHECK_LINE_MS);
    }
    const found = await discoverUsbCandidates();
    // The wait and the search take time, and a newer run or `abandon` may have come in between.
    // Without this check an outdated run would overwrite `found` and could connect a printer.
    if (own !== detection) return;
    store.setState({ found });
    recordDetection(found);
    const recommended = found.candidates.filter((candidate) => candidate.recommended);
    // Exactly one recommended candidate wins over the rest: of three candidates with one
    // recommended, `another` is undefined and that one is connected. With two recommended, or
    // none, all candidates count, so only a list of one still leads to a connection.
    const [only, another] = recommended.length === 1 ? recommended : found.candidates;
    if (only && !another && !isSaved(only)) await connect(only);
    else enter({ phase: found.status === 'unsupported' ? 'help' : 'ports' });
  }

  async function connect(candidate: UsbCandidate): Promise<void> {
    const { source, path, systemName, rawKind, vendorId, productId, recommended } = candidate;
    enter({ phase: 'connecting', line: 'Connecting to the printer…' });
    recordPrinterDiag('info', 'usb.connect.start', 'Connecting to USB printer', {
      source,
      path,
      systemName,
      rawKind,
      vendorId,
      productId,
      recommended,
    });
    try {
      const printer = await pairCandidate(candidate);
      if (!printer) {
        recordPrinterDiag('warn', 'usb.connect.no_selection', 'No USB printer selected from list');
        // No printer without an exception means that nothing was chosen, so this is logged as a
        // warning and leads back to the list.
        return enter({ phase: 'ports', error: 'No printer was selected. Tap “Choose from list” or check the cable.' });
      }
      const { transport, baudRate, systemName: queue, kind } = printer.metadata;
      recordPrinterDiag('success', 'usb.connect.ok', 'USB printer connected', {
        ...identityOf(printer),
        transport,
        baudRate,
        systemName: queue,
        rawKind: kind,
      });
      // `test` catches its own printing failures and stays in its phase, so they don't reach the
      // handler below as failed connections.
      await test(printer, firstTestOf(printer, source), source);
    } catch (thrown) {
      const error = messageOr(thrown, 'Connection failed');
      recordPrinterDiag('error', 'usb.connect.error', error);
      enter({ phase: 'ports', error });
    }
  }

  /** A list of known makers first. Whoever found nothing there gets all that is plugged in. */
  async function pick(): Promise<void> {
    // The first press asks for the filtered list. After an empty result each later press asks for
    // all ports.
    const usbOnly = !hasFoundNothing;
    enter({ phase: 'connecting', line: 'Choose the printer in the browser’s list…' });
    recordPrinterDiag('info', 'usb.picker.open', 'Opening serial port picker', { usbOnly });
    try {
      const [{ profileId, paperSize }] = USB_AUTO_CONFIGS;
      const printer = await service.pairUsbSerialPrinter({ usbOnly, profileId, paperSize });
      if (!printer) {
        hasFoundNothing = true;
        recordPrinterDiag('warn', 'usb.picker.cancelled', 'Serial port picker cancelled or empty');
        return enter({
          phase: 'ports',
          error: 'Nothing was selected. If the list was empty, the printer may need a different cable or Wi‑Fi setup.',
        });
      }
      recordPrinterDiag('success', 'usb.picker.ok', 'Printer selected from list', identityOf(printer));
      // No source is known for a port from the picker, so `test` takes the configurations for an
      // undefined source.
      await test(printer, firstTestOf(printer));
    } catch (thrown) {
      const error = messageOr(thrown, 'Connection failed');
      recordPrinterDiag('error', 'usb.picker.error', error);
      // A failure here leads to the help, while a failed `connect` goes back to the list, where
      // other candidates may be left.
      enter({ phase: 'help', error });
    }
  }

  async function test(printer: PrinterRecord, configIndex: number, source?: UsbSource): Promise<void> {
    const configs = getUsbTestConfigs(source);
    // Undefined both for `OWN_SETTINGS`, as there is no index -1, and for an index past the end.
    // `isOwn` tells the two apart below.
    const config = configs[configIndex];
    const isOwn = configIndex === OWN_SETTINGS;
    // Pairing a new printer has applied the first configuration already.
    const isApplied = configIndex === 0 && firstTestOf(printer, source) === 0;
    const testing = { phase: 'testing', printer, source, configIndex } as const;
    enter({ ...testing, isPrinting: true });
    try {
      // Past the end the first configuration is put back before the help appears: with three
      // configurations, index 3 applies number 0 and prints nothing. A printer on its own settings
      // gets nothing applied, so they stay as they were.
      if (!isOwn && !isApplied) await service.applyUsbAutoConfig(printer.id, config ?? configs[0]);
      if (!config && !isOwn) return enter({ phase: 'help', error: 'None of the settings printed a readable page.' });
      await service.printTestPage(printer.id);
      enter({ ...testing, isPrinting: false });
    } catch (error) {
      const failure = { isPrinting: false, error: messageOr(error, 'Could not print test page') };
      // While there is something to try, the error is shown within the test phase, so the same
      // index can be printed again. Past the end only the help is left.
      enter(config || isOwn ? { ...testing, ...failure } : { phase: 'help', error: failure.error });
    }
  }

  const chooseAnother = () => enter({ phase: 'ports' });

  /** A detection whose panel has gone connects nothing. */
  const abandon = () => void ++detection;

  return { store, detect, connect, pick, test, chooseAnother, abandon };
}

/** A printer that was set up before is first tried as it is. */
export const OWN_SETTINGS = -1;

/**
 * Gives 0 when the record already has the profile and paper of the first configuration, otherwise
 * `OWN_SETTINGS`. A record on 58mm with 'xprinter_58' gets -1 if the first configuration differs
 * in either.
 */
function firstTestOf({ profileId, paperSize }: PrinterRecord, source?: UsbSource): number {
  const [first] = getUsbTestConfigs(source);
  return profileId === first.profileId && paperSize === first.paperSize ? 0 : OWN_SETTINGS;
}

const identityOf = ({ id, name, address }: PrinterRecord) => ({ printerId: id, name, address });
