/*
 * Offers the whole history, named presets and typed dates, and hands the choice to onChange
 * without keeping it. The period in force comes from the parent; the state here is just the dates
 * being typed, and it also opens the sheet, with null meaning closed. A preset goes up with its
 * name beside its days, so the parent can work the days out again later.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import {
  ALL_HISTORY,
  INVALID_RANGE_MESSAGE,
  isValidStatementRange,
  type StatementPeriod,
  statementDatePreset,
  statementDay,
} from '@/lib/receivables/statement';
import { layout } from '../parts';

const PRESETS = [
  { value: 'today', label: 'Today' },
  { value: 'thisWeek', label: 'This week' },
  { value: 'this_month', label: 'This month' },
  { value: 'last_month', label: 'Last month' },
  { value: 'last_30_days', label: 'Last 30 days' },
  { value: 'this_year', label: 'This year' },
];

export interface ChosenPeriod extends StatementPeriod {
  preset?: string;
}

export function PeriodPicker(props: { period: ChosenPeriod; timeZone: string; onChange(period: ChosenPeriod): void }) {
  const { period, timeZone, onChange } = props;
  const [typed, setTyped] = useState<(StatementPeriod & { error?: string }) | null>(null);
  // Dates without a preset name were typed by hand. They get an extra 'range' option, so the
  // select has something to show for them.
  const isCustom = Boolean(period.from) && !period.preset;

  function choose(preset: string) {
    const days = statementDatePreset(preset, statementDay(Date.now(), timeZone));
    // 'range' stands for the typed dates already in force, so picking it again changes nothing.
    // 'custom' opens the sheet, filled with the current dates where there are some.
    if (preset === 'all') onChange(ALL_HISTORY);
    else if (preset === 'custom') setTyped(period.from ? period : days);
    else if (preset !== 'range') onChange({ ...days, preset });
  }

  // Takes just from and to, so a preset name that came into the sheet with its days is dropped and
  // the result counts as typed. On a bad range the sheet stays open with the message and the
  // parent hears nothing.
  function apply({ from, to }: StatementPeriod) {
    const range = { from: from.trim(), to: to.trim() };
    if (!isValidStatementRange(range)) return setTyped({ ...range, error: INVALID_RANGE_MESSAGE });
    onChange(range);
    setTyped(null);
  }

  return (
    <>
      <FilterSelect
        label="Period"
        value={isCustom ? 'range' : (period.preset ?? 'all')}
        options={[
          { value: 'all', label: 'All history' },
          ...PRESETS,
          ...(isCustom ? [{ value: 'range', label: `${period.from} to ${period.to}` }] : []),
          { value: 'custom', label: 'Choose dates…' },
        ]}
        onChange={choose}
      />
      {typed && (
        <Sheet
          visible
          title="Statement period"
          onClose={() => setTyped(null)}
          footer={<Button title="Show period" onPress={() => apply(typed)} />}
        >
          <View style={layout.stack}>
            <TextField
              label="From"
              placeholder="YYYY-MM-DD"
              value={typed.from}
              onChangeText={(from) => setTyped({ ...typed, from })}
            />
            <TextField
              label="To"
              placeholder="YYYY-MM-DD"
              value={typed.to}
              error={typed.error}
              onChangeText={(to) => setTyped({ ...typed, to })}
            />
          </View>
        </Sheet>
      )}
    </>
  );
}
