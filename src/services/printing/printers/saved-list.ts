/*
 * Keeps the list of saved printers in memory and in step with the storage that all tabs share.
 * Every edit goes through `change`, which takes the lock, reads what is stored, applies the edit,
 * saves if something differs, and publishes copies to the printer store for the screens. Records
 * are changed in place, so code that holds one needn't fetch it again. The id of the default
 * printer is stored under a key of its own, and the `isDefault` flags follow it.
 */
import { STORAGE_KEYS } from '@/constants/printing';
import { type PrinterRecord, queueNameOf } from '@/lib/printing/printer';
import { isLikelyThermalName } from '@/lib/printing/queue-kinds';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';
import { onKeysChangedElsewhere, withSharedKeys } from '@/platform/storage/shared-keys';
import { usePrinterStore } from '@/stores/printer-store';
import { printerConnectionManager } from './connections';
import { builtInPrinter } from './transports/device-bridge';

/** The saved printers. All tabs share them, so each change starts from what is stored. */

export type NewPrinter = Omit<PrinterRecord, 'id' | 'connectionFailures'>;

/** Whoever holds a record sees its later changes. */
let printers: PrinterRecord[] = [];
/**
 * The flags on the records are derived from this, so set it through `makeDefault`.
 */
let defaultId: string | null = null;
/** The last save failed: what is stored is older than what is here. */
let isUnsaved = false;

/**
 * Hands out the live array. Adding or removing puts a new array in its place, so ask again rather
 * than keep it.
 */
export const getPrinters = () => printers;
export const getPrinter = (id?: string | null) => printers.find((printer) => printer.id === id) ?? null;
export const getDefaultPrinter = () => getPrinter(defaultId);

/**
 * Checks only the id and name. An entry without them is dropped on loading, and the other fields
 * are taken as stored.
 */
const isPrinter = (value: unknown): value is PrinterRecord =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string';

/**
 * Marks the printers that are in the list at this moment, so it has to run after the list has
 * changed.
 */
function makeDefault(id: string | null): void {
  defaultId = id;
  for (const printer of printers) printer.isDefault = printer.id === id;
}

async function load(): Promise<void> {
  // After a failed save the memory is newer than the storage, and reading would throw those edits
  // away.
  if (isUnsaved) return;
  try {
    const [text, storedDefault] = await Promise.all([
      keyValueStore.getItem(STORAGE_KEYS.PRINTERS),
      keyValueStore.getItem(STORAGE_KEYS.DEFAULT_PRINTER),
    ]);
    const list: unknown = JSON.parse(text ?? 'null');
    if (Array.isArray(list)) {
      // An entry known already is copied onto its existing object, which is why holders of a
      // record see the change. Printers that are no longer stored drop out. If nothing is stored,
      // the list stays as it is.
      printers = list
        .filter(isPrinter)
        .map((stored) => Object.assign(getPrinter(stored.id) ?? stored, stored, { metadata: stored.metadata ?? {} }));
    }
    // A default that is gone passes to the first printer, and an empty list has none.
    makeDefault((getPrinter(storedDefault) ?? printers[0])?.id ?? null);
  } catch (error) {
    // After a read or parse error this tab goes on with the list it had.
    console.error('[PrinterService] Failed to load printers:', error);
  }
}

async function save(): Promise<void> {
  try {
    await keyValueStore.setItem(STORAGE_KEYS.PRINTERS, JSON.stringify(printers));
    if (defaultId) await keyValueStore.setItem(STORAGE_KEYS.DEFAULT_PRINTER, defaultId);
    else await keyValueStore.removeItem(STORAGE_KEYS.DEFAULT_PRINTER);
    // Cleared only when both keys are written. If the second write fails, both are written again
    // next time.
    isUnsaved = false;
  } catch (error) {
    // Callers aren't told. The flag makes the next `change` skip loading, and save even if its
    // edit alters nothing.
    isUnsaved = true;
    console.error('[PrinterService] Failed to save printers:', error);
  }
}

/**
 * `edit` must be synchronous: its effect is compared and saved as soon as it returns, and all of
 * it has to happen under the lock.
 */
function change<T>(edit: () => T): Promise<T> {
  return withSharedKeys(STORAGE_KEYS.PRINTERS, async () => {
    await load();
    // Taken after loading, so only the edit itself counts as a change. Saving without one could
    // make tabs answer each other's saves without end.
    const before = JSON.stringify(printers);
    const result = edit();
    if (isUnsaved || JSON.stringify(printers) !== before) await save();
    // The records keep their identity when they change, so subscribers that compare references
    // would notice nothing without fresh copies.
    const copies = printers.map((printer) => ({ ...printer }));
    const defaultPrinter = copies.find(({ id }) => id === defaultId) ?? null;
    usePrinterStore.setState({ ready: true, printers: copies, defaultPrinter });
    return result;
  });
}

