/*
 * Draws a line of labelled figures, folded into two columns when space is short. The strip settles
 * what its cells must share, the folding and the height of the value line, and each cell then
 * chooses between the whole amount and its short form. A cell whose item has its own onPress is
 * one large button that opens a list; otherwise the label and figure use the strip's onItemPress,
 * if there is one. Where the short form stands, a press or a long press can bring up the whole
 * amount for a few seconds.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, type TextStyle, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { FittedFigure } from '@/components/money/FittedFigure';
import { useFittingMoney } from '@/components/money/use-fitting-money';
import { ELEVATION } from '@/theme/elevation';
import { rowHighlight } from '@/theme/interaction';
import type { Palette } from '@/theme/palettes';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useTextEnlargement, useUiDensity } from '@/theme/use-type-scale';
import type { CrmStatItem, StatCaption } from './stat-items';

/** How long a whole amount stays over its short form. */
const FULL_AMOUNT_MS = 3200;
/** Even the short form of an amount can be too wide for a cell on a phone. */
const SMALLEST_FIGURE = 0.6;
/**
 * Four figures still stand in one line on a phone; a fifth folds the strip.
 */
const MOST_ON_PHONE = 4;
/**
 * Line heights before the user's text enlargement. The text styles use the same two constants, so
 * the room kept for a figure matches the figure.
 */
const VALUE_LINE = 18;
const EMPHASIZED_LINE = 26;

/**
 * Muted wins: an amount of zero that is marked as owed stays small.
 */
const isEmphasized = ({ emphasize, isLarge, muted }: CrmStatItem) => (emphasize || isLarge) && !muted;

export interface CrmStatStripProps {
  items: readonly CrmStatItem[];
  /** Opens what is behind the figures, a customer's statement for example. */
  onItemPress?: (item: CrmStatItem) => void;
}

/** The figures that matter most of a list or an account, in one line above it. */
export function CrmStatStrip({ items, onItemPress }: CrmStatStripProps) {
  const { isMobile } = useResponsive();
  // Large text has no room for all cells in one line, nor has a phone for many amounts: they stand two by two.
  const isFolded = useUiDensity().stackTitleAndPrice || (isMobile && items.length > MOST_ON_PHONE);
  // Large and small figures get lines of one height, or their labels would stand at different heights.
  const valueHeight = useTextEnlargement() * (items.some(isEmphasized) ? EMPHASIZED_LINE : VALUE_LINE);
  // Comes after the hooks, which have to run even for an empty strip.
  if (items.length === 0) return null;
  return (
    <View style={[styles.strip, isFolded && styles.folded]}>
      {items.map((item, index) => (
        <StatCell
          key={item.key}
          item={item}
          isHalf={isFolded}
          valueHeight={valueHeight}
          hasDivider={isFolded ? index % 2 === 1 : index > 0}
          onPress={onItemPress && (() => onItemPress(item))}
        />
      ))}
    </View>
  );
}

/**
 * The first match decides the colour: muted, then success, then owed, then plain. An item with
 * both success and emphasize is large in the success colour; one with only isLarge is large in the
 * plain colour.
 */
function valueStyle(item: CrmStatItem, colors: Palette): TextStyle[] {
  const { muted, emphasize, success } = item;
  if (muted) return [styles.value, { color: colors.neutralSubtle }];
  const color = success ? colors.success : emphasize ? colors.warningStrong : colors.neutralStrong;
  return [styles.value, ...(isEmphasized(item) ? [styles.emphasized] : []), { color }];
}

interface StatCellProps {
  item: CrmStatItem;
  /**
   * Gives the cell half the strip's width in place of its own flex share.
   */
  isHalf: boolean;
  /**
   * A minimum shared by all cells. At an enlargement of 1.5 it is 39 if one figure is emphasized
   * (1.5 × 26), and 27 if none is (1.5 × 18).
   */
  valueHeight: number;
  /**
   * In one line each cell but the first has a divider at its left. Folded, only the right-hand
   * cells do: of five cells, those at index 1 and 3.
   */
  hasDivider: boolean;
  /**
   * Used only when the item has no onPress of its own.
   */
  onPress?: () => void;
}

