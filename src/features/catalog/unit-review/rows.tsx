/*
 * Turns the planned and the finished changes of units into words. A planned row shows its
 * differences, its present switches or the reason it is blocked, depending on its status; a
 * finished row shows a description and a badge. Both build their title the same way, so a unit can
 * be recognized before and after the save. The summary line counts the outcomes by kind.
 */
import { StyleSheet, View } from 'react-native';
import { StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import {
  countOutcomes,
  describeOutcome,
  type UnitOutcome,
  type UnitOutcomeRow,
} from '@/lib/catalog/unit-review/outcomes';
import type { UnitPlanRow, UnitState, UnitSwitches } from '@/lib/catalog/unit-review/plan';
import { formatCount } from '@/lib/text/count';
import type { BadgeTone } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

/**
 * The order here is the order in which the switches are listed, both for changes and for units
 * that stay as they are.
 */
const SWITCH_NAMES: readonly [keyof UnitSwitches, string][] = [
  ['is_fractional', 'Fractions'],
  ['pos_enabled', 'In store'],
  ['marketplace_enabled', 'Online'],
];
/**
 * A missing value reads as "off", just like false.
 */
const onOff = (value?: boolean) => (value ? 'on' : 'off');
/**
 * Only null becomes "none"; a limit of 0 is shown as 0.
 */
const limit = (value: number | null) => value ?? 'none';

/**
 * An empty unit name becomes "Unit". Outcome rows leave isBase out, so "(base)" appears in the
 * preview alone.
 */
const titleOf = (row: Pick<UnitPlanRow, 'product_name' | 'uom_name'>, isBase = false) =>
  `${row.product_name} · ${row.uom_name || 'Unit'}${isBase ? ' (base)' : ''}`;

/**
 * Lists what differs and leaves out the rest. Fractions turned off with the minimum going from
 * 0.25 to 1 gives "Fractions: on → off" and "Min: 0.25 → 1"; equal states give an empty list.
 */
function changeLines(before: UnitState, after: UnitState): string[] {
  const lines = SWITCH_NAMES.filter(([key]) => before[key] !== after[key]).map(
    ([key, name]) => `${name}: ${onOff(before[key])} → ${onOff(after[key])}`,
  );
  const [from, to] = [before.min_sell_quantity, after.min_sell_quantity];
  return from === to ? lines : [...lines, `Min: ${limit(from)} → ${limit(to)}`];
}

/** What would become of a unit. */
export function PlanRow({ row, normalizeOption }: { row: UnitPlanRow; normalizeOption: string }) {
  // The text of a change line serves as its key, which works because each line begins with a
  // different name. Warnings come last and don't depend on the status, so a blocked unit can show
  // them too.
  const colors = useThemeColor();
  return (
    <View style={styles.row}>
      <Label>{titleOf(row, row.is_base)}</Label>
      {row.status === 'change'
        ? changeLines(row.before, row.after).map((line) => (
            <Hint key={line} style={{ color: colors.neutralStrong }}>
              {line}
            </Hint>
          ))
        : null}
      {row.status === 'no_change' ? (
        <Hint>
          {`No change · ${SWITCH_NAMES.map(([key, name]) => `${name} ${onOff(row.before[key])}`).join(' · ')}`}
        </Hint>
      ) : null}
      {row.status === 'blocked' ? (
        <Hint style={{ color: colors.danger }}>
          {`Blocked: ${row.blockMessage}${row.canNormalize ? ` Turn on “${normalizeOption}” to proceed.` : ''}`}
        </Hint>
      ) : null}
      {row.warnings.map(({ code, message }) => (
        <Hint key={code} style={{ color: colors.warningStrong }}>
          {message}
        </Hint>
      ))}
    </View>
  );
}

/**
 * The Record type demands an entry for each outcome, so a new one fails to compile until it has a
 * badge. Several outcomes share a label; the description beside the badge comes from
 * describeOutcome.
 */
const BADGES: Record<UnitOutcome, { label: string; tone: BadgeTone }> = {
  updated: { label: 'Done', tone: 'success' },
  unchanged: { label: 'Done', tone: 'success' },
  stale: { label: 'Changed elsewhere', tone: 'warning' },
  limit_conflict: { label: 'Not changed', tone: 'danger' },
  error: { label: 'Not changed', tone: 'danger' },
  network_error: { label: 'Not sent', tone: 'warning' },
  no_result: { label: 'No answer', tone: 'warning' },
};

/** What became of it. */
export function OutcomeRow({ row }: { row: UnitOutcomeRow }) {
  const { label, tone } = BADGES[row.outcome];
  return (
    <View style={[styles.row, styles.beside]}>
      <View style={styles.words}>
        <Label>{titleOf(row)}</Label>
        <Hint>{describeOutcome(row)}</Hint>
      </View>
      <StatusBadge label={label} tone={tone} />
    </View>
  );
}

/** "11 changed · 1 changed elsewhere": what there is none of isn't named. */
export function summaryOf(outcomes: readonly UnitOutcomeRow[]): string {
  // Finer than the badges: "updated" and "unchanged" are both "Done" there, but are counted apart
  // here.
  const names: Record<UnitOutcome, string> = {
    updated: 'changed',
    unchanged: 'already so',
    stale: 'changed elsewhere',
    limit_conflict: 'held by their limits',
    error: 'not changed',
    network_error: 'not sent',
    no_result: 'without an answer',
  };
  // The order is the one countOutcomes gives. Without any outcomes the result is an empty text.
  return countOutcomes(outcomes)
    .filter(({ count }) => count > 0)
    .map(({ outcome, count }) => `${formatCount(count)} ${names[outcome]}`)
    .join(' · ');
}

const styles = StyleSheet.create({
  row: { gap: 2, paddingHorizontal: 14, paddingVertical: 10 },
  beside: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1, minWidth: 0 },
});
