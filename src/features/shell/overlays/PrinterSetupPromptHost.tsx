/*
 * Loads the wizard when the prompt store first becomes visible, then keeps it mounted and passes
 * the store's visible flag on to it. Cancelling and completing go back to the store.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import type { PrinterSetupWizardProps } from '@/components/printing/wizard/PrinterSetupWizard';
import { usePrinterSetupPrompt } from '@/stores/printer-setup-prompt';

/** Shows the setup wizard for whichever screen found no printer. Its code comes with the first such request. */
export function PrinterSetupPromptHost() {
  const { visible, withoutPrinter, close, finish } = usePrinterSetupPrompt();
  const [Wizard, setWizard] = useState<ComponentType<PrinterSetupWizardProps> | null>(null);
  useEffect(() => {
    if (!visible) return;
    // The component is wrapped in a function because a state setter would call a bare one as an
    // updater.
    loadWizard().then(
      ({ PrinterSetupWizard }) => setWizard(() => PrinterSetupWizard),
      () => {
        // Closing makes the next request change visible again, which starts another try.
        close();
        showErrorToast('Could not open the printer setup. Check the connection and try again.');
      },
    );
  }, [visible, close]);
  if (!Wizard) return null;
  return <Wizard visible={visible} withoutPrinter={withoutPrinter} onCancel={close} onComplete={() => finish()} />;
}

const loadWizard = () => import('@/components/printing/wizard/PrinterSetupWizard');
