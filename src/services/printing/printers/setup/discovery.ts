/*
 * Searches for printers over Bluetooth, the Wi-Fi network, the system's print queues and the
 * device itself, and collects them by id. One run goes on at a time. Its sources work side by side
 * and pass what they see to `report`, which stores it and tells the callbacks and event listeners.
 * A run ends when its sources are done, when its time is up, or when `stopDiscovery` is called.
 * Sources compare `this.run` with their own run after waiting, so that a stopped one does nothing
 * further.
 */
import { DISCOVERY_CONFIG, STORAGE_KEYS, WIFI_PRINTER_CONFIG } from '@/constants/printing';
import {
  advertisedFind,
  builtInFind,
  classicFind,
  desktopQueueFind,
  type Find,
  inDisplayOrder,
  networkFind,
} from '@/lib/printing/finds';
import type { DiscoveredPrinter } from '@/lib/printing/printer';
import { isRecord } from '@/lib/values/guards';
import { getElectronApi } from '@/platform/app/runtime';
import { bleCentral } from '@/platform/printers/ble-central';
import { localNetwork } from '@/platform/printers/tcp';
import { keyValueStore } from '@/platform/storage/key-value';
import { printerEvents } from '../events';
import { getPrinters } from '../saved-list';
import { isBluetoothEnabled, requestBluetoothPermissions } from '../transports/bluetooth-access';
import { builtInPrinter, devicePrinterBridge } from '../transports/device-bridge';
import { openSocket } from '../transports/network';

export type DiscoveryType = 'bluetooth' | 'wifi' | 'device';
type OnFound = (printer: DiscoveredPrinter) => void;

interface Run {
  callbacks: Set<OnFound>;
  /** Settles when the run is stopped. Each source lets go of its radio then. */
  ended: Promise<void>;
  end(): void;
}

/**
 * Lets a source that stops exactly at the timeout finish its clean-up, and save the cache, before
 * the run is closed.
 */
const GRACE_MS = 1000;
/** Android opens two connections at a time. A printer on the shop's own network answers within some milliseconds. */
const SWEEP = { hosts: 254, atOnce: 2, timeoutMs: 200 };

const isFind = (value: unknown): value is DiscoveredPrinter =>
  isRecord(value) && typeof value.id === 'string' && typeof value.lastSeen === 'number';

/**
 * Turns the failure of one source into a warning, so that the others go on and the run doesn't
 * reject.
 */
const logged = (source: string) => (error: unknown) => console.warn(`[Discovery] ${source} failed:`, error);

function waitWithin(run: Run, ms: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms);
    // Stopping the run ends the wait early. A second `resolve` has no effect, so it doesn't matter
    // which comes first.
    void run.ended.then(() => clearTimeout(timer)).then(resolve);
  });
}

/** Looks for printers on every channel that the device has, and reports each the moment it is seen. */
class PrinterDiscoveryService {
  /**
   * Outlives the run: finds add up over several searches until they are cleared.
   */
  private finds = new Map<string, DiscoveredPrinter>();
  private run: Run | null = null;

  /** Ends with the run, and never fails. A caller who comes during a run joins it, and returns at once. */
  async startDiscovery(
    onFound: OnFound,
    {
      types = ['bluetooth', 'wifi', 'device'],
      timeout = DISCOVERY_CONFIG.BLE_SCAN_DURATION,
    }: { types?: readonly DiscoveryType[]; timeout?: number } = {},
  ): Promise<void> {
    if (this.run) {
      // The newcomer hears only what is found from now on, and its own types and timeout aren't
      // used.
      this.run.callbacks.add(onFound);
      return;
    }
    // The promise runs its function at once, so `end` is the real resolver by the time `run` is
    // built.
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const run = { callbacks: new Set([onFound]), ended, end };
    // Set before the first `await`, so a second caller joins this run instead of starting another.
    this.run = run;
    printerEvents.emit({ type: 'discovery_started', data: { types } });
    await this.loadCachedPrinters(onFound).catch(logged('Loading cached printers'));
    // The search may have been stopped, or even started anew, while the cache was read.
    if (this.run !== run) return;

    const sources: Promise<void>[] = [];
    if (types.includes('bluetooth')) {
      sources.push(this.listDesktopQueues().catch(logged('Listing system printers')));
      void this.listPairedDevices();
      sources.push(this.scanBluetooth(run, timeout).catch(logged('Bluetooth scan')));
    }
    if (types.includes('wifi')) sources.push(this.sweepNetwork(run).catch(logged('Network sweep')));
    const builtIn = types.includes('device') && builtInPrinter();
    if (builtIn) this.report(builtInFind(builtIn));

    // With a timeout of 10000 ms the run ends after 11000 at the latest, even in the middle of the
    // sweep. If only the built-in printer is asked for, there are no sources and it ends at once.
    await Promise.race([Promise.all(sources), waitWithin(run, timeout + GRACE_MS)]);
    // After an early stop a newer run may be under way, which this one must not end.
    if (this.run === run) this.stopDiscovery();
  }

  stopDiscovery(): void {
    if (!this.run) return;
    this.run.end();
    this.run = null;
    // Counts everything collected, including cached finds and those of earlier runs.
    printerEvents.emit({ type: 'discovery_completed', data: { count: this.finds.size } });
  }

  getDiscoveredPrinters(): DiscoveredPrinter[] {
    return inDisplayOrder(this.finds.values());
  }

