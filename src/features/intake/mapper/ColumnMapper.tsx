import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Banner, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint, Label } from '@/components/kit/Words';
import type { IntakeImportOptions } from '@/lib/intake/landing';
import { uploadAddLabel } from '@/lib/intake/landing';
import type { ColumnField } from '@/lib/intake/layout';
import { planDraftMerge } from '@/lib/intake/merge';
import { type BulkCsvAnalysis, bulkMappingIssues, sniffBulkProductsCsv } from '@/lib/intake/product-list';
import { mapperFieldsForProfile } from '@/lib/intake/profile';
import { isBulkRowBlank } from '@/lib/intake/row';
import { formatCount } from '@/lib/text/count';
import { WorkbenchButton } from '../kit';
import { type IntakeCsvSelection, useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';
import { ColumnCard } from './ColumnCard';
import { useUploadPreview } from './use-upload-preview';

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
  const { rows, imported, imports, nameStyle } = useOpenDraft().state;
  const isAdding = useWorkbenchState((state) => state.isAdding);
  const [showMore, setShowMore] = useState(false);
  const { analysis, preview, progress } = useUploadPreview(selection);
  const profile = workbench.profile();
  const hasMore = mapperFieldsForProfile(profile, canAdjustStock).more.length > 0;
  const issues = bulkMappingIssues(selection.fields);
  const change = (changes: Partial<IntakeCsvSelection>) => workbench.setPending({ ...selection, ...changes });
  const choose = (options: Partial<IntakeImportOptions>) => change({ options: { ...selection.options, ...options } });
  const before = imports.find(({ hash }) => hash === selection.file?.hash);

  const filled = preview?.rows.filter((row) => !isBulkRowBlank(row)) ?? [];
  const plan = preview && !issues.length ? planDraftMerge(rows, filled, { imported, nameStyle }) : null;
  const label = plan && uploadAddLabel({ add: plan.add.length, update: plan.update.length });
  const known = plan ? filled.length - plan.add.length - plan.update.length : 0;

  const add = async () => {
    if (!preview) return;
    await workbench.importCsv(preview);
    if (!workbench.store.getState().pending) onAdded?.();
  };

  const setHeaders = (hasHeadings: boolean) => {
    const headerMode = hasHeadings ? 'present' : 'absent';
    const sniff = sniffBulkProductsCsv(selection.text, { headerMode });
    if (!sniff.error) change({ headerMode, sniff, fields: sniff.columns.map(({ field }) => field) });
  };
  return (
    <View style={styles.fill}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.stack} tabIndex={-1}>
        <Hint>
          {`${selection.file?.name ?? 'Pasted list'} · ${formatCount(selection.sniff.dataRowCount)} lines. Say what each column holds.`}
        </Hint>
        {before ? <Banner tone="warning">{`This file was added before, with ${before.added} products.`}</Banner> : null}
        <CheckRow
          label="The first line holds headings"
          checked={selection.headerMode ? selection.headerMode === 'present' : !selection.sniff.headerless}
          onChange={setHeaders}
        />
        {selection.sniff.columns.map((column, at) => (
          <ColumnCard
            key={column.index}
            column={column}
            number={at + 1}
            field={selection.fields[at] ?? 'skip'}
            profile={profile}
            stockFields={canAdjustStock}
            showMore={showMore}
            isWide={width >= KIT_WIDE_BREAKPOINT}
            onChange={(field: ColumnField) =>
              change({ fields: selection.fields.map((chosen, index) => (index === at ? field : chosen)) })
            }
          />
        ))}
        {hasMore ? <CheckRow label="Offer pack columns too" checked={showMore} onChange={setShowMore} /> : null}
        {analysis ? <Questions analysis={analysis} options={selection.options} onChoose={choose} /> : null}
        {[...issues, ...(preview?.errors.slice(0, 5) ?? [])].map((issue) => (
          <Banner key={issue} tone="warning">
            {issue}
          </Banner>
        ))}
      </ScrollView>
      <View style={styles.foot}>
        <Hint role="status" style={styles.words}>
          {progress
            ? `Reading ${formatCount(progress.done)} of ${formatCount(progress.total)} lines…`
            : known > 0
              ? `${formatCount(known)} lines are in the draft, imported or repeated, and are left out.`
              : ''}
        </Hint>
        <WorkbenchButton variant="ghost" title="Discard" onPress={() => workbench.setPending(null)} />
        <WorkbenchButton
          title={label ?? 'Nothing to add'}
          disabled={!label || !preview}
          loading={isAdding}
          onPress={() => void add()}
        />
      </View>
    </View>
  );
}

interface QuestionsProps {
  analysis: BulkCsvAnalysis;
  options: IntakeImportOptions;
  onChoose: (options: Partial<IntakeImportOptions>) => void;
}

/** What only the person knows about the list. Each is asked only where the list leaves it open. */
function Questions({ analysis, options, onChoose }: QuestionsProps) {
  const { packaging, placeholderQuantity, stockUnitMissing } = analysis;
  const { columnTrust = 'suspect', ignoreQuantity = true, stockUnit } = options;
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
      {stockUnitMissing ? (
        <Question
          title="What do the quantities count, for products that come in packs?"
          answers={[
            ['Single items', stockUnit === 'each', () => onChoose({ stockUnit: 'each' })],
            ['Whole packs', stockUnit === 'outer', () => onChoose({ stockUnit: 'outer' })],
            ['It differs: ask for each product', stockUnit === undefined, () => onChoose({ stockUnit: undefined })],
          ]}
        />
      ) : null}
    </>
  );
}

interface QuestionProps {
  title: string;
  answers: readonly (readonly [label: string, isChosen: boolean, choose: () => void])[];
}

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

const styles = StyleSheet.create({
  fill: { flex: 1, minHeight: 0, gap: 12 },
  stack: { gap: 12, padding: 4 },
  question: { gap: 8 },
  foot: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'flex-end', gap: 8 },
  words: { flexGrow: 1, flexShrink: 1 },
});