/** Through the system's driver a receipt printer neither cuts nor opens its drawer. */
function moveThermalQueuesToRaw(): void {
  for (const printer of printers) {
    const systemName = queueNameOf(printer);
    if (printer.metadata.transport !== 'electron-system') continue;
    // Either name is enough: the queue may have been renamed in the list but not in the system, or
    // the other way round.
    if (!isLikelyThermalName(systemName) && !isLikelyThermalName(printer.name)) continue;
    printer.type = 'usb';
    printer.address = systemName;
    // The raw fields come after the old ones and replace the transport, so the next start passes
    // this printer by.
    printer.metadata = { ...printer.metadata, ...rawQueueMetadata(systemName), migratedFrom: 'electron-system' };
    console.log('[PrinterService] Migrated thermal system printer to electron-raw:', printer.name);
  }
}

export const rawQueueMetadata = (systemName: string) =>
  ({ transport: 'electron-raw', systemName, kind: 'queue', connectionType: 'usb' }) as const;

function detectDevicePrinter(): void {
  const metadata = builtInPrinter();
  if (!metadata) return;
  const { driverKey, displayName: name, paperSize } = metadata;
  const saved = printers.find(({ type }) => type === 'device');
  if (saved) {
    // Refreshes what the device reports and keeps the rest, such as a name or an `enabled` flag
    // that was changed.
    Object.assign(saved, { metadata, paperSize });
    return;
  }
  const id = `device_${driverKey}`;
  const facts = { id, name, address: `device://${driverKey}`, paperSize, metadata };
  // Goes to the front of the list, but becomes the default only if it is alone there.
  printers = [{ ...facts, type: 'device', enabled: true, isDefault: false, connectionFailures: 0 }, ...printers];
  if (printers.length === 1) makeDefault(id);
  console.log('[PrinterService] Device printer detected:', name);
}

export function reloadPrinters(): Promise<void> {
  return change(() => {
    moveThermalQueuesToRaw();
    detectDevicePrinter();
  });
}

/** A printer that another tab has removed is let go here too, or this tab would keep its port. */
export function followOtherTabs(): void {
  onKeysChangedElsewhere([STORAGE_KEYS.PRINTERS, STORAGE_KEYS.DEFAULT_PRINTER], async () => {
    // The empty edit is enough: `change` loads the stored list and publishes it.
    await change(() => undefined);
    for (const id of usePrinterStore.getState().connectedIds) {
      if (!getPrinter(id)) await printerConnectionManager.disconnect(id);
    }
  });
}

/** Gives back the saved printer that `isSame` finds, in place of adding one. */
export function addPrinterManual(
  fields: NewPrinter,
  isSame: (saved: PrinterRecord) => boolean = () => false,
): Promise<PrinterRecord> {
  return change(() => {
    // Searched after loading, so a printer that another tab has just added is found too.
    const saved = printers.find(isSame);
    if (saved) return saved;
    let time = Date.now();
    // Two printers may be added in the same millisecond: if `printer_1000` is taken, the next
    // becomes `printer_1001`.
    while (getPrinter(`printer_${time}`)) time += 1;
    const printer = { ...fields, id: `printer_${time}`, connectionFailures: 0 };
    printers = [...printers, printer];
    if (fields.isDefault || printers.length === 1) makeDefault(printer.id);
    console.log('[PrinterService] Added printer:', printer.name);
    return printer;
  });
}

/** A printer stops being the default only when another becomes it. */
export function updatePrinter(id: string, { isDefault, ...changes }: Partial<Omit<PrinterRecord, 'id'>>) {
  return change(() => {
    // Gives back the changed record, or null if another tab has removed it.
    const printer = getPrinter(id);
    // `isDefault: false` is ignored, or the list could be left without a default.
    if (printer && isDefault) makeDefault(id);
    return printer && Object.assign(printer, changes);
  });
}

export async function setDefaultPrinter(id: string): Promise<void> {
  if (!(await updatePrinter(id, { isDefault: true }))) throw new Error('Printer not found');
}

export async function removePrinter(id: string): Promise<boolean> {
  const printer = getPrinter(id);
  if (!printer) return false;
  // It would come back at the next start, when the device reports it again.
  if (printer.type === 'device') throw new Error('Built-in device printers cannot be removed');
  await printerConnectionManager.disconnect(id);
  await change(() => {
    printers = printers.filter((other) => other.id !== id);
    // The first of the remaining printers takes over, or none if the list is now empty.
    if (defaultId === id) makeDefault(printers[0]?.id ?? null);
  });
  console.log('[PrinterService] Removed printer:', printer.name);
  return true;
}

/** Saves the changes together with the Bluetooth characteristic that the link has found to work. */
export function noteUse(printer: PrinterRecord, changes: Partial<PrinterRecord>) {
  // Read from the record before `change` starts, because loading copies the stored values over the
  // same object and could undo what the link has set.
  const { id, serviceUUID, characteristicUUID } = printer;
  return updatePrinter(id, { ...changes, serviceUUID, characteristicUUID });
}

/**
 * A printer that can't be reached gives false, and only an unknown id throws. Success sets the
 * count of failures back to 0, while a failure raises it, say from 2 to 3.
 */
export async function connect(id: string): Promise<boolean> {
  const printer = getPrinter(id);
  if (!printer) throw new Error('Printer not found');
  const { success } = await printerConnectionManager.connect(printer);
  await noteUse(
    printer,
    success
      ? { lastConnected: Date.now(), connectionFailures: 0 }
      : { connectionFailures: printer.connectionFailures + 1 },
  );
  return success;
}
