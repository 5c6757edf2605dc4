/*
 * Draws the controls that narrow a report and passes each choice up through a callback. The
 * choices themselves live with the caller and come back as props; only the unconfirmed custom
 * dates and the busy state of saving are kept here. Audience, channel and comparison share one
 * chip row, in which null stands for no narrowing, and the wrapper translates between that and
 * each prop's own type.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { DatePickerField } from '@/components/dates';
import { Button, FilterChip, FilterGroup } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import type { OutletOption } from '@/lib/organisation/outlet-options';
import {
  AUDIENCE_LABELS,
  CHANNEL_LABELS,
  type ReportAudience,
  type ReportChannel,
} from '@/lib/reports/merchant/labels';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { isValidCustomDateRange } from './filter-rules';
import { MultiOutletSelector, OutletSelector } from './OutletSelectors';

/**
 * A callback is also the switch for its control: without it the outlet, channel, comparison, date
 * or save part isn't drawn. Audience is the exception and goes by the length of `audiences`.
 */
export interface CcReportFiltersProps {
  outlets?: readonly OutletOption[];
  /** With `onOutlets`; null is every outlet. */
  outletIds?: readonly string[] | null;
  onOutlets?: (ids: readonly string[] | null) => void;
  /** With `onOutlet`, where a report shows one outlet or all. */
  outletId?: string | null;
  onOutlet?: (id: string | null) => void;
  /**
   * Plain strings, so an id without an entry in AUDIENCE_LABELS is shown as it is.
   */
  audiences?: readonly string[];
  audience?: ReportAudience | null;
  onAudience?: (audience: ReportAudience | null) => void;
  channel?: ReportChannel | null;
  onChannel?: (channel: ReportChannel | null) => void;
  compare?: boolean;
  onCompare?: (compare: boolean) => void;
  from?: string | null;
  to?: string | null;
  /**
   * Called on the button press only, and only with a pair that isValidCustomDateRange accepts.
   */
  onCustomRange?: (from: string, to: string) => void;
  /**
   * Only tested for being there; the moment itself isn't shown.
   */
  savedViewAt?: string | null;
  /**
   * The result may be a promise or nothing at all, since SaveView awaits either.
   */
  onSaveView?: () => unknown;
}

/** What narrows a report of the organisation. Each question shows where its answer can be taken. */
export function CcReportFilters(props: CcReportFiltersProps) {
  const { outlets = [], outletIds = null, onOutlets, outletId = null, onOutlet } = props;
  const { audiences = [], audience, onAudience, channel, onChannel, compare = false, onCompare } = props;
  const { from, to, onCustomRange, savedViewAt, onSaveView } = props;
  // With no outlet or just one there is nothing to choose, so neither selector appears. Should
  // both outlet callbacks be given, the multiple choice wins.
  const isChoice = outlets.length > 1;
  // Comparison is a boolean outside and a chip id inside: true selects 'prior', false becomes null
  // and selects "This period", and a press is turned back by comparing the id with 'prior'.
  return (
    <View style={styles.groups}>
      {isChoice && onOutlets ? (
        <MultiOutletSelector {...{ outlets, outletIds, onOutlets }} />
      ) : isChoice && onOutlet ? (
        <OutletSelector {...{ outlets, outletId, onOutlet }} />
      ) : null}
      {audiences.length > 1 ? (
        <ChipRow
          title="Audience"
          all="All audiences"
          options={audiences.map((id) => [id, isAudience(id) ? AUDIENCE_LABELS[id] : id])}
          value={audience}
          onChange={(id) => onAudience?.(id !== null && isAudience(id) ? id : null)}
        />
      ) : null}
      {onChannel ? (
        <ChipRow
          title="Sales channel"
          all="All channels"
          options={Object.entries(CHANNEL_LABELS)}
          value={channel}
          onChange={(id) => onChannel(id !== null && isChannel(id) ? id : null)}
        />
      ) : null}
      {onCompare ? (
        <ChipRow
          title="Comparison"
          all="This period"
          options={[['prior', 'Compare prior']]}
          value={compare ? 'prior' : null}
          onChange={(id) => onCompare(id === 'prior')}
        />
      ) : null}
      {onCustomRange ? <CustomDates from={from} to={to} onCustomRange={onCustomRange} /> : null}
      {onSaveView ? <SaveView savedViewAt={savedViewAt} onSaveView={onSaveView} /> : null}
    </View>
  );
}