function StatCell({ item, isHalf, valueHeight, hasDivider, onPress }: StatCellProps) {
  const colors = useThemeColor();
  const style = valueStyle(item, colors);
  // The text that is read aloud and shown in the pop-up, even while the cell displays the short
  // form.
  const fullValue = item.fullValue ?? item.value;
  // Gets the same style the figure is drawn with, since size and weight affect whether it fits.
  // The probe it returns has to be rendered, so both layouts below include it.
  const { shown, showingCompact, probe } = useFittingMoney(fullValue, item.compactValue ?? item.value, style);
  // Holds the time of the press, not a flag, so that another press changes the state and starts
  // the wait again. Presses at 0 and 2000 ms keep the amount up until 5200 ms.
  const [fullShownAt, setFullShownAt] = useState<number | null>(null);

  useEffect(() => {
    if (fullShownAt === null) return;
    const timer = setTimeout(() => setFullShownAt(null), FULL_AMOUNT_MS);
    // The cleanup stops the earlier timer on a new press, which would otherwise hide the amount
    // too soon, and also when the cell unmounts.
    return () => clearTimeout(timer);
  }, [fullShownAt]);

  // Tied to showingCompact as well, so the pop-up goes at once if the whole amount comes to fit,
  // and a press on a figure already shown whole brings up nothing.
  const isFullShown = showingCompact && fullShownAt !== null;
  const showFull = () => setFullShownAt(Date.now());
  // Held in a constant so that its check for undefined still counts inside the press handler.
  const openList = item.onPress;
  const label = <Text style={[styles.label, { color: colors.neutralSubtle }]}>{item.label}</Text>;
  const value = <FittedFigure text={shown} smallest={SMALLEST_FIGURE} style={style} />;
  return (
    <View style={[styles.place, isHalf ? styles.half : { flex: item.flex ?? 1 }, isFullShown && styles.lifted]}>
      {hasDivider ? <View style={[styles.divider, { backgroundColor: colors.surfaceBorderStrong }]} /> : null}
      {openList ? (
        <View style={styles.cell}>
          {probe}
          <Pressable
            role="button"
            accessibilityLabel={`${item.accessibilityLabel ?? item.label} ${fullValue}`}
            accessibilityState={{ selected: item.selected }}
            onPress={() => {
              // The whole cell is one button, so a single press does both: it shows the full
              // amount where it was shortened, and opens the list.
              showFull();
              openList();
            }}
            style={({ pressed, hovered }) => [styles.list, (pressed || hovered) && rowHighlight(colors)]}
          >
            {label}
            <View style={[styles.valueBox, { minHeight: valueHeight }]}>
              {isFullShown ? <FullValue text={fullValue} /> : null}
              {value}
            </View>
            <View style={[styles.mark, item.selected && { backgroundColor: colors.primary }]} />
          </Pressable>
          {item.caption ? <Caption {...item.caption} /> : null}
        </View>
      ) : (
        <View style={styles.cell}>
          {probe}
          {onPress ? (
            <Pressable
              role="button"
              accessibilityLabel={`View ${item.label.toLowerCase()} in statement`}
              hitSlop={6}
              onPress={onPress}
            >
              {label}
            </Pressable>
          ) : (
            label
          )}
          <View style={[styles.valueBox, { minHeight: valueHeight }]}>
            {isFullShown ? <FullValue text={fullValue} /> : null}
            {showingCompact || onPress ? (
              <Pressable
                role="button"
                accessibilityLabel={fullValue}
                accessibilityHint={onPress ? 'Opens customer statement' : 'Shows the full amount'}
                hitSlop={6}
                onPress={onPress ?? showFull}
                onLongPress={showingCompact ? showFull : undefined}
                style={styles.valueButton}
              >
                {value}
              </Pressable>
            ) : (
              value
            )}
          </View>
        </View>
      )}
    </View>
  );
}

