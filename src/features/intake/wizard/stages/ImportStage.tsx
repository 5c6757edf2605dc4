/*
 * Covers the import from the question before it to the account after it. The stage shows results
 * once the session is done and has a summary, and otherwise asks for confirmation; a separate page
 * stands in while a run is going on. Confirmation and results both start runs through the
 * workbench's publish, without ids for the ready rows and with ids for failed ones to retry. The
 * results page joins the stored session and summary with the present rows and review, so part of
 * what it shows changes as rows are mended.
 */
import { router } from 'expo-router';
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { isRetryableFailure } from '@/lib/intake/buckets';
import { buildImportResultsSummary, intakeImportPrompt, type RunSummary } from '@/lib/intake/import-results';
import type { ImportSession } from '@/lib/intake/wizard';
import { countOf } from '@/lib/text/count';
import { useWorkbenchStyles, WorkbenchButton } from '../../kit';
import { ImportedStock, useImportedStock } from '../../questions/ImportedStock';
import { useWorkbench, useWorkbenchState } from '../../workbench';
import { isLinking } from '../../workbench/cleanup';
import { StagePage } from '../StagePage';
import type { IntakeWizardModel } from '../use-intake-wizard';

interface WizardImportStageProps {
  model: IntakeWizardModel;
  onFix: () => void;
  onAddMore: () => void;
}

export function WizardImportStage(props: WizardImportStageProps) {
  // Both the phase and the summary are needed for results; if either is missing, the confirmation
  // is shown, also when there is no session at all.
  const { importSession } = props.model.wizard;
  // A run that its application didn't outlive has no results: its rows are asked for again.
  if (importSession?.phase === 'done' && importSession.summary)
    return <Results {...props} session={importSession} summary={importSession.summary} />;
  return <Confirm {...props} />;
}

/** Stands in place of every stage while an import runs: its rows can't be changed then. */
export function WizardImportRunning() {
  const styles = useWorkbenchStyles();
  const { requestStop } = useWorkbench();
  const run = useWorkbenchState((state) => state.run);
  // While this is set the button reads "Stopping…" and is disabled, so a stop can't be asked for
  // twice.
  const stopping = useWorkbenchState((state) => state.stopping);
  // Until the catalog was looked through, nobody knows how many rows there are to send.
  const told = run ? `${run.done} of ${run.total} sent · ${run.failed} failed` : 'Checking your catalog…';
  return (
    <StagePage title="Importing…">
      <Card style={{ gap: 12 }}>
        <Text aria-live="polite" style={styles.body}>
          {told}
        </Text>
        <View style={styles.wrap}>
          <WorkbenchButton
            variant="secondary"
            title={stopping ? 'Stopping…' : 'Stop'}
            disabled={stopping}
            onPress={requestStop}
          />
        </View>
      </Card>
    </StagePage>
  );
}

function Confirm({ model: { review, rows } }: WizardImportStageProps) {
  // One call feeds both the ImportedStock block and the import button below, which stays disabled
  // while isOpen is set. A second call for the button could hold a state of its own and miss what
  // was answered in the block.
  const stock = useImportedStock(review.ready);
  const styles = useWorkbenchStyles();
  const { publish } = useWorkbench();
  const ready = review.ready.length;
  // Rows whose failure can be retried have a card and a button of their own. Their ids are passed
  // to publish, whereas the main button passes none.
  const unsure = rows.filter(isRetryableFailure).map(({ id }) => id);
  // The prompt is built twice, each time with one of the two numbers at zero, so that ready rows
  // and retries get separate wording. With 5 ready and 2 to retry the calls are (5, 0) and (0, 2).
  const { message, button } = intakeImportPrompt(ready, 0);
  const retry = intakeImportPrompt(0, unsure.length);
  return (
    <StagePage title="Import">
      <Card style={{ gap: 12 }}>
        <Text style={styles.body}>{message}</Text>
        <Text style={styles.muted}>
          {review.reasons.length
            ? `${countOf(review.reasons.length, 'product')} still ${review.reasons.length === 1 ? 'has' : 'have'} problems and will not be sent.`
            : 'Every product in the draft is ready or already imported.'}
        </Text>
        <ImportedStock {...stock} />
        <View style={styles.wrap}>
          <WorkbenchButton title={button} disabled={!ready || stock.isOpen} onPress={() => void publish()} />
        </View>
      </Card>
      {unsure.length ? (
        <Card style={{ gap: 12 }}>
          <Text style={styles.body}>{retry.message}</Text>
          <View style={styles.wrap}>
            <WorkbenchButton variant="outline" title={retry.button} onPress={() => void publish(unsure)} />
          </View>
        </Card>
      ) : null}
    </StagePage>
  );
}

/**
 * Holds wording for just some of the ways a run can stop. The summary's own message goes first,
 * then this table, then a general sentence for a cause that isn't listed here.
 */
