/*
 * Draws a zone of the pivot and the chips of the fields in it, both of which can take part in
 * dragging through PivotDragSurface. Neither keeps state: the parent says which chip is being
 * dragged, where the insertion mark stands and which zone is highlighted, and learns of changes
 * through callbacks. A chip hands its drag and drop props straight on, while a zone first wraps
 * onHover so that hovering also moves the focus. Chips can be moved and removed by buttons as well
 * as by dragging.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import type { PivotDragPayload } from '@/lib/reports/merchant/pivot/arrangement';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import type { DropTarget } from './drag-props';
import { PivotDragSurface } from './PivotDragSurface';

/**
 * A chip is a drop target besides being draggable, so a field can be dropped at a place among the
 * others and not just somewhere in the zone.
 */
interface ZoneChipProps extends DropTarget {
  label: string;
  onRemove(): void;
  /**
   * Without a handler its button isn't drawn, so a caller leaves it out where a chip can't go
   * further that way.
   */
  onMoveLeft?: () => void;
  onMoveRight?: () => void;
  payload: PivotDragPayload;
  onDragStart(): void;
  onDragEnd(): void;
  dragging: boolean;
  /** A dragged field would land before this one. */
  insertBefore: boolean;
}

/** One field in its zone. */
export function ZoneChip({ label, onRemove, onMoveLeft, onMoveRight, insertBefore, ...drag }: ZoneChipProps) {
  const colors = useThemeColor();
  const look = { backgroundColor: colors.primarySoft, borderColor: colors.primaryBorder };
  // The mark is a sibling of the drag surface, not a part of it, so it isn't inside what is
  // dragged.
  return (
    <View style={styles.place}>
      {insertBefore ? <View style={[styles.mark, { backgroundColor: colors.primary }]} /> : null}
      <PivotDragSurface {...drag} style={[styles.chip, look]}>
        {onMoveLeft ? <ChipButton icon="chevron-back" label={`Move ${label} earlier`} onPress={onMoveLeft} /> : null}
        <AppText
          variant="sm"
          weight="semiBold"
          numberOfLines={1}
          accessibilityHint="Drag to move"
          style={[styles.label, { color: colors.neutralStrong }]}
        >
          {label}
        </AppText>
        {onMoveRight ? <ChipButton icon="chevron-forward" label={`Move ${label} later`} onPress={onMoveRight} /> : null}
        <ChipButton icon="close" label={`Remove ${label}`} onPress={onRemove} />
      </PivotDragSurface>
    </View>
  );
}

/**
 * The style gives at least 24 by 28, and hitSlop adds 8 on each side, so a touch counts within 40
 * by 44 while the chip stays small.
 */
function ChipButton({ icon, label, onPress }: { icon: IconName; label: string; onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={icon} size={16} color={colors.neutral} />
    </Pressable>
  );
}

interface ZoneProps extends DropTarget {
  title: string;
  hint: string;
  colors: Palette;
  highlighted: boolean;
  /** Fields that are tapped go where one was last at work. */
  onFocus?: () => void;
  children?: ReactNode;
}

/** Rows, Columns or Values. */
export function Zone({ title, hint, colors, highlighted, onFocus, children, ...drop }: ZoneProps) {
  // Both are needed. With just one of them the zone is a plain View of the same style, and onHover
  // isn't called.
  const takesDrops = drop.dropZone !== undefined && drop.onDropField !== undefined;
  // Coming in moves the focus here, going out doesn't take it away. onHover hears of both.
  const hover = (isOver: boolean) => {
    if (isOver) onFocus?.();
    drop.onHover?.(isOver);
  };
  // Built once, so the zone holds the same things whether or not it takes drops.
  const content = (
    <>
      <View style={styles.head}>
        <AppText variant="sm" weight="bold" uppercase style={{ color: colors.neutralStrong }}>
          {title}
        </AppText>
        <AppText variant="sm" numberOfLines={1} style={[styles.hint, { color: colors.neutral }]}>
          {hint}
        </AppText>
      </View>
      <View style={styles.chips}>{children}</View>
    </>
  );
  const style = [
    styles.zone,
    { borderColor: highlighted ? colors.primary : colors.surfaceBorder, backgroundColor: colors.surface },
  ];
  // Touches go on to the controls inside.
  const touch = {
    // The capture phase runs from the outside in, so the focus is set before a button inside
    // handles the touch. Returning true would make this View the responder, and the chips could no
    // longer be pressed or dragged.
    onStartShouldSetResponderCapture: () => {
      onFocus?.();
      return false;
    },
  };
  return (
    <View {...touch}>
      {takesDrops ? (
        <PivotDragSurface {...drop} onHover={hover} style={style}>
          {content}
        </PivotDragSurface>
      ) : (
        <View style={style}>{content}</View>
      )}
    </View>
  );
}

/**
 * An empty zone keeps the height of one chip, 32, so there is still room to drop on. A long label
 * shrinks to one cut line within the 220 of its place, rather than pushing the buttons out.
 */
const styles = StyleSheet.create({
  place: { flexDirection: 'row', alignItems: 'center', gap: 4, maxWidth: 220 },
  mark: { width: 2, alignSelf: 'stretch' },
  chip: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.pill,
    paddingHorizontal: 8,
    minHeight: 32,
  },
  label: { flexShrink: 1 },
  button: { minWidth: 24, minHeight: 28, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressed },
  zone: { borderWidth: 1, borderRadius: KIT_RADIUS.card, padding: 10, gap: 8 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  hint: { flex: 1, textAlign: 'right' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, minHeight: 32 },
});
