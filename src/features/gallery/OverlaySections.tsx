/*
 * Opens each kind of overlay from a button and prints or exports a sample stock list. Alerts,
 * action sheets, confirmations and toasts are plain function calls that need nothing rendered
 * here. The modals and sheets are rendered all the time and compare their own name with one shared
 * state value to know whether they are visible. The export menu and the document buttons draw on
 * the same low stock data, so print, PDF and CSV describe the same rows.
 */
import { useState } from 'react';
import { CustomDateRangeModal, DatePickerField } from '@/components/dates';
import { buildReportExportMenuItems, type DocumentPrintJob, useDocumentPrint } from '@/components/documents';
import { AnchoredMenu, type AnchoredMenuItem, Button, Sheet, TextField } from '@/components/kit';
import { confirm, showActionSheet, showAlert } from '@/components/overlays/alerts';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { showErrorToast, showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { reportExportService } from '@/services/documents';
import { LOW_STOCK, lowStockCsv, lowStockPage } from './low-stock';
import { Row, Section } from './Section';

/**
 * Names the overlay that is showing, or null for none. One value instead of a flag for each means
 * two can't be open together. A new overlay needs a name here, a button that sets it and a visible
 * check against it.
 */
type Open = 'sheet' | 'scrolling' | 'question' | 'removal' | 'notice' | 'range' | null;

/**
 * The const assertions keep the styles as exact words where the array would otherwise widen them
 * to string. No entry has a handler of its own.
 */
const ACTIONS = [
  { text: 'Print receipt' },
  { text: 'Return items' },
  { text: 'Void sale', style: 'destructive' as const },
  { text: 'Cancel', style: 'cancel' as const },
];

/**
 * The separator still has a key, to set it apart from its neighbours, and an empty label, as it
 * has no words to show. Remove is disabled to show that state.
 */
const MENU: AnchoredMenuItem[] = [
  { key: 'edit', label: 'Edit', icon: 'create-outline' },
  { key: 'copy', label: 'Duplicate' },
  { key: 'rule', label: '', type: 'separator' },
  { key: 'remove', label: 'Remove', icon: 'trash-outline', disabled: true },
];

/**
 * Carries the page builder itself, not its result, so the HTML is made only when something calls
 * it. Being outside the component, the job is the same object on every render. The row count comes
 * from the data and is 48.
 */
const LOW_STOCK_JOB: DocumentPrintJob = { title: 'Low stock', buildA4: lowStockPage, rowCount: LOW_STOCK.length };

export function OverlaySections() {
  const [open, setOpen] = useState<Open>(null);
  // The end is left empty so that the range opens unfinished. The error is worked out from it on
  // each render: '' gives 'Choose the last day too.', and any chosen day gives null. That is why
  // onClearError has nothing to do.
  const [range, setRange] = useState({ start: '2025-03-01', end: '' });
  // Hides the browser's global document inside this component. The menu and both buttons in the
  // Documents section share this one object, and its busy flag drives the spinner on the A4
  // button.
  const document = useDocumentPrint('report', LOW_STOCK_JOB);
  // Touches only the open overlay. The range keeps its days, so they are still there the next time
  // the dates are opened.
  const close = () => setOpen(null);
  const menu = buildReportExportMenuItems({
    // The CSV text is built on the press, not on each render. The void drops the promise, so the
    // handler itself returns nothing.
    onExportCsv: () => void reportExportService.exportCsv({ fileName: 'low-stock', content: lowStockCsv() }),
    onExportPdf: () => void document.savePdf(),
    printTitle: 'Low stock',
    buildPrintHtml: lowStockPage,
  });
  // The overlays stand beside the sections, not inside them, as their place in the page does not
  // matter while they are closed. The notice passes no onCancel, so here its one way to close is
  // the OK button.
  return (
    <>
      <Section title="Alerts, sheets and menus">
        <Row>
          <Button title="Alert" variant="outline" onPress={() => showAlert('Saved', 'The price is in force now.')} />
          <Button title="Actions" variant="outline" onPress={() => showActionSheet('Sale T-1042', '₵84.00', ACTIONS)} />
          <Button
            title="Confirmation"
            variant="outline"
            onPress={() => confirm('Bounce this cheque?', 'The customer owes it again.', { destructive: true })}
          />
          <Button title="Question" variant="outline" onPress={() => setOpen('question')} />
          <Button title="Removal" variant="outline" onPress={() => setOpen('removal')} />
          <Button title="Notice" variant="outline" onPress={() => setOpen('notice')} />
          <Button title="Sheet" variant="outline" onPress={() => setOpen('sheet')} />
          <Button title="Long sheet" variant="outline" onPress={() => setOpen('scrolling')} />
          <Button title="Custom dates" variant="outline" onPress={() => setOpen('range')} />
          <AnchoredMenu items={menu}>
            {({ triggerRef, onPress }) => <Button ref={triggerRef} title="Menu" variant="outline" onPress={onPress} />}
          </AnchoredMenu>
          <AnchoredMenu items={MENU} placement="above" extra={<DatePickerField label="Due date" onChange={() => {}} />}>
            {({ triggerRef, onPress }) => (
              <Button ref={triggerRef} title="Menu above" variant="outline" onPress={onPress} />
            )}
          </AnchoredMenu>
        </Row>
        <Row>
          <Button title="Success" variant="secondary" onPress={() => showSuccessToast('Price saved')} />
          <Button title="Info" variant="secondary" onPress={() => showInfoToast('Synced 3 changes')} />
          <Button title="Warning" variant="secondary" onPress={() => showWarningToast('Choose a partner first.')} />
          <Button title="Error" variant="secondary" onPress={() => showErrorToast('Could not print the receipt.')} />
        </Row>
      </Section>

      <Section title="Documents">
        <Row>
          <Button title="Print A4" loading={document.busy} onPress={() => void document.print()} />
          <Button title="Save PDF" variant="outline" onPress={() => void document.savePdf()} />
        </Row>
      </Section>

      <ConfirmModal
        visible={open === 'question'}
        title="Start a new day?"
        message="Yesterday's takings were ₵2,064.50."
        onConfirm={close}
        onCancel={close}
      />
      <ConfirmModal
        visible={open === 'removal'}
        icon="trash-outline"
        confirmStyle="destructive"
        title="Clear the cart?"
        message="All 12 items are taken out. This can't be undone."
        confirmText="Clear cart"
        onConfirm={close}
        onCancel={close}
      />
      <ConfirmModal
        visible={open === 'notice'}
        icon="checkmark-circle-outline"
        title="Day closed"
        message="The takings are on their way to the owner."
        confirmText="OK"
        onConfirm={close}
      />
      <Sheet visible={open === 'sheet'} onClose={close} title="Add a note">
        <TextField label="Note" placeholder="What the customer asked for" />
        <Button title="Save note" fullWidth onPress={close} style={{ marginTop: 16 }} />
      </Sheet>
      <Sheet visible={open === 'scrolling'} onClose={close} title="New customer" scroll>
        {['First name', 'Last name', 'Phone number', 'E-mail', 'Street', 'Town', 'Region', 'Credit limit'].map(
          (label) => (
            <TextField key={label} label={label} containerStyle={{ marginBottom: 16 }} />
          ),
        )}
        <Button title="Add customer" fullWidth onPress={close} />
      </Sheet>
      <CustomDateRangeModal
        visible={open === 'range'}
        startYmd={range.start}
        endYmd={range.end}
        onChangeStart={(start) => setRange({ ...range, start })}
        onChangeEnd={(end) => setRange({ ...range, end })}
        error={range.end ? null : 'Choose the last day too.'}
        onClearError={() => {}}
        onCancel={close}
        onApply={close}
      />
    </>
  );
}
