import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { FilterChip, StatusBadge } from '@/components/kit';
import {
  type CustomerImportOutcome,
  customerImportOutcomeLabel,
  importIssuesOf,
} from '@/lib/customers/import/outcomes';
import { useThemeColor } from '@/theme/theme-store';
import { Chips, Line, layout } from '../parts';
import type { ImportWizard } from './use-import-wizard';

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
  const labelled = (label: string) =>
    outcomes.filter((outcome) => customerImportOutcomeLabel(outcome, wizard.results.get(outcome.row)) === label);
  const groups = new Map([
    ['All', outcomes],
    ...['Failed', 'Needs review', 'Skipped', 'Not imported (stopped)'].map(
      (label) => [label, labelled(label)] as const,
    ),
    ['Warnings', outcomes.filter(({ warnings }) => warnings.length > 0)],
    ...['Ready', 'Imported'].map((label) => [label, labelled(label)] as const),
  ]);
  const options = [...groups].flatMap(([label, rows]) =>
    rows.length > 0 || label === filter ? [[label, `${label} ${rows.length}`] as const] : [],
  );
  return (
    <>
      <Chips options={options} isSelected={(label) => label === filter} onPress={setFilter} />
      <FlatList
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
  const colors = useThemeColor();
  const { row, record } = outcome;
  const result = wizard.results.get(row);
  const { status } = result ?? outcome;
  const warns = status === 'ready' && outcome.warnings.length > 0;
  const contact = [record.phone, record.email, record.town].filter(Boolean).join(' · ');
  const issues = importIssuesOf(outcome, result).join('\n');
  return (
    <View style={[layout.listRow, styles.row, { borderColor: colors.surfaceBorder }]}>
      <View style={layout.row}>
        <Line look="small">{`Row ${row}`}</Line>
        <Line look="strong" numberOfLines={1} style={layout.fill}>
          {outcome.name || '(no name)'}
        </Line>
        <StatusBadge
          label={warns ? 'Ready · warnings' : customerImportOutcomeLabel(outcome, result)}
          tone={warns ? 'warning' : TONES[status]}
        />
      </View>
      {contact !== '' && (
        <Line look="small" numberOfLines={1}>
          {contact}
        </Line>
      )}
      {issues !== '' && (
        <Line look="small" tone="warningStrong">
          {issues}
        </Line>
      )}
      {status === 'review' && (
        <FilterChip
          label="Import anyway"
          style={styles.choice}
          selected={wizard.checkedRows.has(row)}
          onPress={() => wizard.toggleRow(row)}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { height: 360, flexGrow: 0, flexShrink: 1 },
  row: { paddingHorizontal: 0 },
  choice: { alignSelf: 'flex-start' },
});
