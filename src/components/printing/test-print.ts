import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { loadPrinterService } from './use-printer';

/** Never throws: the person is told what became of the page. */
export async function printTestPage(printerId: string): Promise<void> {
  try {
    await (await loadPrinterService()).printTestPage(printerId);
    showAlert('Success', 'Test print sent! Check your printer.');
  } catch (error) {
    showAlert('Test Failed', messageOr(error, 'Could not print test page'));
  }
}
