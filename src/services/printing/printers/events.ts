/*
 * Passes printer events to listeners and remembers the latest ones. An emitted happening gets its
 * timestamp, enters the history and then reaches the listeners of its type, followed by those
 * registered for all types. Listeners and history are independent: clearing one leaves the other
 * as it is.
 */
import type { DiscoveredPrinter, PrinterConnectionStatus } from '@/lib/printing/printer';

type Happening =
  | { type: 'status_changed'; data: { status: PrinterConnectionStatus; error?: string } }
  | { type: 'connection_lost'; data: { reason: string } }
  | { type: 'connection_restored' }
  | { type: 'print_started'; data: { jobId: string } }
  | { type: 'print_completed'; data: { jobId: string; duration: number } }
  | { type: 'print_failed'; data: { jobId: string; error: string } }
  | { type: 'discovery_started'; data: { types: readonly string[] } }
  | { type: 'discovery_found'; data: { printer: DiscoveredPrinter } }
  | { type: 'discovery_completed'; data: { count: number } }
  | { type: 'queue_updated'; data: { queueSize: number; pendingCount: number } };

export type PrinterEvent = Happening & { printerId?: string; timestamp: number };
export type PrinterEventListener = (event: PrinterEvent) => void;

const HISTORY_SIZE = 100;

/**
 * A count of 2 turns [a, b, c] into [b, c]. Without a count, or with 0, the whole list is copied,
 * so callers never hold the history array itself.
 */
const lastOf = <T>(list: T[], count?: number) => list.slice(count ? -count : 0);

class PrinterEventEmitter {
  private listeners = new Map<PrinterEvent['type'] | 'all', Set<PrinterEventListener>>();
  private history: PrinterEvent[] = [];

  on(type: PrinterEvent['type'] | 'all', listener: PrinterEventListener): () => void {
    // A set holds a listener once per type, however often it is added, and a single `off` then
    // removes it.
    this.listeners.set(type, (this.listeners.get(type) ?? new Set()).add(listener));
    return () => this.off(type, listener);
  }

  onAll(listener: PrinterEventListener): () => void {
    return this.on('all', listener);
  }

  off(type: PrinterEvent['type'] | 'all', listener: PrinterEventListener): void {
    this.listeners.get(type)?.delete(listener);
  }

  emit(happening: Happening & { printerId?: string }): void {
    const event = { ...happening, timestamp: Date.now() };
    // The history is updated first, so a listener that reads it finds the event it is being told
    // about.
    this.history = lastOf([...this.history, event], HISTORY_SIZE);
    // Looping over a copy lets listeners add or remove others meanwhile; that takes effect from
    // the next event. A listener registered for both the type and "all" is called twice.
    for (const listener of [...(this.listeners.get(event.type) ?? []), ...(this.listeners.get('all') ?? [])]) {
      try {
        listener(event);
      } catch (error) {
        console.error('[PrinterEvents] Listener error:', error);
      }
    }
  }

  getHistory(count?: number): PrinterEvent[] {
    return lastOf(this.history, count);
  }

  getPrinterHistory(printerId: string, count?: number): PrinterEvent[] {
    // Filtering comes before cutting, so the count refers to this printer's own events, as far as
    // they are among the last 100 overall. Events without a printer id, such as the print queue's
    // "queue_updated", are left out.
    const own = this.history.filter((event) => event.printerId === printerId);
    return lastOf(own, count);
  }

  removeAllListeners(): void {
    this.listeners.clear();
  }

  clearHistory(): void {
    this.history = [];
  }
}

export const printerEvents = new PrinterEventEmitter();
