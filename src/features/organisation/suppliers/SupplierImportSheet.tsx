/*
 * Draws the four-step sheet that imports suppliers from a CSV file: choose a file, match its
 * columns, review the rows, see the outcome. The step, file, mapping, plan and result live in
 * useSupplierImport; the components here only read that shared wizard object and call its actions.
 * The footer buttons move between the steps, while the body shows what belongs to the current one.
 * Review and result share one list, in which the outcome of a row takes over from its planned
 * status once the import has answered.
 */
import { FlatList, StyleSheet, View } from 'react-native';
import { ImportColumnRow, ImportOutcomeRow } from '@/components/import/ImportRows';
import { Banner, Button, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { Hint } from '@/components/kit/Words';
import { showErrorToast } from '@/components/overlays/toast';
import {
  buildSupplierTemplateCsv,
  MAX_SUPPLIER_IMPORT_ROWS,
  SUPPLIER_IMPORT_TARGETS,
  type SupplierTarget,
  supplierImportTargetLabel,
  validateSupplierMapping,
} from '@/lib/stock/supplier-import/columns';
import {
  buildSupplierImportReportCsv,
  type SupplierImportResult,
  type SupplierReviewRow,
  supplierOutcomeLabel,
  supplierOutcomeNotes,
} from '@/lib/stock/supplier-import/plan';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { reportExportService } from '@/services/documents';
import { type SupplierImport, useSupplierImport } from './use-supplier-import';

/**
 * The order of the keys matters: the step number is the position in this object plus one, so
 * 'review' at index 2 reads "Step 3 of 4". The total of 4 is written out in that hint and has to
 * follow when a step is added.
 */
const STEPS = { file: 'Choose file', match: 'Match columns', review: 'Review', result: 'Done' };
/**
 * The picker needs a value for a column that is not imported, so 'none' stands for the null of the
 * mapping. Columns converts in both directions.
 */
const TARGETS: readonly { value: SupplierTarget | 'none'; label: string }[] = [
  { value: 'none', label: supplierImportTargetLabel(null) },
  ...SUPPLIER_IMPORT_TARGETS.map(({ key, label }) => ({ value: key, label })),
];

/**
 * Only exactly 1 takes the singular: 0 gives "0 suppliers", 1 gives "1 supplier".
 */
const suppliers = (count: number) => `${formatCount(count)} ${count === 1 ? 'supplier' : 'suppliers'}`;

/**
 * Failures of the export end in a toast here, so the returned promise doesn't reject for them and
 * the buttons can drop it with void.
 */
const download = (fileName: string, content: string) =>
  reportExportService
    .exportCsv({ fileName, content })
    .catch((error) => showErrorToast(messageOr(error, 'Could not save the file')));

/**
 * onImported is called on closing, and only if an import has answered; onClose is called on every
 * close.
 */
interface SupplierImportSheetProps {
  merchantId: string;
  onClose(): void;
  onImported(): void;
  /** Which outlets buy from those that just came in. Absent for whoever may not say so. */
  onAssign?: (supplierIds: ReadonlySet<string>) => void;
}

/**
 * Collects the ids the import gave back. An entry without an id adds nothing, since flatMap
 * flattens the empty array away: ids a, null, b give a set of two. Before there is a result the
 * set is empty.
 */
const importedIds = (result: SupplierImportResult | null) =>
  new Set(result?.results.flatMap(({ supplier_id }) => supplier_id ?? []));

/**
 * Mounted for one import at a time: the wizard state starts with this component and is gone when
 * it unmounts.
 */
export function SupplierImportSheet({ merchantId, onClose, onImported, onAssign }: SupplierImportSheetProps) {
  const wizard = useSupplierImport(merchantId);
  const { step, plan, result, error, includeReview } = wizard;
  const rows = plan?.rows ?? [];
  // Counts the rows that are left out unless the user ticks the box; the box appears only in the
  // review step and only if there is at least one.
  const doubtful = rows.filter(({ status }) => status === 'review').length;
  // Counts distinct supplier ids, so two lines that ended in the same supplier count once in the
  // banner.
  const imported = importedIds(result).size;
  // The list is told to reload only if the import has answered, so leaving at an earlier step
  // costs no request. Both the sheet's own close and the Done button come through here; 'Assign to
  // outlets' does not.
  const close = () => {
    if (result) onImported();
    onClose();
  };
  // The sheet scrolls only in the first two steps. Later it holds a FlatList, which has to scroll
  // by itself: inside another vertical scroll view it would lose its windowing and render far more
  // rows than are visible.
  return (
    <Sheet
      visible
      scroll={step === 'file' || step === 'match'}
      title="Import suppliers"
      onClose={close}
      footer={
        <View style={styles.buttons}>
          <StepButtons wizard={wizard} onClose={close} onAssign={onAssign && (() => onAssign(importedIds(result)))} />
        </View>
      }
    >
      <View style={styles.body}>
        <Hint>{`Step ${Object.keys(STEPS).indexOf(step) + 1} of 4 · ${STEPS[step]}`}</Hint>
        {error ? <Banner tone="danger" title={error} /> : null}
        {step === 'file' ? (
          <>
            <Hint>
              {`Save your list as a CSV file, with one supplier on each row. Only the name is needed. At most ${formatCount(MAX_SUPPLIER_IMPORT_ROWS)} suppliers a file.`}
            </Hint>
            <Button
              title="Download the template"
              variant="ghost"
              style={styles.link}
              onPress={() => void download('supplier-template.csv', buildSupplierTemplateCsv())}
            />
          </>
        ) : null}
        {step === 'match' ? <Columns wizard={wizard} /> : null}
        {step === 'review' || step === 'result' ? (
          <>
            {result ? <Banner tone="success" title={`${suppliers(imported)} imported`} /> : null}
            {plan?.truncated ? (
              <Banner
                tone="warning"
                title={`Stopped at ${formatCount(MAX_SUPPLIER_IMPORT_ROWS)} suppliers. Put the rest into another file.`}
              />
            ) : null}
            {step === 'review' && doubtful > 0 ? (
              <CheckRow
                label={`Also import ${suppliers(doubtful)} that may be there already`}
                checked={includeReview}
                onChange={wizard.setIncludeReview}
              />
            ) : null}
            <Outcomes rows={rows} result={result} />
            <Button
              title="Download the report"
              variant="ghost"
              style={styles.link}
              onPress={() =>
                void download('supplier-import-report.csv', buildSupplierImportReportCsv(rows, { result }))
              }
            />
          </>
        ) : null}
      </View>
    </Sheet>
  );
}

/**
 * Picks the footer buttons for the current step. onAssign arrives already bound to the imported
 * ids, and is undefined for users who may not assign, which hides that button.
 */
function StepButtons(props: { wizard: SupplierImport; onClose(): void; onAssign?: () => void }) {
  const { wizard, onClose, onAssign } = props;
  const { step, isBusy, count, setStep } = wizard;
  // Disabled while a request runs, so nobody can step back and have the answer then push them
  // forward again.
  const secondary = (title: string, onPress: () => void) => (
    <Button title={title} variant="secondary" disabled={isBusy} onPress={onPress} />
  );
  // Shows the running request as loading; the disabled argument is for reasons of the step itself,
  // such as an unfinished mapping.
  const primary = (title: string, onPress: () => void, disabled = false) => (
    <Button title={title} style={styles.grows} disabled={disabled} loading={isBusy} onPress={onPress} />
  );
  switch (step) {
    case 'file':
      // Choosing a file doesn't raise isBusy, so this button stays usable while the picker is
      // open.
      return primary('Choose file', wizard.chooseFile);
    // Only the number of problems matters here, so no headers are passed; Columns calls the same
    // check with the headers to show the messages.
    case 'match':
      return (
        <>
          {secondary('Back', () => setStep('file'))}
          {primary('Review', wizard.review, validateSupplierMapping(wizard.mapping, []).length > 0)}
        </>
      );
    // Going back keeps the file and the mapping. The next review replaces the plan, so a corrected
    // mapping is checked anew.
    case 'review':
      return (
        <>
          {secondary('Back', () => setStep('match'))}
          {primary(`Import ${suppliers(count)}`, wizard.startImport, count === 0)}
        </>
      );
    case 'result':
      return (
        <>
          {onAssign ? secondary('Assign to outlets', onAssign) : null}
          {primary('Done', onClose)}
        </>
      );
  }
}

/**
 * Renders one row for each column of the file. The mapping is an array parallel to the headers:
 * position 2 holds the target of the third column, or null if it is not imported. A choice copies
 * the array with that one position replaced; a target that another column already has is not taken
 * away from it.
 */
function Columns({ wizard: { file, mapping, setMapping } }: { wizard: SupplierImport }) {
  if (!file) return null;
  const { headers, samples, rowCount } = file.sniff;
  return (
    <>
      <Hint>{`${file.name} · ${formatCount(rowCount)} rows`}</Hint>
      {validateSupplierMapping(mapping, headers).map(({ message }) => (
        <Banner key={message} tone="danger" title={message} />
      ))}
      {headers.map((header, column) => (
        <ImportColumnRow
          // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name, and none moves
          key={column}
          header={header}
          samples={samples[column]?.join(' · ') || 'No values in the first rows'}
          label="Import as"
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
 * Tones for rows that have no import outcome yet, keyed by the status from the review.
 */
const TONES = { ready: 'success', review: 'warning', skipped: 'neutral' } as const;

/**
 * Rows and results are joined by the line number of the file, not by position, so results may come
 * in another order or lack some lines. The line is also the list key and so has to be unique among
 * the rows.
 */
function Outcomes({ rows, result }: { rows: readonly SupplierReviewRow[]; result: SupplierImportResult | null }) {
  const results = new Map(result?.results.map((entry) => [entry.line, entry]));
  return (
    <FlatList
      data={rows}
      keyboardShouldPersistTaps="handled"
      keyExtractor={({ line }) => String(line)}
      style={styles.list}
      windowSize={5}
      tabIndex={0}
      ListEmptyComponent={<Hint>No suppliers in this file.</Hint>}
      renderItem={({ item }) => {
        // Undefined before the import and for lines the answer doesn't mention; such rows keep
        // showing their planned status.
        const own = results.get(item.line);
        // A ready row with notes will be imported but has something to tell. With one note it
        // reads "Ready · warnings" in the warning tone; as soon as it has a result of its own,
        // that decides: success if imported, neutral otherwise.
        const warns = !own && item.status === 'ready' && item.notes.length > 0;
        return (
          <ImportOutcomeRow
            line={item.line}
            name={item.name}
            status={warns ? 'Ready · warnings' : supplierOutcomeLabel(item, own)}
            tone={warns ? 'warning' : own ? (own.status === 'imported' ? 'success' : 'neutral') : TONES[item.status]}
            contact={item.contact}
            notes={supplierOutcomeNotes(item, own)}
          />
        );
      }}
    />
  );
}

/**
 * The list asks for a height of 360 but may shrink, and so may the body around it, which leaves
 * room for the banners and buttons on a low screen.
 */
const styles = StyleSheet.create({
  body: { gap: 12, flexShrink: 1 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  grows: { flex: 1 },
  link: { alignSelf: 'flex-start' },
  list: { height: 360, flexGrow: 0, flexShrink: 1 },
});
