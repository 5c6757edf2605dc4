/*
 * Sends ready-made print data to a printer, and decides what becomes of it when that printer can't
 * take it. Screens come in through `print`, which tries the chosen printer, then another connected
 * one, then the queue. The queue later hands its jobs back to `executeJob`, which picks the
 * printer anew and reports the outcome instead of throwing. Both ways meet in `sendCopies`. Test
 * pages and drawer kicks take a shorter way that neither switches printers nor queues.
 */
import { delay } from '@/lib/dates/time';
import { applyPrintHardwareCommands, buildCashDrawerKickPayload } from '@/lib/printing/hardware-commands';
import type { PrintResult } from '@/lib/printing/print-result';
import {
  DEFAULT_PROFILE_ID,
  dataFor,
  type PrinterRecord,
  type PrintJob,
  type PrintOptions,
} from '@/lib/printing/printer';
import { getProfileById } from '@/lib/printing/profiles';
import { formatTestReceipt, generateTestPayload } from '@/lib/printing/test-pages';
import { messageOr } from '@/lib/values/error-message';
import { printerConnectionManager as connections } from './connections';
import { printerEvents } from './events';
import { type JobOutcome, printQueue } from './print-queue';
import { connect, getDefaultPrinter, getPrinter, getPrinters, noteUse } from './saved-list';

/** Time to tear off one copy before the next. */
const COPY_PAUSE_MS = 500;

/** Callers know this text, and answer it by opening the setup. */
export const NO_PRINTER = 'No printer configured';
const UNREACHABLE = 'Cannot connect to printer';

/**
 * An id that is given but not saved yields null, not the default printer.
 */
export const choosePrinter = (printerId?: string) => (printerId ? getPrinter(printerId) : getDefaultPrinter());

const commandsOf = (printer: PrinterRecord) => getProfileById(printer.profileId ?? DEFAULT_PROFILE_ID).commands;

/**
 * Connects only when there is no connection yet. `connect` also records the outcome on the saved
 * printer, and throws if the id is no longer in the list.
 */
const reach = async ({ id }: PrinterRecord) => connections.isConnected(id) || connect(id);

/**
 * Only the first copy goes through the hardware commands, so two copies open the drawer once. The
 * later ones are the bare data.
 */
async function sendCopies(printer: PrinterRecord, data: string, options: PrintOptions): Promise<void> {
  await connections.send(printer.id, applyPrintHardwareCommands(data, commandsOf(printer), options));
  // Starts at 2 because the first copy is out: `copies: 3` sends two more, each after the pause,
  // and a missing count sends none.
  for (let copy = 2; copy <= (options.copies ?? 1); copy++) {
    await delay(COPY_PAUSE_MS);
    await connections.send(printer.id, data);
  }
}

async function printNow(printer: PrinterRecord, data: string, options: PrintOptions): Promise<PrintResult> {
  const startedAt = Date.now();
  const jobId = `job_${startedAt}`;
  const printerId = printer.id;
  try {
    await sendCopies(printer, data, options);
  } catch (error) {
    // Announced before the error goes on, so listeners hear of a failure even when `print` then
    // succeeds on another printer.
    printerEvents.emit({ type: 'print_failed', printerId, data: { jobId, error: messageOr(error, 'Print failed') } });
    throw error;
  }
  await noteUse(printer, { lastPrintTime: Date.now() });
  const duration = Date.now() - startedAt;
  printerEvents.emit({ type: 'print_completed', printerId, data: { jobId, duration } });
  return { success: true, jobId, printerId, duration };
}

