/*
 * Draws single cells, and whole rows as cards for narrow screens. DefaultMobileRow shares out a
 * report's columns: the first names the card, one or more stand beside it, and up to two of the
 * rest become facts below. Plain text and numbers get the table's type here, while elements drawn
 * by a column pass through.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';
import type { ReportFrameColumn } from './props';

/**
 * 0 is plain too; null, booleans and elements are not.
 */
const isPlain = (cell: ReactNode): cell is string | number => typeof cell === 'string' || typeof cell === 'number';

/** Plain values get the table's type; whatever else a column draws stands as it is. */
export function Cell({ children, isStrong = false }: { children: ReactNode; isStrong?: boolean }) {
  const colors = useThemeColor();
  if (!isPlain(children)) return children;
  return (
    <Text numberOfLines={2} style={[styles.cell, isStrong && styles.strong, { color: colors.neutralStrong }]}>
      {children}
    </Text>
  );
}

interface MobileRowProps<Row> {
  row: Row;
  columns: readonly ReportFrameColumn<Row>[];
  onPress?: (row: Row) => void;
}

/**
 * A named column's value is put into a string with its label, so its render has to give text or a
 * number.
 */
export function DefaultMobileRow<Row>({ row, columns, onPress }: MobileRowProps<Row>) {
  const colors = useThemeColor();
  const { stackTitleAndPrice } = useUiDensity();
  const [first, ...others] = columns;
  const main = others.filter(({ isMain }) => isMain);
  // Take the columns name, date, amount, status and note. With amount as main, it stands beside
  // the name, and date and status become the facts. With no main column, date stands beside, and
  // amount and status follow.
  const beside = main.length > 0 ? main : others.slice(0, 1);
  // Only a crowded top line is broken up: the density asks for it, and there are several main
  // values or a labelled one. The name then takes a full line.
  const isStacked = stackTitleAndPrice && (main.length > 1 || beside.some(({ isNamed }) => isNamed));
  // A card has no header above it, so a plain value says what it is.
  const facts = others
    .filter((column) => !beside.includes(column))
    .flatMap(({ key, label, saysItself, render }) => {
      // Empty cells drop out before the cut to two, so a later column moves up into the free
      // place. A 0 is kept as a real value.
      const cell = render(row);
      if (cell === '' || cell === null) return [];
      return isPlain(cell) ? (
        <Text key={key} style={[styles.cell, { color: colors.neutral }]}>
          {saysItself ? cell : `${label}: ${cell}`}
        </Text>
      ) : (
        <View key={key}>{cell}</View>
      );
    })
    .slice(0, 2);
  const content = (
    <>
      <View style={[styles.top, isStacked && styles.stacked]}>
        <View style={isStacked ? styles.line : styles.name}>
          <Cell isStrong>{first?.render(row)}</Cell>
        </View>
        {beside.map(({ key, label, isNamed, render }) => (
          <Cell key={key} isStrong>
            {isNamed ? `${label}: ${render(row)}` : render(row)}
          </Cell>
        ))}
      </View>
      {facts.length > 0 ? <View style={styles.facts}>{facts}</View> : null}
    </>
  );
  // Without a handler the card is no button, neither to the touch nor to a screen reader.
  if (!onPress) return <View style={styles.card}>{content}</View>;
  return (
    <Pressable
      role="button"
      onPress={() => onPress(row)}
      style={({ pressed, hovered }) => [styles.card, (pressed || hovered) && rowHighlight(colors)]}
    >
      {content}
    </Pressable>
  );
}

/**
 * The name's minWidth of 0 lets a long name shrink and not push the amounts out. The card's
 * negative outline offset draws the focus ring inside its edge.
 */
const styles = StyleSheet.create({
  cell: { maxWidth: '100%', fontSize: FONT_SIZE.sm, fontWeight: '400', fontVariant: ['tabular-nums'] },
  strong: { fontWeight: '600' },
  card: { justifyContent: 'center', gap: 4, minHeight: TOUCH_TARGET, padding: 12, outlineOffset: -3 },
  top: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  name: { flex: 1, minWidth: 0 },
  stacked: { flexWrap: 'wrap', rowGap: 4 },
  line: { width: '100%' },
  facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, rowGap: 4 },
});
