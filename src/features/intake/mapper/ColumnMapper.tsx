/*
 * Shows a list that waits to be added, asks what its columns and amounts mean, and adds it to the
 * draft. The list with all answers lives in the workbench: each answer writes a changed selection
 * there, which comes back as a prop and is read again into a preview. From the rows read, a merge
 * plan tells what would be added, updated or left out, and this plan feeds the samples, the
 * messages and the label of the button. Adding is possible once the preview is there, no issue is
 * open and the draft has room.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint, Label } from '@/components/kit/Words';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { type BulkCsvColumn, type ColumnChoice, withChoice } from '@/lib/intake/columns';
import type { IntakeImportOptions } from '@/lib/intake/landing';
import { DRAFT_FULL_MESSAGE, leftOutTexts, roomInDraft, uploadAddLabel } from '@/lib/intake/landing';
import type { HeaderMode } from '@/lib/intake/layout';
import { planDraftMerge } from '@/lib/intake/merge';
import { type BulkCsvAnalysis, bulkMappingIssues, openColumns, sniffBulkProductsCsv } from '@/lib/intake/product-list';
import { mapperFieldsForProfile, resolveEffectiveProfile } from '@/lib/intake/profile';
import { isBulkRowBlank } from '@/lib/intake/row';
import { formatCount } from '@/lib/text/count';
import { WorkbenchButton } from '../kit';
import { UnitQuestion } from '../questions/UnitQuestions';
import { type IntakeCsvSelection, useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';
import { ColumnCard } from './ColumnCard';
import { TillSamples } from './TillSamples';
import { type UploadPreview, useUploadPreview } from './use-upload-preview';

interface ColumnMapperProps {
  selection: IntakeCsvSelection;
  /** The list is in the draft. */
  onAdded?: () => void;
}

