/*
 * Draws the two kinds of row that an import shows: a column of the file beside the field chosen
 * for it, and the outcome for one row of data. Neither keeps state or works anything out about the
 * import. Callers pass finished text, hear of a new choice through onChange, and can put their own
 * controls under an outcome.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { StatusBadge } from '@/components/kit';
import { type FilterOption, FilterSelect } from '@/components/kit/FilterSelect';
import { Hint, Label } from '@/components/kit/Words';
import type { BadgeTone } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

// What the imports of lists are drawn with.

interface ImportColumnRowProps<Target extends string> {
  header: string;
  /**
   * One ready-made string, cut off after two lines.
   */
  samples: string;
  /** In front of the choice. */
  label: string;
  /**
   * Shares its type with the options and onChange, so a caller with a fixed set of fields has all
   * three checked against it.
   */
  value: Target;
  options: readonly FilterOption<Target>[];
  onChange(target: Target): void;
}

/** One column of the file, and the field that it feeds. */
export function ImportColumnRow<Target extends string>({ header, samples, ...select }: ImportColumnRowProps<Target>) {
  // The rest of the props go to FilterSelect as they are, so one added to the interface reaches it
  // too unless it is taken out here.
  return (
    <View style={styles.column}>
      <View style={styles.words}>
        <Label numberOfLines={1}>{header}</Label>
        <Hint numberOfLines={2}>{samples}</Hint>
      </View>
      <FilterSelect {...select} />
    </View>
  );
}

interface ImportOutcomeRowProps {
  /** Of the file. */
  line: number;
  /**
   * May be empty: the row then reads "(no name)".
   */
  name: string;
  status: string;
  tone: BadgeTone;
  /**
   * An empty string leaves the line out.
   */
  contact: string;
  /**
   * Each note is also its React key, so the notes of one row must differ from each other.
   */
  notes: readonly string[];
  /** What can be decided about it. */
  children?: ReactNode;
}

/** What becomes, or became, of one row of the file. */
export function ImportOutcomeRow({ line, name, status, tone, contact, notes, children }: ImportOutcomeRowProps) {
  const colors = useThemeColor();
  return (
    <View style={[styles.outcome, { borderColor: colors.surfaceBorder }]}>
      <View style={styles.head}>
        <Hint>{`Row ${line}`}</Hint>
        <Label numberOfLines={1} style={styles.words}>
          {name || '(no name)'}
        </Label>
        <StatusBadge label={status} tone={tone} />
      </View>
      {contact ? <Hint numberOfLines={1}>{contact}</Hint> : null}
      {notes.map((note) => (
        <Hint key={note} style={{ color: colors.warningStrong }}>
          {note}
        </Hint>
      ))}
      {children}
    </View>
  );
}

/**
 * On the web a flex item won't shrink below its content by default. The zero minimum lets a long
 * header be cut off instead of pushing its neighbour out of the row.
 */
const styles = StyleSheet.create({
  column: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1, minWidth: 0 },
  outcome: { gap: 4, paddingVertical: 12, borderTopWidth: StyleSheet.hairlineWidth },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
