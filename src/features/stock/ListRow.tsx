/*
 * Draws one list row with a title, small lines of detail and a quantity. The quantity and its note
 * are built once as `figures` and then placed either at the end of the line or, with large
 * letters, under the details. The same content goes into a plain view or, when there is something
 * to press, into a pressable that acts as a button or a check box.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { RowText, type TextTone } from '@/components/kit/LongList';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useHasLargeLetters } from '@/theme/use-type-scale';

export interface ListRowProps {
  leading?: ReactNode;
  title: string;
  /** A line each; empty ones are left out. */
  details: readonly string[];
  /**
   * Text ready to show: the row does no formatting of quantities.
   */
  figure: string;
  figureTone?: TextTone;
  /** Under the figure. */
  note?: string;
  noteTone?: TextTone;
  trailing?: ReactNode;
  selected?: boolean;
  /** With it the row is a check box. */
  checked?: boolean;
  onPress?(): void;
}

/** A product or a movement in a list, with its quantity at the end of the line. */
export function ListRow({ title, details, figure, note, selected, checked, onPress, ...row }: ListRowProps) {
  const colors = useThemeColor();
  // Large text beside a quantity would leave the names of two products alike.
  const isStacked = useHasLargeLetters();
  // Under the name the figures start at the left like the text above them, so right alignment is
  // dropped.
  const alignment = isStacked ? null : styles.right;
  const figures = (
    <View style={isStacked ? styles.under : styles.figures}>
      <RowText weight="semiBold" tone={row.figureTone} numberOfLines={2} style={alignment}>
        {figure}
      </RowText>
      {note ? (
        <RowText tone={row.noteTone ?? 'neutral'} numberOfLines={4} style={alignment}>
          {note}
        </RowText>
      ) : null}
    </View>
  );
  // The details are keyed by their own text, so the lines of one row have to differ from each
  // other.
  const content = (
    <>
      {row.leading}
      <View style={styles.texts}>
        <RowText weight="semiBold" numberOfLines={2}>
          {title}
        </RowText>
        {details.filter(Boolean).map((detail) => (
          <RowText key={detail} tone="neutral">
            {detail}
          </RowText>
        ))}
        {isStacked ? figures : null}
      </View>
      {isStacked ? null : figures}
      {row.trailing}
    </>
  );
  // Without a handler the row has no role, and `selected` and `checked` change nothing about it.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  // False still makes a check box, an unticked one; only undefined makes a button. The tint for a
  // chosen row comes last in the styles, so it wins over the highlight wherever both set a
  // background.
  return (
    <Pressable
      role={checked === undefined ? 'button' : 'checkbox'}
      accessibilityState={{ checked, selected: selected || undefined }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        (pressed || hovered) && rowHighlight(colors),
        (selected || checked) && { backgroundColor: colors.primarySoft },
      ]}
    >
      {content}
    </Pressable>
  );
}

/**
 * The negative offset draws the focus outline inside the row, where neighbouring rows don't cover
 * it.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 60,
    paddingHorizontal: 12,
    paddingVertical: 8,
    outlineOffset: -3,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  figures: { maxWidth: '40%', alignItems: 'flex-end', gap: 2 },
  under: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 8, rowGap: 2 },
  right: { textAlign: 'right' },
});
