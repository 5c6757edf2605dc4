/*
 * Lays out the printer settings: the receipt printers in one column, and the print queue, A4
 * documents, customer display and support details in the other. Printers, jobs and connection
 * state come from usePrinter, while the screen itself only remembers which dialog is open and for
 * which printer. The cards' buttons set that state, and the wizard and the configuration modal at
 * the end of the tree follow it.
 */
import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Button, Card, EmptyState, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { useOpenCashDrawerAction } from '@/components/printing/use-open-cash-drawer';
import { usePrinter } from '@/components/printing/use-printer';
import { CopyPrinterSupportDetailsButton } from '@/components/printing/wizard/CopyPrinterSupportDetailsButton';
import { PrinterSetupWizard } from '@/components/printing/wizard/PrinterSetupWizard';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { isUnprintedJob, type PrinterRecord } from '@/lib/printing/printer';
import { CustomerDisplayCard } from './CustomerDisplayCard';
import { DocumentPrinterCard } from './DocumentPrinterCard';
import { PrinterCard } from './PrinterCard';
import { PrinterConfigurationModal } from './PrinterConfigurationModal';
import { saveScaling } from './printer-actions';
import { QueueCard } from './QueueCard';

/**
 * Width handed to the report layout. Whether the columns stand side by side depends on
 * KIT_WIDE_BREAKPOINT instead, so changing one doesn't move the other.
 */
const TWO_COLUMNS_WIDTH = 1040;

export function EnhancedPrinterSettingsScreen() {
  const goBack = useSafeBackHandler();
  const isWide = useWindowDimensions().width >= KIT_WIDE_BREAKPOINT;
  const { ready, printers, jobs, isConnected } = usePrinter();
  const drawer = useOpenCashDrawerAction();
  // Null is closed, an empty object opens the wizard for a new printer, and an object with a
  // printer sets that one up again.
  const [wizard, setWizard] = useState<{ printer?: PrinterRecord } | null>(null);
  // Holds the record as it was when settings were pressed, so later changes to the printers list
  // don't reach an open modal.
  const [configured, setConfigured] = useState<PrinterRecord | null>(null);
  // On a wide window both columns get flex 1 and split the row evenly. Otherwise they stack,
  // printers first.
  const column = [styles.column, isWide && styles.half];

  // The empty state waits for ready, so "No receipt printer yet" doesn't flash while the list is
  // still loading. The modal is mounted only while a printer is configured and so starts afresh
  // each time, whereas the wizard stays mounted and is shown through visible.
  return (
    <ReportScreenLayout title="Printers" onBack={goBack} columnWidth={TWO_COLUMNS_WIDTH}>
      <View style={[styles.column, isWide && styles.columns]}>
        <View style={column}>
          {printers.map((printer) => (
            <PrinterCard
              key={printer.id}
              printer={printer}
              isConnected={isConnected(printer.id)}
              drawer={drawer}
              onSetup={() => setWizard({ printer })}
              onSettings={() => setConfigured(printer)}
            />
          ))}
          {printers.length ? <Button variant="secondary" title="Add printer" onPress={() => setWizard({})} /> : null}
          {ready && !printers.length ? (
            <Card>
              <EmptyState
                icon="print-outline"
                title="No receipt printer yet"
                description="Connect one to print receipts and price labels."
                actionLabel="Add printer"
                onAction={() => setWizard({})}
              />
            </Card>
          ) : null}
        </View>
        <View style={column}>
          <QueueCard jobs={jobs.filter(isUnprintedJob)} printers={printers} />
          <DocumentPrinterCard />
          <CustomerDisplayCard />
          <CopyPrinterSupportDetailsButton />
        </View>
      </View>
      {configured ? (
        <PrinterConfigurationModal printer={configured} onClose={() => setConfigured(null)} onSave={saveScaling} />
      ) : null}
      <PrinterSetupWizard
        visible={wizard !== null}
        printer={wizard?.printer}
        onCancel={() => setWizard(null)}
        onComplete={() => {
          // Finishing and cancelling both close the wizard, but only finishing confirms with an
          // alert.
          setWizard(null);
          showAlert('Success', 'Printer configured successfully!');
        }}
      />
    </ReportScreenLayout>
  );
}

/**
 * The outer container and both inner columns share the column style, so the 16-point gap also
 * separates the two stacks on a narrow window.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', alignItems: 'flex-start' },
  column: { gap: 16 },
  half: { flex: 1 },
});