/**
 * Placed absolutely above the figure, so it takes no room and the strip doesn't jump when it
 * appears. It lets presses through to whatever it covers.
 */
function FullValue({ text }: { text: string }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.popUp, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      <Text style={[styles.value, { color: colors.neutralStrong }]}>{text}</Text>
    </View>
  );
}

/**
 * Stands beside the cell's large button, not inside it, so pressing the caption runs only its own
 * action. An empty leading text is left out, and the action is underlined while its list is the
 * one shown.
 */
function Caption({ leading, actionLabel, onAction, actionSelected, actionAccessibilityLabel }: StatCaption) {
  const colors = useThemeColor();
  return (
    <View style={styles.caption}>
      {leading ? (
        <Text numberOfLines={2} style={[styles.captionText, styles.leading, { color: colors.neutral }]}>
          {leading}
        </Text>
      ) : null}
      <Pressable
        role="button"
        accessibilityLabel={actionAccessibilityLabel}
        accessibilityState={{ selected: actionSelected }}
        hitSlop={12}
        onPress={onAction}
      >
        <Text style={[styles.captionText, { color: colors.danger }, actionSelected && styles.underlined]}>
          {actionLabel}
        </Text>
      </Pressable>
    </View>
  );
}

/**
 * Folded cells start at half the width and may grow, so an odd last cell fills its line. A lifted
 * cell is raised above its neighbours because the pop-up can be wider than the cell. The mark
 * under a list's figure keeps its size when it has no colour, so selecting a cell moves nothing.
 */
const styles = StyleSheet.create({
  strip: { flexDirection: 'row', alignItems: 'stretch', minHeight: 72, paddingVertical: 4 },
  folded: { flexWrap: 'wrap', rowGap: 12 },
  half: { width: '50%', flexGrow: 1 },
  place: { flexDirection: 'row', minWidth: 0, paddingHorizontal: 3 },
  // The whole amount may cover its neighbours.
  lifted: { zIndex: 1 },
  divider: { position: 'absolute', left: 0, top: 8, bottom: 8, width: StyleSheet.hairlineWidth },
  cell: { flex: 1, minWidth: 0, alignItems: 'center', justifyContent: 'center', gap: 4 },
  label: {
    fontSize: 11,
    fontWeight: '600',
    letterSpacing: 0.88,
    textTransform: 'uppercase',
    textAlign: 'center',
    lineHeight: 14,
  },
  valueBox: { alignSelf: 'stretch', alignItems: 'center', justifyContent: 'center' },
  valueButton: { alignSelf: 'stretch' },
  list: { alignSelf: 'stretch', alignItems: 'center', gap: 4, paddingVertical: 4, borderRadius: 8 },
  mark: { width: 28, height: 3, borderRadius: 2 },
  caption: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: 4, paddingBottom: 6 },
  captionText: { fontSize: 13, fontWeight: '600' },
  leading: { maxWidth: '100%', textAlign: 'center' },
  underlined: { textDecorationLine: 'underline' },
  value: {
    fontSize: 15,
    fontWeight: '600',
    lineHeight: VALUE_LINE,
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
  },
  emphasized: { fontSize: 23, fontWeight: '700', lineHeight: EMPHASIZED_LINE },
  popUp: {
    position: 'absolute',
    bottom: '100%',
    zIndex: 1,
    marginBottom: 4,
    maxWidth: 220,
    borderRadius: 8,
    borderWidth: StyleSheet.hairlineWidth,
    paddingHorizontal: 10,
    paddingVertical: 6,
    boxShadow: ELEVATION.menu,
    pointerEvents: 'none',
  },
});