/** A list before it is added: column by column, with what the answers make of it. */
export function ColumnMapper({ selection, onAdded }: ColumnMapperProps) {
  const { width } = useWindowDimensions();
  const workbench = useWorkbench();
  const { canAdjustStock } = useWorkbenchState(({ rights }) => rights);
  const { rows, imported, imports, nameStyle, wizard } = useOpenDraft().state;
  const isAdding = useWorkbenchState((state) => state.isAdding);
  const [showMore, setShowMore] = useState(false);
  const profile = resolveEffectiveProfile(
    useWorkbenchState(({ businessProfile }) => businessProfile),
    wizard.profile,
  );
  const { analysis, preview, progress, rows: read, unnamed, pointed } = useUploadPreview(selection, profile);
  const hasMore = mapperFieldsForProfile(profile, canAdjustStock).more.length > 0;
  const { fields, options, sniff, settled = [] } = selection;
  // With the columns and the settled answers handed in, this decides whether the list can be
  // added. The banners further down ask with the fields alone.
  const issues = bulkMappingIssues(fields, sniff.columns, settled);
  const open = openColumns(sniff.columns, settled);
  // Replaces the waiting selection as a whole, so everything that isn't named in `changes` is
  // carried over from the current one.
  const change = (changes: Partial<IntakeCsvSelection>) => workbench.setPending({ ...selection, ...changes });
  const settle = (columns: readonly number[]) => change({ settled: [...settled, ...columns] });
  // Found by the file's hash, not its name. It only leads to a warning, and the file can still be
  // added.
  const before = imports.find(({ hash }) => hash === selection.file?.hash);

  const filled = read.filter((row) => !isBulkRowBlank(row));
  // Planned from the rows read so far and not from the finished preview, so the samples can show
  // while a question is still open.
  const landing = planDraftMerge(rows, filled, { imported, nameStyle });
  // New rows as they are, and updated ones as they will be after the merge.
  const taken = [...landing.add, ...landing.update.map(({ next }) => next)];
  // Null while the list is being read or an issue is open. The label is then null too, which
  // disables the button.
  const plan = preview && !issues.length ? landing : null;
  const label = plan && uploadAddLabel({ add: plan.add.length, update: plan.update.length });

  // Lines dropped by the merge and lines left out in reading: 2 and 3 give '5 lines are left out',
  // while a single one reads 'line is'.
  const leftOut = plan ? plan.dropped.length + (preview?.leftOut?.length ?? 0) : 0;

  const timeZone = useStoreTimezone(useWorkbenchState(({ storeId }) => storeId));
  const room = roomInDraft(rows);
  // Only new rows take up room. With room for 10, a plan of 10 new and 50 updated rows fits, and
  // one of 11 new rows doesn't.
  const isFull = (plan?.add.length ?? 0) > room;
  const error = useWorkbenchState((state) => state.error);

  const add = async () => {
    if (!preview) return;
    await workbench.importCsv(preview);
    // The list no longer waits once it is in the draft. If it is still there, adding didn't go
    // through, and `onAdded` isn't called.
    if (!workbench.store.getState().pending) onAdded?.();
  };

  // Whether the first line holds headings changes what every column is taken for, so the fields
  // start from the new reading and the settled answers are dropped. If the text can't be read that
  // way, the error is shown and the selection stays as it was.
  const readAnew = (headerMode: HeaderMode) => {
    const sniff = sniffBulkProductsCsv(selection.text, { headerMode });
    workbench.store.setState({ error: sniff.error ?? '' });
    if (!sniff.error) change({ headerMode, sniff, fields: sniff.columns.map(({ field }) => field), settled: [] });
  };
  // Choosing a field also settles the column, so it needs no confirmation after that.
  const choose = (at: number, choice: Omit<ColumnChoice, 'label'>) =>
    change({ fields: withChoice(fields, sniff.columns, at, choice), settled: [...settled, at] });
  // Used for the open columns at the top and for the others below. Settling one moves its card
  // from the first group to the second. Indexes count from 0 and the number shown from 1, and a
  // column without a field counts as skipped.
  const cardOf = (column: BulkCsvColumn) => (
    <ColumnCard
      key={column.index}
      column={column}
      number={column.index + 1}
      field={fields[column.index] ?? 'skip'}
      isOpen={open.includes(column)}
      profile={profile}
      stockFields={canAdjustStock}
      showMore={showMore}
      isWide={width >= KIT_WIDE_BREAKPOINT}
      onSettle={() => settle([column.index])}
      onChange={(choice) => choose(column.index, choice)}
    />
  );
  // What needs an answer comes first. A full draft is told in place of the error, not beside it.
  // The status at the foot names one thing at a time: the progress of reading, else the first
  // issue, else how many lines are left out. The button says 'Nothing to add' only when the
  // preview is there without issues and still gives no label.
  return (
    <View style={styles.fill}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.stack} tabIndex={-1}>
        <Hint>
          {`${selection.file?.name ?? 'Pasted list'} · ${formatCount(selection.sniff.dataRowCount)} lines. Say what each column holds.`}
        </Hint>
        {before ? (
          <Banner tone="warning">{`This file was added before, ${formatStoreDate(before.at, timeZone)}, with ${before.added} products.`}</Banner>
        ) : null}
        {open.length ? (
          <>
            <Label>
              {open.length === 1
                ? 'The list leaves open what one column holds'
                : `The list leaves open what ${open.length} columns hold`}
            </Label>
            {open.length > 1 ? (
              <WorkbenchButton
                variant="outline"
                title={`Take all ${open.length} as proposed`}
                onPress={() => settle(open.map(({ index }) => index))}
              />
            ) : null}
            {open.map(cardOf)}
          </>
        ) : null}
        {analysis ? (
          <Questions
            analysis={analysis}
            unnamed={unnamed}
            pointed={pointed}
            options={options}
            canAdjustStock={canAdjustStock}
            onChoose={(choice) => change({ options: { ...options, ...choice } })}
          />
        ) : null}
        <CheckRow
          label="The first line holds headings"
          checked={selection.headerMode ? selection.headerMode === 'present' : !sniff.headerless}
          onChange={(hasHeadings) => readAnew(hasHeadings ? 'present' : 'absent')}
        />
        {sniff.columns.filter((column) => !open.includes(column)).map(cardOf)}
        {hasMore ? <CheckRow label="Offer pack columns too" checked={showMore} onChange={setShowMore} /> : null}
        {isFull ? (
          <Banner tone="warning">{`${DRAFT_FULL_MESSAGE} There is room for ${formatCount(room)} more now.`}</Banner>
        ) : null}
        {error && !isFull ? <Banner tone="danger">{error}</Banner> : null}
        {[...bulkMappingIssues(fields), ...(preview?.errors.slice(0, 5) ?? [])].map((issue) => (
          <Banner key={issue} tone="warning">
            {issue}
          </Banner>
        ))}
        {plan
          ? leftOutTexts(plan.dropped, preview?.leftOut).map((text) => (
              <Hint key={text} role="status">
                {text}
              </Hint>
            ))
          : null}
      </ScrollView>
      {taken.length ? (
        <TillSamples rows={taken} profile={profile} isShort={open.length > 0 && width < KIT_WIDE_BREAKPOINT} />
      ) : null}
      <View style={styles.foot}>
        <Hint role="status" style={styles.words}>
          {progress
            ? `Reading ${formatCount(progress.done)} of ${formatCount(progress.total)} lines…`
            : (issues[0] ??
              (leftOut > 0
                ? `${formatCount(leftOut)} ${leftOut === 1 ? 'line is' : 'lines are'} left out, named above.`
                : ''))}
        </Hint>
        <WorkbenchButton variant="ghost" title="Discard" onPress={() => workbench.setPending(null)} />
        <WorkbenchButton
          title={label ?? (preview && !issues.length ? 'Nothing to add' : 'Add')}
          disabled={!label || !preview || isFull}
          loading={isAdding}
          onPress={() => void add()}
        />
      </View>
    </View>
  );
}