const STOPPED: Partial<Record<NonNullable<RunSummary['stopped']>, string>> = {
  user: 'You stopped the import.',
  save: 'The draft could not be saved on this device, so the import stopped.',
};

/**
 * The summary is passed beside the session because the stage has already checked that it exists;
 * Results can then use it without testing for null.
 */
interface ResultsProps extends WizardImportStageProps {
  session: ImportSession;
  summary: RunSummary;
}

function Results({ model, session, summary, onFix, onAddMore }: ResultsProps) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  // A session may lack these numbers. The two counts then start at zero, and a batch total that is
  // missing or zero gives way to the summary's total.
  const { confirmedCount = 0, batchTotal, heldAtConfirm = 0 } = session;
  const results = buildImportResultsSummary(summary, confirmedCount, batchTotal || summary.total, heldAtConfirm);
  // These lines are left out at zero, while the failed and not sent lines are shown even then. The
  // const assertion keeps each entry a pair of count and text, so the count can be compared as a
  // number.
  const lines = [
    [results.alreadyInCatalog, 'already in catalog'],
    [results.heldBack, 'held back'],
  ] as const;
  // Taken from the rows as they are now, not from the summary. When the summary tells of failures
  // but no row can be retried, the Retry button leads to the fixes instead of starting a run.
  const retryable = model.rows.filter(isRetryableFailure).map(({ id }) => id);
  // What became of the rows that were confirmed stands in the other lines.
  const confirmed = new Set(session.confirmedIds);
  // Only rows outside the confirmed set count as left out; otherwise a row that was sent and
  // failed could be told of twice, as failed and as still to fix.
  const leftOut = model.review.reasons.filter(({ row }) => !confirmed.has(row.id));
  // What another catalog has under its code isn't in this one yet.
  const known = leftOut.filter(({ code, row }) => code === 'catalog' && !row.catalogMatch?.elsewhere).length;
  // Splits the left out rows with no overlap. If 5 were left out and 2 of them are already in this
  // catalog, the page says 2 and 3; a match marked as elsewhere falls among those to fix.
  const toFix = leftOut.length - known;
  // Those that a stopped run didn't reach, and those that were mended since.
  const ready = model.review.ready.length;
  // These are the rows that "Clear imported" hands over. A row with a product id that is still
  // linking is kept out, and with no rows the button is disabled.
  const imported = model.rows.filter((row) => row.publishedProductId && !isLinking(row));
  const stock = useImportedStock(model.review.ready);
  // The text doubles as the key, so lines shown side by side from a list must differ in wording.
  const line = (text: string) => (
    <Text key={text} style={styles.body}>
      {text}
    </Text>
  );
  return (
    <StagePage title="Import results">
      <Card style={{ gap: 8 }}>
        <Text style={[styles.body, { fontWeight: '700' }]}>{`${results.imported} imported`}</Text>
        {results.adopted ? (
          <Text
            style={styles.muted}
          >{`${results.adopted} were already on the server from an earlier attempt. What you changed since isn’t in them: change it on the product’s page.`}</Text>
        ) : null}
        {lines.map(([count, what]) => (count > 0 ? line(`${count} ${what}`) : null))}
        {line(`${results.failed} failed`)}
        {results.skippedDuringRun ? line(`${results.skippedDuringRun} skipped during run`) : null}
        {line(`${results.notSent} not sent`)}
        {known ? line(`${known} left out, already in your catalog`) : null}
        {toFix ? line(`${toFix} left out, still to fix`) : null}
        {summary.stopped ? line(summary.message ?? STOPPED[summary.stopped] ?? 'The import stopped.') : null}
      </Card>
      <ImportedStock {...stock} />
      <View style={styles.wrap}>
        {ready ? (
          <WorkbenchButton
            title={intakeImportPrompt(ready, 0).button}
            disabled={stock.isOpen}
            onPress={() => void workbench.publish()}
          />
        ) : null}
        {results.failed || retryable.length ? (
          <WorkbenchButton
            variant={ready ? 'outline' : 'primary'}
            title="Retry"
            onPress={() => (retryable.length ? void workbench.publish(retryable) : onFix())}
          />
        ) : null}
        <WorkbenchButton variant="secondary" title="Fix problems" onPress={onFix} />
        {results.failed && model.rows.some(({ publishError }) => publishError) ? (
          <WorkbenchButton
            variant="secondary"
            title="Download failed rows CSV"
            onPress={() => void workbench.downloadFailedRows()}
          />
        ) : null}
        <WorkbenchButton variant="ghost" title="Open products" onPress={() => router.push('/merchant/products')} />
        <WorkbenchButton variant="ghost" title="Add more" onPress={onAddMore} />
        <WorkbenchButton
          variant="ghost"
          title="Clear imported"
          disabled={!imported.length}
          onPress={() => void workbench.clearImported(imported)}
        />
      </View>
    </StagePage>
  );
}
