/*
 * Keeps the open links to the printers, sends jobs over them, and notices and repairs lost ones.
 * Connecting, sending and disconnecting take turns in a queue per printer, while health checks and
 * a link's own report of a loss come from outside that queue. Each successful or failed opening
 * puts a new record into the map, so a late timer or callback can tell by identity that its record
 * is out of date. Status changes go to the printer store and to the event listeners.
 */
import { AUTO_CONNECT_CONFIG } from '@/constants/printing';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { toPrinterBytes } from '@/lib/printing/code-page';
import { type PrinterConnectionStatus, type PrinterRecord, receiptPaperOf } from '@/lib/printing/printer';
import { messageOr } from '@/lib/values/error-message';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { usePrinterStore } from '@/stores/printer-store';
import { recordPrinterDiag } from './diagnostics';
import { printerEvents } from './events';
import type { Link } from './transports/link';
import { openLink } from './transports/open-link';

export interface ConnectResult {
  success: boolean;
  printerId: string;
  status: 'connected' | 'error';
  error?: string;
}

interface PrinterConnection {
  printer: PrinterRecord;
  status: PrinterConnectionStatus;
  /**
   * Null after a failed connect, and from the moment closing begins.
   */
  link: Link | null;
  /**
   * Raised by failed connects, sends and health checks, and back to 0 with a new link or a
   * successful send. It sets how long a reconnection waits and whether there is one.
   */
  consecutiveFailures: number;
  /**
   * Not reset on the same record: the next opening replaces the record.
   */
  isReconnecting: boolean;
  /** Why the last connect or send failed. */
  error?: string;
}

const HEALTH_CHECK_MS = 30_000;

/** Holds one link to each printer, and is the only one that writes to it. */
class PrinterConnectionManager {
  private connections = new Map<string, PrinterConnection>();
  /**
   * Attempts under way by printer id, each removed when it settles.
   */
  private connecting = new Map<string, Promise<ConnectResult>>();
  /** Bytes of two jobs must never mix, and no link is closed under a job. */
  private inTurn = createKeyedQueue();
  private isMonitoring = false;

  isConnected(printerId: string): boolean {
    return this.connections.get(printerId)?.status === 'connected';
  }

  lastError(printerId: string): string | undefined {
    return this.connections.get(printerId)?.error;
  }

  /** Never throws. Callers that ask at the same time share one attempt. */
  connect(printer: PrinterRecord): Promise<ConnectResult> {
    const { id } = printer;
    // A new attempt queues behind a job that is still printing. Whoever joins gets the same
    // promise, so the printer is opened once.
    const attempt =
      this.connecting.get(id) ?? this.inTurn(id, () => this.open(printer)).finally(() => this.connecting.delete(id));
    this.connecting.set(id, attempt);
    return attempt;
  }

  /** For a link that pairing has opened already. */
  markExternallyConnected(printer: PrinterRecord, link: Link): void {
    const connection = { printer, link, status: 'connected', consecutiveFailures: 0, isReconnecting: false } as const;
    // Replaces the whole record. A reconnection timer that still holds the former one then finds
    // it is no longer current and does nothing.
    this.connections.set(printer.id, { ...connection });
    this.notifyStatusChange(printer.id, 'connected');
  }

  disconnect(printerId: string): Promise<void> {
    return this.inTurn(printerId, async () => {
      const connection = this.connections.get(printerId);
      if (!connection) return;
      // Removed before closing, so a loss that the closing link reports finds no record and starts
      // no reconnection.
      this.connections.delete(printerId);
      await closeLink(connection);
      this.notifyStatusChange(printerId, 'disconnected');
    });
  }

  send(printerId: string, data: string): Promise<void> {
    return this.inTurn(printerId, async () => {
      const connection = this.connections.get(printerId);
      // Checked when the job's turn comes, not when it was queued, since a job before it may have
      // failed. After a failed send the status is 'error', so the jobs behind it are refused until
      // a connect succeeds.
      if (connection?.status !== 'connected' || !connection.link) throw new Error('Printer not connected');
      const { link, printer } = connection;
      try {
        // A link that draws text gets the string itself. The others get bytes made for the
        // printer's paper and character set.
        await link.write(link.drawsText ? data : toPrinterBytes(data, receiptPaperOf(printer), printer.characterSet));
        connection.consecutiveFailures = 0;
      } catch (error) {
        connection.consecutiveFailures += 1;
        this.setStatus(connection, 'error', messageOr(error, 'Send failed'));
        throw error;
      }
    });
  }

  async verifyConnection(printer: PrinterRecord): Promise<boolean> {
    try {
      // No record, no link and a check that throws all count as not alive.
      return (await this.connections.get(printer.id)?.link?.isAlive()) ?? false;
    } catch {
      return false;
    }
  }

  startHealthMonitoring(): void {
    if (this.isMonitoring) return;
    this.isMonitoring = true;
    // The next wait starts only when a round has ended, so slow checks never overlap.
    const wait = () => letProcessEnd(setTimeout(() => this.performHealthChecks().finally(wait), HEALTH_CHECK_MS));
    wait();
  }