interface QuestionsProps {
  analysis: BulkCsvAnalysis;
  /**
   * For each unit the list doesn't name, an example to ask with. A unit without one isn't asked
   * about.
   */
  unnamed: UploadPreview['unnamed'];
  /**
   * An amount that can be read two ways. '1.250' is offered as 1,250 with the point parting
   * thousands, and as 1.25 with it parting decimals.
   */
  pointed: UploadPreview['pointed'];
  options: IntakeImportOptions;
  canAdjustStock: boolean;
  /**
   * Gets only the option that was answered. The caller merges it into the others.
   */
  onChoose: (options: Partial<IntakeImportOptions>) => void;
}

/** What only the person knows about the list. Each is asked only where the list leaves it open. */
function Questions({ analysis, unnamed, pointed, options, canAdjustStock, onChoose }: QuestionsProps) {
  const { packaging, placeholderQuantity } = analysis;
  // What holds until someone answers: pack sizes are checked one by one and suspicious quantities
  // left out, so those answers are ticked from the start. The question about points has no such
  // default and starts with neither ticked.
  const { columnTrust = 'suspect', ignoreQuantity = true } = options;
  // The unit of the stock matters only to someone who may adjust stock, so others aren't asked for
  // it.
  const units = (['priceUnit', 'costUnit', ...(canAdjustStock ? ['stockUnit' as const] : [])] as const).flatMap(
    (unit) => {
      const example = unnamed[unit];
      return example ? [{ unit, example }] : [];
    },
  );
  return (
    <>
      {packaging ? (
        <Question
          title={`Pack sizes in the column and in the names differ on ${packaging.disagree} of ${packaging.compared} lines. Which are right?`}
          answers={[
            ['Check each one with me', columnTrust === 'suspect', () => onChoose({ columnTrust: 'suspect' })],
            ['Those in the column', columnTrust === 'trusted', () => onChoose({ columnTrust: 'trusted' })],
          ]}
        />
      ) : null}
      {placeholderQuantity ? (
        <Question
          title={`Nearly every quantity is ${formatCount(Number(placeholderQuantity.value))}. Is that real stock?`}
          answers={[
            ['No, leave quantities out', ignoreQuantity, () => onChoose({ ignoreQuantity: true })],
            ['Yes, add it', !ignoreQuantity, () => onChoose({ ignoreQuantity: false })],
          ]}
        />
      ) : null}
      {pointed ? (
        <Question
          title={`How are amounts like ${pointed} meant?`}
          answers={[
            [
              `${formatCount(Number(pointed) * 1000)}: the point parts thousands`,
              options.points === 'thousands',
              () => onChoose({ points: 'thousands' }),
            ],
            [
              `${Number(pointed)}: the point parts decimals`,
              options.points === 'decimals',
              () => onChoose({ points: 'decimals' }),
            ],
          ]}
        />
      ) : null}
      {units.map(({ unit, example }) => (
        <UnitQuestion
          key={unit}
          unit={unit}
          example={example}
          chosen={options[unit]}
          onAnswer={(answer) => onChoose({ [unit]: answer })}
        />
      ))}
    </>
  );
}

interface QuestionProps {
  title: string;
  /**
   * The label is also the key of its row, so it has to differ from the other answers to the same
   * question.
   */
  answers: readonly (readonly [label: string, isChosen: boolean, choose: () => void])[];
}

/**
 * Keeps no choice of its own: a press changes the options of the list, and the tick moves when
 * they come back.
 */
const Question = ({ title, answers }: QuestionProps) => (
  <View style={styles.question}>
    <Label>{title}</Label>
    <RadioRows label={title}>
      {answers.map(([label, isChosen, choose]) => (
        <RadioRow key={label} label={label} checked={isChosen} onPress={choose} />
      ))}
    </RadioRows>
  </View>
);

/**
 * `minHeight: 0` lets the scrolling part shrink, so the foot stays in view below a long list. The
 * status text takes the free width there, and the buttons wrap when it gets narrow.
 */
const styles = StyleSheet.create({
  fill: { flex: 1, minHeight: 0, gap: 12 },
  stack: { gap: 12, padding: 4 },
  question: { gap: 8 },
  foot: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'flex-end', gap: 8 },
  words: { flexGrow: 1, flexShrink: 1 },
});
