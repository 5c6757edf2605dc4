/*
 * Carries out the printer screen's commands and reports on them with alerts and toasts. The
 * printer service and the queue are loaded when an action needs them, and a failed load ends in
 * the same error message as a failed action. Removing a printer and clearing the queue first ask
 * for confirmation, and the work starts only from the destructive button.
 */
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { loadPrinterService, reconnectPrinter } from '@/components/printing/use-printer';
import { isUnprintedJob, type PrinterRecord } from '@/lib/printing/printer';
import { messageOr } from '@/lib/values/error-message';

/** What the buttons of the printer screen do. Each tells the person its outcome, and none throws. */

const alertOf = (otherwise: string) => (error: unknown) => showAlert('Error', messageOr(error, otherwise));

/**
 * The import is delayed until first use; after that the module system hands back the same loaded
 * module.
 */
const loadQueue = async () => (await import('@/services/printing/printers')).printQueue;

export async function toggleConnection(printer: PrinterRecord): Promise<void> {
  try {
    const service = await loadPrinterService();
    // The `await` is needed: without it, a failing disconnect would reject outside this `try` and
    // skip the alert below.
    if (service.isConnected(printer.id)) return await service.disconnect(printer.id);
    // A false result means that no connection was made and gets advice on what to check, whereas a
    // thrown error goes to the `catch`.
    if (!(await reconnectPrinter(printer))) {
      return showAlert(
        'Connection Failed',
        'Could not connect. Make sure the printer is turned on, plugged in or paired, and on the same network.',
      );
    }
    showSuccessToast(`Connected to ${printer.name}`);
  } catch (error) {
    alertOf('Connection error')(error);
  }
}

export function makeDefault({ id, name }: PrinterRecord): void {
  loadPrinterService()
    .then((service) => service.setDefaultPrinter(id))
    .then(() => showSuccessToast(`Receipts now print on ${name}`), alertOf('Could not set the default printer'));
}

/**
 * A successful save is silent; only a failure shows an alert.
 */
export function saveScaling(id: string, changes: { scaleFactor: number }): void {
  loadPrinterService()
    .then((service) => service.updatePrinter(id, changes))
    .catch(alertOf('Failed to save printer configuration'));
}

export function askToRemove({ id, name }: PrinterRecord): void {
  const remove = () =>
    loadPrinterService()
      .then((service) => service.removePrinter(id))
      .then(() => showAlert('Success', 'Printer removed'), alertOf('Failed to remove printer'));
  showAlert('Remove Printer', `Are you sure you want to remove "${name}"?`, [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Remove', style: 'destructive', onPress: remove },
  ]);
}

export async function retryQueue(): Promise<void> {
  showInfoToast('Retrying queued prints…', { duration: 'short' });
  try {
    const queue = await loadQueue();
    await queue.retryAll();
    // Counted after the retry has settled, so jobs that failed again are included. Zero gives the
    // success toast; 2 gives "2 still waiting".
    const left = queue.getAllJobs().filter(isUnprintedJob).length;
    if (left === 0) showSuccessToast('Queued receipts sent to printer');
    else
      showInfoToast(`${left} still waiting — turn on the printer and tap Reconnect on the printer card`, {
        duration: 'long',
      });
  } catch (error) {
    showErrorToast(messageOr(error, 'Could not process queue'));
  }
}

/**
 * `count` serves only the empty check and the wording, with "job" for 1 and "jobs" for 3. What
 * gets cleared is whatever the queue holds at the moment of confirming.
 */
export function askToClearQueue(count: number): void {
  if (count === 0) {
    showAlert('Queue Empty', 'There are no pending print jobs to clear.');
    return;
  }
  const clear = () =>
    loadQueue()
      .then((queue) => queue.clearAllJobs())
      .then(() => showAlert('Success', 'Print queue cleared'), alertOf('Failed to clear queue'));
  showAlert(
    'Clear Print Queue',
    `Are you sure you want to clear ${count} pending print job${count > 1 ? 's' : ''}? This cannot be undone.`,
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Clear All', style: 'destructive', onPress: clear },
    ],
  );
}
