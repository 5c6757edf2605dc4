/*
 * Lists the outcome of each row of the import, with chips that narrow the list to one group. The
 * rows come from the validation, and a result from the import, once there is one, takes precedence
 * over it. Groups are worked out again at each render, so rows change group as results come in.
 */
import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { ImportOutcomeRow } from '@/components/import/ImportRows';
import { FilterChip } from '@/components/kit';
import {
  type CustomerImportOutcome,
  customerImportOutcomeLabel,
  importIssuesOf,
} from '@/lib/customers/import/outcomes';
import { Chips, Line } from '../parts';
import type { ImportWizard } from './use-import-wizard';

/**
 * Covers the statuses of the validation and of the import together, since OutcomeRow looks up
 * whichever applies.
 */
const TONES = {
  ready: 'success',
  imported: 'success',
  review: 'warning',
  failed: 'danger',
  skipped: 'neutral',
  not_started: 'neutral',
} as const;

export function OutcomeList({ wizard }: { wizard: ImportWizard }) {
  const [filter, setFilter] = useState('All');
  const outcomes = wizard.validation?.outcomes ?? [];
  // The label takes the row's result into account, so a row counted under Ready can move to
  // Imported or Failed after a run.
  const labelled = (label: string) =>
    outcomes.filter((outcome) => customerImportOutcomeLabel(outcome, wizard.results.get(outcome.row)) === label);
  // The order of insertion is the order of the chips. Groups may overlap: a ready row with a
  // warning is counted under Ready and under Warnings.
  const groups = new Map([
    ['All', outcomes],
    ...['Failed', 'Needs review', 'Skipped', 'Not imported (stopped)'].map(
      (label) => [label, labelled(label)] as const,
    ),
    ['Warnings', outcomes.filter(({ warnings }) => warnings.length > 0)],
    ...['Ready', 'Imported'].map((label) => [label, labelled(label)] as const),
  ]);
  // Empty groups get no chip, except the chosen one. If a retry clears the last failure, "Failed
  // 0" stays visible and can still be left.
  const options = [...groups].flatMap(([label, rows]) =>
    rows.length > 0 || label === filter ? [[label, `${label} ${rows.length}`] as const] : [],
  );
  return (
    <>
      <Chips options={options} isSelected={(label) => label === filter} onPress={setFilter} />
      <FlatList
        keyboardShouldPersistTaps="handled"
        style={styles.list}
        data={groups.get(filter)}
        keyExtractor={({ row }) => String(row)}
        windowSize={5}
        ListEmptyComponent={<Line look="small">No customers here.</Line>}
        renderItem={({ item }) => <OutcomeRow outcome={item} wizard={wizard} />}
      />
    </>
  );
}

function OutcomeRow({ outcome, wizard }: { outcome: CustomerImportOutcome; wizard: ImportWizard }) {
  const { row, record } = outcome;
  const result = wizard.results.get(row);
  // Once a row has a result that isn't 'review', its "Import anyway" chip goes. Its tick stays in
  // checkedRows, so a ticked row that failed is tried again in the next run.
  const { status } = result ?? outcome;
  const warns = status === 'ready' && outcome.warnings.length > 0;
  return (
    <ImportOutcomeRow
      line={row}
      name={outcome.name}
      status={warns ? 'Ready · warnings' : customerImportOutcomeLabel(outcome, result)}
      tone={warns ? 'warning' : TONES[status]}
      contact={[record.phone, record.email, record.town].filter(Boolean).join(' · ')}
      notes={importIssuesOf(outcome, result)}
    >
      {status === 'review' && (
        <FilterChip
          label="Import anyway"
          style={styles.choice}
          selected={wizard.checkedRows.has(row)}
          onPress={() => wizard.toggleRow(row)}
        />
      )}
    </ImportOutcomeRow>
  );
}

const styles = StyleSheet.create({
  list: { height: 360, flexGrow: 0, flexShrink: 1 },
  choice: { alignSelf: 'flex-start' },
});