/**
 * Object.hasOwn ignores inherited names, so "toString" doesn't pass as an audience. The type guard
 * also allows the label lookup by a plain string.
 */
const isAudience = (id: string): id is ReportAudience => Object.hasOwn(AUDIENCE_LABELS, id);
/**
 * Turns the plain string from a chip back into a channel before it reaches the caller.
 */
const isChannel = (id: string): id is ReportChannel => Object.hasOwn(CHANNEL_LABELS, id);

interface ChipRowProps {
  title: string;
  /** The chip that narrows nothing. */
  all: string;
  options: readonly (readonly [id: string, label: string])[];
  value: string | null | undefined;
  onChange(id: string | null): void;
}

/**
 * The default covers undefined, so an omitted value selects the null chip just as null does. A
 * press on the selected chip sends its id again and doesn't clear it; the way back is the first
 * chip.
 */
function ChipRow({ title, all, options, value = null, onChange }: ChipRowProps) {
  // `as const` keeps the pair a tuple, so that `id` is typed as null or string when the chips are
  // destructured.
  const chips = [[null, all] as const, ...options];
  return (
    <FilterGroup title={title}>
      {chips.map(([id, label]) => (
        <FilterChip
          key={id}
          label={label}
          selected={id === value}
          onPress={() => onChange(id)}
          style={styles.touchable}
        />
      ))}
    </FilterGroup>
  );
}

/**
 * The props fill the two fields on mount only. After that the fields are a draft, and later
 * changes of `from` or `to` don't overwrite what is being picked.
 */
function CustomDates({ from, to, onCustomRange }: Pick<CcReportFiltersProps, 'from' | 'to' | 'onCustomRange'>) {
  const colors = useThemeColor();
  const [start, setStart] = useState(from ?? '');
  const [end, setEnd] = useState(to ?? '');
  const isValid = isValidCustomDateRange(start, end);
  // Two blank fields are no mistake, only unfinished, so the neutral line stays. A start of
  // 2026-03-05 with an end of 2026-03-01 turns it into the red one.
  const isWrong = Boolean(start || end) && !isValid;
  // Each picker is bounded by the other's day. A blank draft is passed as undefined, which means
  // no bound, and not as an empty date.
  return (
    <FilterGroup title="Custom dates">
      <DatePickerField label="From" placeholder="Start date" value={start} max={end || undefined} onChange={setStart} />
      <DatePickerField label="To" placeholder="End date" value={end} min={start || undefined} onChange={setEnd} />
      <AppText variant="sm" style={[styles.line, { color: isWrong ? colors.danger : colors.neutral }]}>
        {isWrong
          ? 'Choose a valid start and end date. The end date cannot be before the start date.'
          : 'Custom dates replace the preset above.'}
      </AppText>
      <Button
        variant="secondary"
        title="Use custom range"
        accessibilityLabel="Use custom date range"
        disabled={!isValid}
        onPress={() => onCustomRange?.(start, end)}
      />
    </FilterGroup>
  );
}

function SaveView({ savedViewAt, onSaveView }: Pick<CcReportFiltersProps, 'savedViewAt' | 'onSaveView'>) {
  // Disables the button while a save runs, so a second press can't start another.
  const [isSaving, setIsSaving] = useState(false);
  const save = async () => {
    setIsSaving(true);
    // A rejected save is caught here, so the reset after the block runs in both cases and the
    // button becomes usable again.
    try {
      await onSaveView?.();
    } catch (error) {
      console.warn('[merchant-report] The view was not saved', error);
    }
    setIsSaving(false);
  };
  // The spoken label stays the same while the visible title changes to "Saving…".
  return (
    <View style={styles.save}>
      <Button
        variant="secondary"
        title={isSaving ? 'Saving…' : 'Save view'}
        accessibilityLabel="Save current report view"
        disabled={isSaving}
        onPress={save}
      />
      {savedViewAt ? <Hint aria-live="polite">Saved on this device</Hint> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  groups: { gap: 16 },
  touchable: { minHeight: TOUCH_TARGET },
  line: { width: '100%' },
  save: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
});
