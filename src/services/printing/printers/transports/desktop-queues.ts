/*
 * Opens links to printers installed on a desktop, through functions that the Electron shell
 * offers. The raw link sends the receipt's bytes to a named queue; the system link turns the same
 * data into HTML and prints that silently. Each checks for its bridge function when it is opened,
 * and a write throws unless the shell reports success.
 */
import { bytesOf } from '@/lib/printing/bytes';
import { escposToHtml } from '@/lib/printing/escpos-html';
import { type PrinterRecord, queueNameOf } from '@/lib/printing/printer';
import { getElectronApi } from '@/platform/app/runtime';
import { recordPrinterDiag } from '../diagnostics';
import type { Link } from './link';

/** A list that can't be read, or is empty, proves nothing. */
async function isQueueThere(systemName: string): Promise<boolean> {
  const list = await getElectronApi()
    ?.rawPrintList?.()
    .catch(() => null);
  if (!list) return true;
  // An answer with supported false counts as gone, whatever it lists; an empty list counts as
  // there.
  return list.supported && (list.printers.length === 0 || list.printers.some(({ name }) => name === systemName));
}

/** A Windows print queue that passes our bytes on as they are. */
export function openRawQueueLink(printer: PrinterRecord): Link {
  const bridge = getElectronApi();
  if (!bridge?.rawPrintWrite) throw new Error('Windows RAW printing is not available on this computer');
  const systemName = queueNameOf(printer);
  if (!systemName) throw new Error('Windows printer queue name is missing');
  return {
    async write(data) {
      const answer = await bridge.rawPrintWrite?.({ printerName: systemName, data: [...bytesOf(data)] });
      if (answer?.ok) return;
      // A missing answer lands here too: it is recorded with the code raw_write_failed and the
      // general message before the throw.
      const { code, error, win32Error = null, stage = null } = answer ?? {};
      const message = error || 'Windows RAW print failed';
      const detail = { printerId: printer.id, systemName, win32Error, stage };
      recordPrinterDiag('error', `raw.print.${code || 'raw_write_failed'}`, message, detail);
      throw new Error(message);
    },
    isAlive: () => isQueueThere(systemName),
  };
}

/** Any printer of the desktop, through its own driver. */
export function openSystemPrinterLink(printer: PrinterRecord): Link {
  const bridge = getElectronApi();
  if (!bridge?.printHtml) throw new Error('Electron print bridge is unavailable');
  return {
    drawsText: true,
    async write(data) {
      const { name, paperSize } = printer;
      const answer = await bridge.printHtml?.(escposToHtml(data, paperSize), {
        jobName: `POS Receipt - ${name}`,
        deviceName: name,
        silent: true,
        paperSize,
        marginsType: 'none',
      });
      // An object is judged by its ok, since { ok: false } is itself truthy; another kind of
      // answer is taken as a flag.
      if (!(typeof answer === 'object' ? answer.ok : answer)) throw new Error('Electron print request failed');
    },
    isAlive: () => true,
  };
}