  async performHealthChecks(): Promise<void> {
    // A copy, because records can be replaced or removed while a check is awaited. lose() then
    // ignores a record that is no longer current.
    for (const connection of [...this.connections.values()]) {
      if (connection.status !== 'connected' || (await this.verifyConnection(connection.printer))) continue;
      // Counted before the loss is handled, so the wait for the reconnection is already doubled
      // once.
      connection.consecutiveFailures += 1;
      this.lose(connection, 'Health check failed', true);
    }
  }

  private async open(printer: PrinterRecord): Promise<ConnectResult> {
    const { id: printerId, name, type, address } = printer;
    const connected = { success: true, printerId, status: 'connected' } as const;
    // A status of 'connected' is not enough: the link must still answer, or it is closed and
    // opened anew.
    if (this.isConnected(printerId) && (await this.verifyConnection(printer))) return connected;

    console.log('[Connection] Connecting to printer:', name, type);
    const before = this.connections.get(printerId);
    // Most printers take one link at a time.
    if (before) await closeLink(before);
    try {
      // Declared apart so that the callback can compare it. During opening it is undefined while a
      // closed record's link is null, and the strict comparison keeps these apart, so a loss
      // reported that early is ignored.
      let link: Link | undefined;
      link = await openLink(printer, (reason, reconnects) => {
        const current = this.connections.get(printerId);
        // A report from a former link no longer matches the record and can't bring down its
        // successor.
        if (current && current.link === link) this.lose(current, reason, reconnects);
      });
      this.markExternallyConnected(printer, link);
      printerEvents.emit({ type: 'connection_restored', printerId });
      return connected;
    } catch (thrown) {
      const error = messageOr(thrown, 'Connection failed');
      const transport = printer.metadata.transport ?? null;
      recordPrinterDiag('error', 'connect.failed', error, { printerId, name, type, address, transport });
      // Carried over from the former record: if that had 2 failures, this one starts with 3.
      const consecutiveFailures = (before?.consecutiveFailures ?? 0) + 1;
      const failed = { printer, link: null, consecutiveFailures, isReconnecting: false, error };
      this.connections.set(printerId, { ...failed, status: 'error' });
      this.notifyStatusChange(printerId, 'error', error);
      return { success: false, printerId, status: 'error', error };
    }
  }

  private lose(connection: PrinterConnection, reason: string, reconnects: boolean): void {
    // The link and a health check may both report the same loss. The first report changes the
    // status, so the second stops here.
    if (connection.status !== 'connected' || !this.isCurrent(connection)) return;
    console.warn('[Connection] Lost connection to:', connection.printer.name);
    this.setStatus(connection, 'disconnected');
    printerEvents.emit({ type: 'connection_lost', printerId: connection.printer.id, data: { reason } });
    if (reconnects) this.attemptReconnection(connection);
  }

  private attemptReconnection(connection: PrinterConnection): void {
    const { MAX_RETRY_ATTEMPTS, INITIAL_RETRY_DELAY, MAX_RETRY_DELAY } = AUTO_CONNECT_CONFIG;
    // One reconnection per record, and none once the failures have reached the limit.
    if (connection.isReconnecting || connection.consecutiveFailures >= MAX_RETRY_ATTEMPTS) return;
    connection.isReconnecting = true;
    this.setStatus(connection, 'connecting');
    const reconnect = () => {
      // Unless the person has disconnected it meanwhile, or a print has connected it.
      if (this.isCurrent(connection)) void this.connect(connection.printer);
    };
    // With no failure the wait is INITIAL_RETRY_DELAY, with one twice that, with two four times,
    // up to MAX_RETRY_DELAY.
    const wait = Math.min(INITIAL_RETRY_DELAY * 2 ** connection.consecutiveFailures, MAX_RETRY_DELAY);
    letProcessEnd(setTimeout(reconnect, wait));
  }

  private isCurrent(connection: PrinterConnection): boolean {
    // Compares the record itself, since a newer one can stand under the same printer id.
    return this.connections.get(connection.printer.id) === connection;
  }

  private setStatus(connection: PrinterConnection, status: PrinterConnectionStatus, error?: string): void {
    // Without an error, the one kept from before is overwritten with undefined.
    Object.assign(connection, { status, error });
    this.notifyStatusChange(connection.printer.id, status, error);
  }

  private notifyStatusChange(printerId: string, status: PrinterConnectionStatus, error?: string): void {
    // Worked out anew from the map, so the map and the status must be changed before this is
    // called.
    usePrinterStore.setState({ connectedIds: [...this.connections.keys()].filter((id) => this.isConnected(id)) });
    printerEvents.emit({ type: 'status_changed', printerId, data: { status, error } });
  }
}

async function closeLink(connection: PrinterConnection): Promise<void> {
  const { link } = connection;
  // Cleared before the await, so a loss reported during closing no longer matches this record's
  // link.
  connection.link = null;
  try {
    // Some links have nothing to close. A failure is only logged, so that the disconnect or the
    // new connection can go on.
    await link?.close?.();
  } catch (error) {
    console.warn('[Connection] Disconnect error:', error);
  }
}

/**
 * Shared by all callers, since the turns are kept per instance: a second manager could write into
 * the middle of a job.
 */
export const printerConnectionManager = new PrinterConnectionManager();
