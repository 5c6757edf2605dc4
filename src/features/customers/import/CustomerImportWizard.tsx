/*
 * Walks the user through a customer import in four steps: choose a file, match its columns, look
 * over the outcomes, import. The state and the work live in useImportWizard; the components here
 * draw the current step and pass taps back to that one wizard object. The sheet's body and
 * StepButtons both branch on the step, so a new step has to be handled in both. Templates,
 * reference lists and the report leave through the shared download helper.
 */
import { StyleSheet, View } from 'react-native';
import { ImportColumnRow } from '@/components/import/ImportRows';
import { Banner, Button, Sheet } from '@/components/kit';
import { showErrorToast } from '@/components/overlays/toast';
import {
  CUSTOMER_IMPORT_TARGETS,
  customerCsvTemplate,
  type ImportTarget,
  stopsImport,
  validateCustomerMapping,
} from '@/lib/customers/import/mapping';
import { buildCustomerImportReportCsv } from '@/lib/customers/import/outcomes';
import { delimiterLabel } from '@/lib/documents/csv-reading';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { getInstitutionReferenceCsv, TRUNCATED_NOTICE } from '@/services/customers/import';
import { reportExportService } from '@/services/documents';
import { useThemeColor } from '@/theme/theme-store';
import { Line, layout, TextLink } from '../parts';
import { OutcomeList } from './OutcomeList';
import { type ImportWizard, useImportWizard } from './use-import-wizard';

/**
 * The order of the keys gives the step number in the heading: 'match' has index 1 and reads "Step
 * 2 of 4". The 4 is written out there, so it has to change together with this list.
 */
const STEPS = { file: 'Choose file', match: 'Match columns', review: 'Review', import: 'Import' };

/**
 * A column that is left out is null in the mapping but 'none' in the picker. Columns translates in
 * both directions, so 'none' must not reach the mapping.
 */
const TARGETS: readonly { value: ImportTarget | 'none'; label: string }[] = [
  { value: 'none', label: 'Leave out' },
  ...CUSTOMER_IMPORT_TARGETS.map(({ key, label }) => ({ value: key, label })),
];

const customers = (count: number) => `${formatCount(count)} ${count === 1 ? 'customer' : 'customers'}`;

/**
 * Takes finished text or a promise of it. Wrapping both in one promise brings a rejected text and
 * a failed save to the same toast.
 */
const download = (fileName: string, text: string | Promise<string>) =>
  Promise.resolve(text)
    .then((content) => reportExportService.exportCsv({ fileName, content }))
    .catch((error) => showErrorToast(messageOr(error, 'Could not save the file')));

interface CustomerImportWizardProps {
  storeId: string;
  actorUserId: string;
  onClose(): void;
  onViewUnclaimed(): void;
}

export function CustomerImportWizard(props: CustomerImportWizardProps) {
  const wizard = useImportWizard(props.storeId, props.actorUserId);
  const { step, isBusy, validation, results } = wizard;
  // Both parts are needed: isBusy is also true while the rows are being validated, when the step
  // is still 'match'. During a run, closing the sheet asks the import to stop and leaves the
  // wizard open, so the results can still be seen.
  const isRunning = step === 'import' && isBusy;
  // Results add up over retries, so this counts every row imported since the wizard opened and not
  // just those of the last run.
  const imported = [...results.values()].filter(({ status }) => status === 'imported').length;
  const report = () =>
    download('customer-import-report.csv', buildCustomerImportReportCsv(validation?.outcomes ?? [], { results }));
  // The sheet scrolls by itself for the first two steps alone. The later ones show OutcomeList,
  // which brings its own scrolling list.
  return (
    <Sheet
      visible
      scroll={step === 'file' || step === 'match'}
      title="Import customers"
      onClose={isRunning ? wizard.stop : props.onClose}
      footer={
        <View style={layout.row}>
          <StepButtons {...props} wizard={wizard} />
        </View>
      }
    >
      <View style={styles.body}>
        <Line look="small">{`Step ${Object.keys(STEPS).indexOf(step) + 1} of 4 · ${STEPS[step]}`}</Line>
        {wizard.error && <Banner tone="danger" title={wizard.error} />}
        {step === 'file' && (
          <>
            <Line>Save your customer list as a CSV file, with one customer on each row. Only the name is needed.</Line>
            <Line look="small">
              Every imported customer starts Unclaimed. Sales Reps tidy them up and use Assign to me to move them into
              Mine.
            </Line>
            <View style={layout.wrap}>
              <TextLink
                label="Download the template"
                onPress={() => download('customer-template.csv', customerCsvTemplate())}
              />
              <TextLink
                label="Download institution IDs"
                onPress={() => download('institution-reference.csv', getInstitutionReferenceCsv(props.storeId))}
              />
            </View>
          </>
        )}
        {step === 'match' && <Columns wizard={wizard} />}
        {isRunning && <Progress done={wizard.progress?.done ?? 0} total={wizard.waitingCount} />}
        {(step === 'review' || step === 'import') && !isRunning && (
          <>
            {step === 'import' && (
              <Banner
                tone={wizard.waitingCount > 0 ? 'warning' : 'success'}
                title={`${customers(imported)} imported`}
              />
            )}
            {validation?.truncated && <Banner tone="warning" title={TRUNCATED_NOTICE} />}
            <OutcomeList wizard={wizard} />
            <TextLink label="Download the report" onPress={report} />
          </>
        )}
      </View>
    </Sheet>
  );
}

