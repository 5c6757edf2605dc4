/*
 * Leads a person from the kind of connection to a printer with its settings saved. One step value
 * decides which screen the sheet shows; the screens report back through callbacks that set the
 * next step. USB setup, browser pairing and scanning all end in the same questions, once they have
 * a printer record. The last question saves the answers and hands them to the caller. Back from
 * the first question goes to the choice of method, or closes the wizard if it was opened for a
 * given printer.
 */
import { useState } from 'react';
import { View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Banner, Button, Sheet } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import {
  getPlatformPrintCapabilities,
  methodDescription,
  methodLabel,
  PRINT_METHODS,
  type PrintMethodId,
} from '@/lib/printing/capabilities';
import type { PrinterRecord } from '@/lib/printing/printer';
import { isNative } from '@/platform/app/runtime';
import { chooseReceiptDialog } from '@/services/documents/saved-printers';
import { enhancedPrinterService as service } from '@/services/printing/printers';
import type { DiscoveryType } from '@/services/printing/printers/setup/discovery';
import type { WithoutPrinter } from '@/stores/printer-setup-prompt';
import { Hint, Label, layout, SheetHead } from '../parts';
import { printTestPage } from '../test-print';
import { usePrinter } from '../use-printer';
import { Choice } from './Choice';
import { pairFromBluetoothList, pairFromPortPicker } from './connect-printer';
import { type Answers, answersOf, QUESTION_ORDER, QUESTIONS, settingsOf } from './questions';
import { ScanStep } from './ScanStep';
import { UsbAutoSetupPanel } from './UsbAutoSetupPanel';
import { Working } from './Working';

export interface PrinterSetupWizardProps {
  visible: boolean;
  /** A saved printer to go through the questions with again. */
  printer?: PrinterRecord | null;
  onCancel: () => void;
  /** The receipt for which the setup was opened, for somebody who wants it without a receipt printer. */
  withoutPrinter?: WithoutPrinter | null;
  /** The answers are saved on the printer by then. */
  onComplete: (printerId: string, profileId: string, config: Pick<PrinterRecord, 'paperSize' | 'characterSet'>) => void;
}

/**
 * Each step carries the data its screen needs, so the questions cannot be reached without a
 * printer and a set of answers.
 */
type Step =
  | { name: 'method' | 'usb_auto' | 'pairing' }
  | { name: 'scanning'; type: DiscoveryType }
  | { name: 'questions'; printer: PrinterRecord; answers: Answers };

/**
 * Keyed by the method type, so a new method does not compile until it has an icon.
 */
const METHOD_ICONS: Record<PrintMethodId, IconName> = {
  usb_serial: 'hardware-chip-outline',
  device_builtin: 'phone-portrait-outline',
  bluetooth_ble: 'bluetooth',
  bluetooth_spp: 'bluetooth',
  wifi_tcp: 'wifi',
  electron_system: 'desktop-outline',
  fallback_pdf: 'share-outline',
  fallback_browser: 'print-outline',
};

/**
 * What is already known is spread last and therefore wins over the answers read from the printer's
 * record.
 */
const questionsFor = (printer: PrinterRecord, known?: Partial<Answers>): Step => ({
  name: 'questions',
  printer,
  answers: { ...answersOf(printer), ...known },
});

/** From no printer to a saved and connected default printer. Each opening starts anew. */
export function PrinterSetupWizard(props: PrinterSetupWizardProps) {
  // Hiding the wizard unmounts the run and drops its step and answers, which is what makes the
  // next opening start fresh.
  return props.visible ? <Run {...props} /> : null;
}

function Run({ printer: given, withoutPrinter, onCancel, onComplete }: PrinterSetupWizardProps) {
  // The given printer sets the first step on mounting; another printer passed while the sheet
  // stays open does not change the step.
  const [step, setStep] = useState<Step>(given ? questionsFor(given) : { name: 'method' });
  const startOver = () => setStep({ name: 'method' });
  const ask = (printer: PrinterRecord) => setStep(questionsFor(printer));

  // Sends each method to its next step. The Bluetooth branch applies outside the native app, where
  // the browser shows its own list; in the native app both Bluetooth methods fall through to the
  // scan. The two fallback methods need no printer: they use the waiting receipt if there is one,
  // and otherwise just explain themselves.
  const choose = async (method: PrintMethodId) => {
    if (method === 'usb_serial') {
      setStep({ name: 'usb_auto' });
    } else if ((method === 'bluetooth_spp' || method === 'bluetooth_ble') && !isNative()) {
      // Set before the wait, so the sheet tells the person to look at the browser's list while
      // that is open.
      setStep({ name: 'pairing' });
      const printer = await (method === 'bluetooth_spp' ? pairFromPortPicker() : pairFromBluetoothList());
      // Without a printer the person is back at the methods; the pairing has already shown why.
      // With one, the printer type is answered in advance and can still be changed in the
      // questions.
      setStep(printer ? questionsFor(printer, { printer_type: 'chinese' }) : { name: 'method' });
    } else if (withoutPrinter && (method === 'fallback_pdf' || method === 'fallback_browser')) {
      // The sheet is closed before the receipt is shared or printed.
      onCancel();
      if (method === 'fallback_pdf') return withoutPrinter.share();
      if (withoutPrinter.isReceipt) void chooseReceiptDialog();
      withoutPrinter.print();
    } else if (method === 'fallback_pdf' || method === 'fallback_browser') {
      showAlert(
        'Fallback printing',
        'You can print receipts as PDF or via the browser print dialog from checkout when no thermal printer is connected. Set up USB, Bluetooth, or Wi‑Fi for automatic receipt printing.',
      );
    } else {
      // The desktop's own printers are listed with the Bluetooth ones.
      setStep({
        name: 'scanning',
        type: method === 'wifi_tcp' ? 'wifi' : method === 'device_builtin' ? 'device' : 'bluetooth',
      });
    }
  };

  return (
    <Sheet visible scroll label="Printer Setup" onClose={onCancel}>
      <View style={layout.stack}>
        <SheetHead title="Printer Setup" onClose={onCancel} />
        {step.name === 'method' ? <MethodStep onChoose={choose} /> : null}
        {step.name === 'pairing' ? <Working>Choose the printer in the browser’s list…</Working> : null}
        {step.name === 'usb_auto' ? <UsbAutoSetupPanel onDone={ask} onBack={startOver} /> : null}
        {step.name === 'scanning' ? <ScanStep type={step.type} onDone={ask} onBack={startOver} /> : null}
        {step.name === 'questions' ? (
          <Questions {...step} onBack={given ? onCancel : startOver} onComplete={onComplete} />
        ) : null}
      </View>
    </Sheet>
  );
}

