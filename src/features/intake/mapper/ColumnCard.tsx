/*
 * Shows one column of an uploaded list with its heading and samples, and lets the person say what
 * it holds. While the column is open and has proposed answers they stand as radio rows; otherwise
 * there is a select with a hint on how the match was made. The card keeps no state: a choice goes
 * out through `onChange`, a confirmation through `onSettle`, and the result comes back as props.
 */
import { StyleSheet, View } from 'react-native';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint, Label } from '@/components/kit/Words';
import type { BulkCsvColumn, ColumnChoice } from '@/lib/intake/columns';
import { BULK_IMPORT_FIELDS, type ColumnField } from '@/lib/intake/headings';
import { isMapperFieldVisible, type ProfileChoice } from '@/lib/intake/profile';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { WorkbenchButton } from '../kit';

interface ColumnCardProps {
  column: BulkCsvColumn;
  /** Nobody has said yet what its amounts are. */
  isOpen: boolean;
  /** From 1. */
  number: number;
  /**
   * What the column is read as now, which can differ from the field detected in `column`.
   */
  field: ColumnField;
  profile: ProfileChoice;
  stockFields: boolean;
  showMore: boolean;
  isWide: boolean;
  /**
   * Gets an answer without its label. The select sends a field alone, a radio row whatever else
   * its answer carries.
   */
  onChange: (choice: Omit<ColumnChoice, 'label'>) => void;
  /** What it is read as is right, or it is left out. */
  onSettle: () => void;
}

/**
 * The order decides. An open column asks its question first, then a choice that differs from the
 * detected field counts as the person's own, and only then does the kind of match matter. A column
 * detected as a price and set to skip thus says 'Your selection'.
 */
function columnHint({ field: detected, match }: BulkCsvColumn, field: ColumnField, isOpen: boolean): string {
  if (isOpen) return field === 'skip' ? 'It holds amounts. What are they?' : 'A guess: is it right?';
  if (field !== detected) return 'Your selection';
  if (match === 'position') return 'By position · check this match';
  if (match === 'similar') return 'Suggested match · check heading';
  if (match === 'numeric') return 'Holds amounts, so read as a price per unit';
  return field === 'skip' ? 'Choose a field or skip' : 'Matched heading';
}

/**
 * Stands last among the proposed answers and is ticked while the field is 'skip'.
 */
const LEAVE_OUT: ColumnChoice = { label: 'Something else: leave it out', field: 'skip' };

/** What a column holds, and what it is read as. */
export function ColumnCard({
  column,
  number,
  field,
  profile,
  stockFields,
  showMore,
  isWide,
  isOpen,
  onChange,
  onSettle,
}: ColumnCardProps) {
  // Has to stay above the early return, since React needs the same hooks on each render.
  const colors = useThemeColor();
  // A column without samples that is skipped anyway has nothing to ask about. One that is read as
  // a field still shows.
  if (field === 'skip' && !column.samples.length) return null;
  // The current field is offered even where the profile hides it, or the select would have a value
  // without an option. An open column offers the further fields too, without `showMore`.
  const options = BULK_IMPORT_FIELDS.filter(
    (offered) =>
      offered.field === field || isMapperFieldVisible(offered.field, profile, stockFields, showMore || isOpen),
  ).map((offered) => ({ value: offered.field as ColumnField, label: offered.label }));
  // Among the answers that one says it itself.
  const isLeftOut = field === 'skip' && !column.choices;
  // The border warns while the column is open, and only then is there a button to confirm. On a
  // wide window the words and the choice stand side by side.
  return (
    <View style={[styles.card, { borderColor: isOpen ? colors.warning : colors.surfaceBorder }, isWide && styles.wide]}>
      <View style={styles.words}>
        <Label numberOfLines={1}>{column.header}</Label>
        <Hint numberOfLines={2}>{column.samples.join(' · ') || 'No sample values'}</Hint>
      </View>
      <View style={[styles.choice, isWide && styles.select]}>
        {isOpen && column.choices ? (
          <RadioRows label={column.header}>
            {[...column.choices, LEAVE_OUT].map(({ label, ...choice }) => (
              <RadioRow key={label} label={label} checked={choice.field === field} onPress={() => onChange(choice)} />
            ))}
          </RadioRows>
        ) : (
          <>
            <FilterSelect
              fill
              label={`Column ${number}`}
              value={field}
              options={[{ value: 'skip' as ColumnField, label: 'Skip column' }, ...options]}
              active={field !== 'skip'}
              onChange={(chosen) => onChange({ field: chosen })}
            />
            <Hint>{columnHint(column, field, isOpen)}</Hint>
          </>
        )}
        {isOpen ? (
          <WorkbenchButton
            variant="outline"
            title={isLeftOut ? 'Leave it out' : 'That’s right'}
            accessibilityLabel={`${isLeftOut ? 'Leave out' : 'Confirm'} ${column.header}`}
            onPress={onSettle}
          />
        ) : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 8, padding: 12, borderWidth: 1, borderRadius: KIT_RADIUS.control },
  wide: { flexDirection: 'row', alignItems: 'flex-start' },
  words: { flex: 1, minWidth: 0 },
  choice: { gap: 8 },
  select: { width: 300 },
});