  clearDiscoveredPrinters(): void {
    // Clears the memory only. What is stored in the cache shows up again in the next run.
    this.finds.clear();
  }

  /** Whether anything listens there. No byte is sent: a printer would print it. */
  async testWiFiPrinter(address: string, port: number = WIFI_PRINTER_CONFIG.DEFAULT_PORT, timeoutMs = 3000) {
    const socket = await openSocket(address, port, timeoutMs).catch(() => null);
    // Closed at once, because an open connection would keep the printer from others and take up
    // one of the few sockets.
    socket?.close();
    return socket && this.report(networkFind(address, port));
  }

  private report(find: Find): DiscoveredPrinter {
    const printer = { ...find, lastSeen: Date.now() };
    // A find with the same id replaces the earlier one and renews `lastSeen`.
    this.finds.set(printer.id, printer);
    // Without a run, as when a single address is tested, no callback is called but the event still
    // goes out.
    for (const callback of this.run?.callbacks ?? []) {
      // A callback that throws must not keep the find from the others.
      try {
        callback(printer);
      } catch (error) {
        console.error('[Discovery] Callback error:', error);
      }
    }
    printerEvents.emit({ type: 'discovery_found', data: { printer } });
    return printer;
  }

  private async loadCachedPrinters(onFound: OnFound): Promise<void> {
    // An empty cache reads as an empty list. Broken JSON throws, and the caller logs it.
    const cached: unknown = JSON.parse((await keyValueStore.getItem(STORAGE_KEYS.DISCOVERY_CACHE)) ?? '[]');
    for (const stored of Array.isArray(cached) ? cached.filter(isFind) : []) {
      if (Date.now() - stored.lastSeen >= DISCOVERY_CONFIG.DEVICE_CACHE_TTL) continue;
      // Keeps the stored `lastSeen`, so a printer known only from the cache grows too old in the
      // end.
      const printer: DiscoveredPrinter = { ...this.finds.get(stored.id), ...stored, source: 'cached' };
      this.finds.set(printer.id, printer);
      // Calls back directly, since `report` would mark the printer as seen just now.
      onFound(printer);
    }
  }

  private async listDesktopQueues(): Promise<void> {
    // Outside the desktop app there is no such API and the list is empty.
    for (const find of ((await getElectronApi()?.getPrinters?.()) ?? []).map(desktopQueueFind)) {
      if (find) this.report(find);
    }
  }

  private async listPairedDevices(): Promise<void> {
    for (const device of await devicePrinterBridge.getPairedBluetoothDevices())
      this.report(classicFind(device, 'paired'));
  }

  private async scanBluetooth(run: Run, durationMs: number): Promise<void> {
    if (!(await requestBluetoothPermissions()))
      return console.warn('[Discovery] Bluetooth permissions not granted - cannot scan');
    if (!(await isBluetoothEnabled())) return console.warn('[Discovery] Bluetooth is not enabled');
    // The user may take long over the permission prompt, and the run may have ended by then.
    if (this.run !== run) return;
    // Before the permission was given the system kept them to itself.
    void this.listPairedDevices();

    // Listens before the scan starts, so the first device isn't missed.
    const classic = devicePrinterBridge.onBluetoothDeviceFound((device) =>
      this.report(classicFind(device, 'classic_scan')),
    );
    void devicePrinterBridge.startBluetoothScan();
    // Without Bluetooth LE, or if its scan fails, `stopScan` is undefined and the classic scan
    // goes on alone.
    const stopScan = await bleCentral
      ?.scan((advertisement) => {
        const find = advertisedFind(advertisement);
        if (find) this.report(find);
      })
      .catch(logged('Bluetooth LE scan'));
    // Comes back early when the run is stopped, so the radio is released below in either case.
    await waitWithin(run, durationMs);
    if (stopScan) stopScan();
    classic.remove();
    void devicePrinterBridge.stopBluetoothScan();
    // A run that was cut short leaves the cache as it was.
    if (this.run === run)
      await keyValueStore.setItem(STORAGE_KEYS.DISCOVERY_CACHE, JSON.stringify([...this.finds.values()]));
  }

  private async sweepNetwork(run: Run): Promise<void> {
    for (const { type, name, address, port, metadata } of getPrinters()) {
      // Saved network printers are shown without being tried, hence marked `cached`.
      if (type === 'wifi' && !metadata.transport)
        this.report({ ...networkFind(address, port), name, source: 'cached' });
    }
    const own = await localNetwork?.wifiAddress();
    if (!own) return console.log('[Discovery] Not connected to WiFi or no IP address');
    const prefix = own.slice(0, own.lastIndexOf('.') + 1);
    const hosts = Array.from({ length: SWEEP.hosts }, (_, index) => `${prefix}${index + 1}`);
    // The run is checked before each pair, so after a stop at most one pair is still being tried.
    for (let at = 0; at < hosts.length && this.run === run; at += SWEEP.atOnce) {
      const batch = hosts.slice(at, at + SWEEP.atOnce).filter((host) => host !== own);
      // `undefined` selects the default port. An address with no answer just gives null, so the
      // batch goes on.
      await Promise.all(batch.map((host) => this.testWiFiPrinter(host, undefined, SWEEP.timeoutMs)));
    }
  }
}

export const printerDiscovery = new PrinterDiscoveryService();