function MethodStep({ onChoose }: { onChoose: (method: PrintMethodId) => void }) {
  // The methods keep the order of the full list, less those this platform lacks. All notices share
  // one banner, which becomes a warning where the platform is digital only.
  const { methods, recommended, notices, digitalOnly } = getPlatformPrintCapabilities();
  return (
    <View style={layout.list}>
      <Label>How is the printer connected?</Label>
      {PRINT_METHODS.filter((id) => methods[id]).map((id) => (
        <Choice
          key={id}
          icon={METHOD_ICONS[id]}
          label={methodLabel(id)}
          description={methodDescription(id)}
          badge={id === recommended ? 'Recommended' : undefined}
          onPress={() => onChoose(id)}
        />
      ))}
      {notices.length ? <Banner tone={digitalOnly ? 'warning' : 'info'}>{notices.join(' ')}</Banner> : null}
    </View>
  );
}

interface QuestionsProps extends Pick<PrinterSetupWizardProps, 'onComplete'> {
  printer: PrinterRecord;
  answers: Answers;
  onBack: () => void;
}

function Questions({ printer, answers: first, onBack, onComplete }: QuestionsProps) {
  const { isConnected } = usePrinter();
  // Taken over once. The component stays mounted from question to question, so going back shows
  // what was chosen before.
  const [answers, setAnswers] = useState(first);
  const [index, setIndex] = useState(0);
  const [busy, setBusy] = useState<'testing' | 'saving' | null>(null);
  // Back and Continue keep the index within the list; the fallback gives the type a definite
  // question.
  const question = QUESTION_ORDER[index] ?? 'paper_size';
  const isLast = index === QUESTION_ORDER.length - 1;

  // The test and the finish both save first. The test page is asked for by printer id alone, so
  // the chosen answers can reach it just through the saved record. Testing leaves the person on
  // the last question, to change an answer and test again.
  const saveThen = async (action: 'testing' | 'saving') => {
    // The profile id is split off because the caller receives it apart from the paper size and
    // character set.
    const { profileId, ...config } = settingsOf(answers, printer);
    setBusy(action);
    // A rejection becomes null, so it meets the same alert as a save that answers with nothing.
    const saved = await service.updatePrinter(printer.id, { profileId, ...config }).catch(() => null);
    if (!saved) showAlert('Error', 'Failed to save printer configuration');
    else if (action === 'testing') await printTestPage(printer.id);
    else onComplete(printer.id, profileId, config);
    setBusy(null);
  };

  return (
    <View style={layout.stack}>
      <Hint>{`${printer.name} · Step ${index + 1} of ${QUESTION_ORDER.length}`}</Hint>
      {isConnected(printer.id) ? null : (
        <Banner tone="warning">Saved, but not connected. Check that the printer is turned on.</Banner>
      )}
      <Label>{QUESTIONS[question].title}</Label>
      <View style={layout.list}>
        {QUESTIONS[question].options.map(({ value, ...look }) => (
          <Choice
            key={value}
            {...look}
            selected={answers[question] === value}
            onPress={() => setAnswers({ ...answers, [question]: value })}
          />
        ))}
      </View>
      {isLast ? (
        <Button
          variant="ghost"
          title="Print a test page"
          loading={busy === 'testing'}
          onPress={() => saveThen('testing')}
        />
      ) : null}
      <View style={layout.row}>
        <Button
          variant="secondary"
          title="Back"
          style={layout.grow}
          onPress={index ? () => setIndex(index - 1) : onBack}
        />
        <Button
          title="Continue"
          style={layout.grow}
          loading={busy === 'saving'}
          onPress={() => (isLast ? saveThen('saving') : setIndex(index + 1))}
        />
      </View>
    </View>
  );
}
