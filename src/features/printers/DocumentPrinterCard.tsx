/*
 * Lets the user choose how A4 documents are printed: on which system printer, with or without the
 * dialog, and which receipt-capable document kinds go to A4 regardless. The choices live in the
 * document print store, and each press writes there directly, so there is no save step. The
 * printer list is read once when the card mounts and decides whether the printer choice appears at
 * all.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { printDocumentA4 } from '@/components/documents/print-document';
import { Banner, Button, Card } from '@/components/kit';
import { Heading, Hint, layout } from '@/components/printing/parts';
import { DOCUMENT_KIND_ORDER, DOCUMENT_KINDS } from '@/lib/documents/kinds';
import { type A4PrinterOption, buildA4PrinterOptions, isSavedA4PrinterMissing } from '@/lib/printing/queue-kinds';
import { getElectronApi } from '@/platform/app/runtime';
import { useAuthStore } from '@/stores/auth-store';
import { useDocumentPrintStore } from '@/stores/document-print-store';
import { buildA4TestPageHtml } from './a4-test-page';
import { OptionRow } from './OptionRow';

/** Only the desktop shell can name the system's printers. Elsewhere the print dialog asks. */
function useA4Options(): A4PrinterOption[] | null {
  // Null means there is no list: not the desktop shell, still loading, or the read failed. An
  // empty array is different, as it still shows the choice with "Ask every time" alone.
  const [options, setOptions] = useState<A4PrinterOption[] | null>(null);
  // Runs once per mount, so a printer added later appears only after the card is mounted again.
  // Without the desktop API the optional chain stops before then and catch, and options stay null.
  useEffect(() => {
    getElectronApi()
      ?.getPrinters?.()
      .then((queues) => setOptions(buildA4PrinterOptions(queues)))
      .catch((error) => console.warn('[PrinterSettings] Could not list the system printers:', error));
  }, []);
  return options;
}

export function DocumentPrinterCard() {
  const { a4PrinterName, a4PrinterLabel, a4Silent, targets, setA4Printer, setA4Silent, setTarget } =
    useDocumentPrintStore();
  const outletName = useAuthStore((state) => state.selectedStore?.name ?? '');
  const options = useA4Options();
  const [isTesting, setIsTesting] = useState(false);

  // The busy flag is cleared in finally, so the button is released whether the print succeeds or
  // fails.
  const test = () => {
    setIsTesting(true);
    const buildA4 = () => buildA4TestPageHtml(outletName, a4PrinterLabel);
    void printDocumentA4({ title: 'A4 test page', noun: 'Test page', buildA4 }).finally(() => setIsTesting(false));
  };

  // The printer's label is stored along with its name so that the warning can still name a printer
  // that has left the list. The warning waits for a list, so a failed read doesn't report the
  // printer as missing. A document kind is switched off by writing null rather than another
  // target.
  return (
    <Card style={layout.stack}>
      <Heading>Documents (A4)</Heading>
      <Hint>{`Reports, statements and stock sheets.${options ? '' : ' You choose the printer in the print dialog.'}`}</Hint>
      {options && isSavedA4PrinterMissing(a4PrinterName, options) ? (
        <Banner tone="warning">{`${a4PrinterLabel} is no longer on this computer. Choose another printer.`}</Banner>
      ) : null}
      {options ? (
        <View role="radiogroup" accessibilityLabel="A4 printer">
          <OptionRow label="Ask every time" selected={!a4PrinterName} onPress={() => setA4Printer(null)} />
          {options.map(({ name, label, isDefault }) => (
            <OptionRow
              key={name}
              label={label}
              hint={isDefault ? 'System default' : undefined}
              selected={name === a4PrinterName}
              onPress={() => setA4Printer(name, label)}
            />
          ))}
        </View>
      ) : null}
      {a4PrinterName ? (
        <OptionRow
          kind="checkbox"
          label="Print without the dialog"
          selected={a4Silent}
          onPress={() => setA4Silent(!a4Silent)}
        />
      ) : null}
      {DOCUMENT_KIND_ORDER.filter((kind) => DOCUMENT_KINDS[kind].receiptCapable).map((kind) => (
        <OptionRow
          key={kind}
          kind="checkbox"
          label={`${DOCUMENT_KINDS[kind].label} always on A4`}
          hint={DOCUMENT_KINDS[kind].description}
          selected={targets[kind] === 'a4'}
          onPress={() => setTarget(kind, targets[kind] === 'a4' ? null : 'a4')}
        />
      ))}
      <Button variant="secondary" title="Print A4 test page" loading={isTesting} onPress={test} />
    </Card>
  );
}
