/*
 * Draws cells as tiles whose areas follow their values. The width is measured first, then the box
 * is divided, each rectangle is joined to its cell again by id, and a tile picks what text it can
 * hold. Until the first layout the width is 0, which yields no tiles. The selection stays with the
 * caller, who hears of a press by the cell's id.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { FittedFigure } from '@/components/money/FittedFigure';
import { getInitials } from '@/lib/text/initials';
import { OPACITY } from '@/theme/interaction';
import { inkOn, withAlpha } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { ChartCard, EmptyChart, useMeasuredSize } from './ChartCard';
import { type Box, hasChartData } from './geometry';
import { squarifyTreemap } from './part-geometry';
import { type PieCell, spokenCell } from './pie-cells';

/**
 * Taken off each side of a tile, which leaves 3 points between neighbours.
 */
const INSET = 1.5;
const LEAST_SIDE = 4;
/** What a tile needs for name and value, and for the initials above them. */
const ROOM = { width: 88, height: 56, badgeHeight: 96 };

export interface TreemapChartProps {
  cells: readonly PieCell[];
  selectedId?: string | null;
  onCellPress?: (id: string) => void;
  emptyLabel?: string;
  height?: number;
  fill?: boolean;
}

export function TreemapChart(props: TreemapChartProps) {
  const { cells, selectedId, onCellPress, emptyLabel = 'No cashier sales for this period', height = 280, fill } = props;
  const [{ width }, onLayout] = useMeasuredSize();
  // The division returns only ids and boxes, so label, colour and share are looked up here.
  const byId = new Map(cells.map((cell) => [cell.id, cell]));
  const tiles = squarifyTreemap(cells, width, height).flatMap(({ id, x, y, ...size }) => {
    const cell = byId.get(id);
    const box = { x: x + INSET, y: y + INSET, width: size.width - 2 * INSET, height: size.height - 2 * INSET };
    // A tile is left out when its shorter side, after the inset, is under 4, which means under 7
    // before it.
    return cell && Math.min(box.width, box.height) >= LEAST_SIDE ? [{ cell, box }] : [];
  });
  // The empty notice depends on the values and not on the tiles, so it doesn't flash up while the
  // width is still unknown.
  return (
    <ChartCard fill={fill}>
      <View onLayout={onLayout} style={{ height }}>
        {hasChartData(cells.map(({ value }) => value)) ? null : <EmptyChart label={emptyLabel} />}
        {tiles.map(({ cell, box }) => (
          <Tile key={cell.id} cell={cell} box={box} selected={cell.id === selectedId} onPress={onCellPress} />
        ))}
      </View>
    </ChartCard>
  );
}

function Tile({
  cell,
  box,
  selected,
  onPress,
}: {
  cell: PieCell;
  box: Box;
  selected: boolean;
  onPress?: (id: string) => void;
}) {
  const colors = useThemeColor();
  const enlarged = useTextEnlargement();
  const { x, y, width, height } = box;
  const ink = { color: cell.muted ? colors.neutralStrong : inkOn(cell.fill) };
  // The room needed grows with the reader's text size: at an enlargement of 1.5 a tile must be 132
  // by 84 instead of 88 by 56.
  const isLarge = width >= ROOM.width * enlarged && height >= ROOM.height * enlarged;
  // Beside the figure there would be no room for both.
  const isNarrow = width < 1.5 * ROOM.width * enlarged;
  // The border keeps its width and is transparent when not selected, so the content doesn't move
  // when the selection changes.
  const look = [
    styles.tile,
    {
      left: x,
      top: y,
      width,
      height,
      backgroundColor: cell.fill,
      borderColor: selected ? colors.primaryStrong : 'transparent',
    },
  ];
  // Made once and put in one of three places: beside the name in a narrow tile, beside the value
  // in a wide one, or in the corner of a small one.
  const share = <Text style={[styles.small, ink]}>{cell.shareLabel}</Text>;
  // What is shown shrinks in steps. Name and value need the full room, and the initials need more
  // height on top of that. Below that the share stands alone if the tile is at least 36 wide and
  // 24 high: 60 by 30 shows it, 60 by 20 stays blank. Even a blank tile is still spoken in full by
  // its label.
  const content = isLarge ? (
    <View style={styles.words}>
      {height >= ROOM.badgeHeight * enlarged ? (
        <View style={[styles.badge, { backgroundColor: cell.muted ? colors.surface : withAlpha(ink.color, 0.22) }]}>
          <Text style={[styles.small, ink]}>{getInitials(cell.label)}</Text>
        </View>
      ) : null}
      <View style={styles.figures}>
        <Text numberOfLines={1} style={[styles.name, styles.grows, ink]}>
          {cell.label}
        </Text>
        {isNarrow ? share : null}
      </View>
      <View style={styles.figures}>
        <View style={styles.grows}>
          <FittedFigure text={cell.formattedValue} smallest={0.55} style={[styles.value, ink]} />
        </View>
        {isNarrow ? null : share}
      </View>
    </View>
  ) : Math.min(width, 1.5 * height) >= 36 ? (
    <View style={styles.pinned}>{share}</View>
  ) : null;
  // Without a handler the tile is announced as an image, so that nobody is told of a button that
  // does nothing.
  if (!onPress) {
    return (
      <View accessible role="img" aria-label={spokenCell(cell)} style={look}>
        {content}
      </View>
    );
  }
  return (
    <Pressable
      role="button"
      accessibilityLabel={spokenCell(cell)}
      accessibilityState={{ selected }}
      onPress={() => onPress(cell.id)}
      style={({ pressed }) => [look, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  tile: {
    position: 'absolute',
    justifyContent: 'flex-end',
    borderWidth: 2,
    borderRadius: 10,
    overflow: 'hidden',
    outlineOffset: -3,
  },
  words: { gap: 2, paddingHorizontal: 8, paddingBottom: 6 },
  badge: {
    alignSelf: 'flex-start',
    minWidth: 28,
    minHeight: 28,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 4,
  },
  name: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  figures: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  grows: { flex: 1 },
  value: { fontSize: FONT_SIZE.md, fontWeight: '800' },
  small: { fontSize: 11, fontWeight: '800' },
  pinned: { position: 'absolute', right: 4, bottom: 4 },
  pressed: { opacity: OPACITY.pressed },
});