/** Prints on the chosen printer; failing that on another that is connected; failing that later, from the queue. */
export async function print(data: string, options: PrintOptions = {}): Promise<PrintResult> {
  const printer = choosePrinter(options.printerId);
  // A queued print counts as a success, marked by `queued`. With `queueIfOffline: false` the
  // caller gets the failure itself.
  const queueOrFail = async (failure: unknown): Promise<PrintResult> => {
    if (options.queueIfOffline === false) throw failure;
    const { priority, narrow, copies, openCashDrawer, cutPaper } = options;
    // An id that matches no printer stays on the job. `printerOfJob` turns to the default if it is
    // still unknown by then.
    const printerId = printer?.id ?? options.printerId;
    const metadata = { copies, openCashDrawer, cutPaper };
    // The job takes the data as it came, with the narrow form beside it, because the paper is
    // known only when a printer is picked for it.
    const job = await printQueue.addJob(data, { printerId, narrow, priority, metadata });
    return { success: true, jobId: job.id, queued: true };
  };

  if (!printer) return queueOrFail(new Error('No printer available'));
  // Who waits at the till isn't kept by a printer that is known to be away.
  const isAway = !connections.isConnected(printer.id) && printQueue.hasJobsFor(printer.id);
  // A caller who refuses the queue gets a real connection attempt even if the printer is known to
  // be away. For others the attempt is skipped, and its wait with it.
  if ((isAway && options.queueIfOffline !== false) || !(await reach(printer)))
    return queueOrFail(new Error(UNREACHABLE));
  try {
    // The `await` matters: without it a rejected print would leave the function past the `catch`.
    return await printNow(printer, dataFor(printer, data, options.narrow), options);
  } catch (error) {
    // Being connected already is a condition, so that nobody waits for a second printer to be
    // reached.
    const fallback = getPrinters().find(
      ({ id, enabled }) => id !== printer.id && enabled && connections.isConnected(id),
    );
    if (!fallback) return queueOrFail(error);
    console.log('[PrinterService] Trying fallback printer:', fallback.name);
    // Passes on the original data, so that `dataFor` fits it to the paper of the fallback.
    return print(data, { ...options, printerId: fallback.id });
  }
}

/** For what means nothing on another printer or at another time. */
async function printHereAndNow(printer: PrinterRecord, data: string): Promise<PrintResult> {
  if (!(await reach(printer))) throw new Error(UNREACHABLE);
  return printNow(printer, data, {});
}

export async function printTestPage(printerId?: string): Promise<PrintResult> {
  const printer = choosePrinter(printerId);
  if (!printer) throw new Error(NO_PRINTER);
  // A printer with a profile gets the test payload of that profile, one without gets a plain test
  // receipt.
  const { profileId, paperSize, name } = printer;
  return printHereAndNow(
    printer,
    profileId ? generateTestPayload(profileId, paperSize) : formatTestReceipt(paperSize, name),
  );
}

export async function openCashDrawer(printerId?: string): Promise<PrintResult> {
  const printer = choosePrinter(printerId);
  if (!printer) throw new Error(NO_PRINTER);
  // Settled before the printer is reached, so an unsupported drawer is reported even when the
  // printer is off.
  const kick = buildCashDrawerKickPayload(commandsOf(printer));
  if (!kick || printer.metadata.transport === 'electron-system')
    throw new Error('This printer profile does not support a cash drawer');
  return printHereAndNow(printer, kick);
}

/** A job whose printer was removed, or can't be reached, goes to the one on which receipts are printed now. */
function printerOfJob(job: PrintJob): PrinterRecord | null {
  const own = getPrinter(job.printerId);
  const current = getDefaultPrinter();
  // Say the job belongs to A and B is the default: B takes over only if A has a last error and B
  // is connected. Until then the job stays with A.
  const isReplaced = own && current && connections.lastError(own.id) && connections.isConnected(current.id);
  return own && !isReplaced ? own : current;
}

/**
 * Only looks and never connects. It picks the printer as `executeJob` does, so both mean the same
 * one.
 */
export function isPrinterReadyFor(job: PrintJob): boolean {
  const printer = printerOfJob(job);
  return printer !== null && connections.isConnected(printer.id);
}

/** Prints a job of the queue. The drawer stays shut: by now nobody may be standing at it. */
export async function executeJob(job: PrintJob): Promise<JobOutcome> {
  const printer = printerOfJob(job);
  // `isAway` tells the queue that the job never got to a printer, which is different from a print
  // that failed.
  if (!printer) return { success: false, error: NO_PRINTER, isAway: true };
  try {
    if (!(await reach(printer))) return { success: false, error: UNREACHABLE, isAway: true };
    // Sends directly and not through `printNow`, so no print events go out and `lastPrintTime`
    // stays as it was.
    await sendCopies(printer, dataFor(printer, job.data, job.narrow), { copies: job.metadata?.copies });
    return { success: true };
  } catch (error) {
    return { success: false, error: messageOr(error, 'Print failed') };
  }
}
