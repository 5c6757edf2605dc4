/*
 * Picks the transport for a printer's record and opens it. The transport in the metadata is looked
 * at before the type and wins over it: a record of type usb with electron-raw goes to the print
 * queue, not to a serial port. Only the network and the two Bluetooth openers are given onLost.
 */
import type { PrinterRecord } from '@/lib/printing/printer';
import { openBluetoothLink } from './bluetooth';
import { openRawQueueLink, openSystemPrinterLink } from './desktop-queues';
import { openBuiltInLink } from './device-bridge';
import type { Link, OnLost } from './link';
import { openNetworkLink } from './network';
import { openSerialLink } from './serial';
import { openWebBluetoothLink } from './web-bluetooth';

export async function openLink(printer: PrinterRecord, onLost: OnLost): Promise<Link> {
  if (printer.metadata.transport === 'electron-raw') return openRawQueueLink(printer);
  if (printer.metadata.transport === 'electron-system') return openSystemPrinterLink(printer);
  if (printer.metadata.transport === 'web-bluetooth') return openWebBluetoothLink(printer.address, onLost);
  switch (printer.type) {
    case 'wifi':
      return openNetworkLink(printer, onLost);
    case 'bluetooth':
      return openBluetoothLink(printer, onLost);
    case 'device':
      return openBuiltInLink(printer);
    case 'serial':
    case 'usb':
      return openSerialLink(printer);
    default:
      // As the function is async, this reaches the caller as a rejection.
      throw new Error(`Unsupported printer type: ${printer.type}`);
  }
}