/**
 * Picks the footer for the current step. The early returns matter: a running import is dealt with
 * before the last block, which can then treat 'import' as a run that has ended.
 */
function StepButtons({ wizard, onClose, onViewUnclaimed }: CustomerImportWizardProps & { wizard: ImportWizard }) {
  const { step, isBusy, waitingCount } = wizard;
  const secondary = (title: string, onPress: () => void) => (
    <Button title={title} variant="secondary" onPress={onPress} />
  );
  const primary = (title: string, onPress: () => void, disabled = false) => (
    <Button title={title} style={layout.fill} disabled={disabled} loading={isBusy} onPress={onPress} />
  );
  if (step === 'file') return primary('Choose file', wizard.chooseFile);
  // Review stays disabled while any issue of the mapping stops the import. The headers are left
  // out here because just the yes or no counts; Columns passes them and shows the messages.
  if (step === 'match') {
    return (
      <>
        {secondary('Back', () => wizard.setStep('file'))}
        {primary('Review', wizard.review, validateCustomerMapping(wizard.mapping, []).some(stopsImport))}
      </>
    );
  }
  if (step === 'import' && isBusy) return secondary('Stop', wizard.stop);
  // Rows that were tried but not imported still wait. If 10 of 12 went through, the button offers
  // "Import 2 customers" and starts a retry; with none left it leads to the unclaimed customers.
  const isDone = step === 'import' && waitingCount === 0;
  return (
    <>
      {step === 'review' ? secondary('Back', () => wizard.setStep('match')) : secondary('Close', onClose)}
      {isDone
        ? primary('View unclaimed', onViewUnclaimed)
        : primary(`Import ${customers(waitingCount)}`, wizard.startImport, waitingCount === 0)}
    </>
  );
}

/**
 * Shows one picker for each column of the file, with the issues of the mapping above them. A
 * change replaces the target at that one position and copies the rest, so the mapping keeps the
 * order of the file's columns.
 */
function Columns({ wizard: { file, mapping, setMapping } }: { wizard: ImportWizard }) {
  if (!file) return null;
  const { headers, samples, rowCount, delimiter } = file.sniff;
  // A column is known by its position, because two headers may have the same text. The position
  // serves as the row's key and as the index into samples and mapping.
  const columns = headers.map((header, column) => ({ header, column }));
  return (
    <>
      <Line>{`${file.name} · ${formatCount(rowCount)} rows · ${delimiterLabel(delimiter)}`}</Line>
      {validateCustomerMapping(mapping, headers).map((issue) => (
        <Banner key={issue.message} tone={stopsImport(issue) ? 'danger' : 'warning'} title={issue.message} />
      ))}
      {columns.map(({ header, column }) => (
        <ImportColumnRow
          key={column}
          header={header}
          samples={samples[column]?.join(', ') || 'Empty'}
          label="Goes to"
          value={mapping[column] ?? 'none'}
          options={TARGETS}
          onChange={(chosen) =>
            setMapping(mapping.map((target, at) => (at !== column ? target : chosen === 'none' ? null : chosen)))
          }
        />
      ))}
    </>
  );
}

/**
 * The total is the number of waiting rows, which stands still while the batch runs because results
 * are merged in after it ends. With 3 of 12 done the bar is 25% wide.
 */
function Progress({ done, total }: { done: number; total: number }) {
  const colors = useThemeColor();
  return (
    <>
      <Line look="strong">{`${formatCount(done)} of ${customers(total)}`}</Line>
      <View
        accessibilityRole="progressbar"
        accessibilityLabel="Importing"
        style={[styles.track, { backgroundColor: colors.surfaceMuted }]}
      >
        <View style={[styles.track, { width: `${(100 * done) / total}%`, backgroundColor: colors.primary }]} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({ body: { gap: 12, flexShrink: 1 }, track: { height: 8, borderRadius: 4 } });
