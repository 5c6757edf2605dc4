/*
 * Supplies the parts of a list drawn as a card: the card itself, a row's slice of it, the line
 * between rows, and a row with an avatar and an optional action. A list drawn whole goes inside
 * one surface and places its own dividers; a list that draws only the rows in view wraps each row
 * in a slice, which adds its divider itself. Colours come from the theme, and the row's layout
 * follows screen size and text size.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { Button } from '@/components/kit/Button';
import type { BadgeTone } from '@/theme/kit-tokens';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';

/** The card around the rows of a list. */
export function CrmListSurface({ children }: { children?: ReactNode }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.surface, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      {children}
    </View>
  );
}

/**
 * The first slice has the top edge and no divider, the last has the bottom edge, and those between
 * have only their sides. In a list of one row both flags must be true, so that the slice makes a
 * whole card.
 */
interface CrmSurfaceRowProps {
  isFirst: boolean;
  isLast: boolean;
  children: ReactNode;
}

/** A row's part of that card, for a list that draws only the rows in view. */
export function CrmSurfaceRow({ isFirst, isLast, children }: CrmSurfaceRowProps) {
  const colors = useThemeColor();
  return (
    <View
      style={[
        styles.part,
        isFirst && styles.firstPart,
        isLast && styles.lastPart,
        { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
      ]}
    >
      {isFirst ? null : <CrmListDivider />}
      {children}
    </View>
  );
}

/** Stands between two rows, from behind the avatar on. */
export function CrmListDivider() {
  return <View style={[styles.divider, { backgroundColor: useThemeColor().surfaceBorder }]} />;
}

/**
 * CrmQueueRow handles the trailing, status, stacking and action props itself. The rest, such as
 * title and onPress, pass straight to AvatarListRow.
 */
export interface CrmQueueRowProps {
  title: string;
  /** Often several facts, joined by " · ". */
  subtitle?: string;
  /** Its end says something that must not be cut. */
  subtitleWraps?: boolean;
  avatarSeed?: string;
  selected?: boolean;
  showChevron?: boolean;
  onPress?: () => void;
  trailingDisplay?: string;
  /** The whole amount behind a short one. */
  trailingFull?: string;
  /**
   * Decides how trailingDisplay is drawn: as a value with trailingFull behind it, or as a plain
   * label, in which case trailingFull isn't used.
   */
  trailingIsMoney?: boolean;
  statusLabel?: string;
  statusTone?: BadgeTone;
  /** Puts the status under the name on a phone, where something else stands beside the row. */
  stacked?: boolean | 'always';
  /**
   * The button appears only when onAction is given as well. A label also makes the row stack on a
   * phone unless `stacked` says otherwise.
   */
  actionLabel?: string;
  actionTone?: 'danger' | 'default';
  onAction?: () => void;
}

export function CrmQueueRow({
  trailingDisplay,
  trailingFull,
  trailingIsMoney = false,
  statusLabel,
  statusTone,
  actionLabel,
  actionTone = 'default',
  onAction,
  stacked = Boolean(actionLabel),
  ...row
}: CrmQueueRowProps) {
  // A phone is enough to stack the status under the name when `stacked` is true; on a wider screen
  // only 'always' does so.
  const { isMobile } = useResponsive();
  const hasLargeText = useUiDensity().stackTitleAndPrice;
  // Moving the action below the row takes both a phone and large text. With just one of them the
  // button stays at the side.
  const isNarrow = isMobile && hasLargeText;
  return (
    <View style={isNarrow ? styles.column : styles.row}>
      <AvatarListRow
        {...row}
        variant="inset"
        trailingValue={trailingIsMoney ? trailingDisplay : undefined}
        trailingFull={trailingIsMoney ? trailingFull : undefined}
        trailingLabel={trailingIsMoney ? undefined : trailingDisplay}
        trailingBadge={statusLabel}
        badgeTone={statusTone}
        stacked={stacked === 'always' || (isMobile && stacked)}
        style={!isNarrow && styles.rowTexts}
      />
      {actionLabel && onAction ? (
        <View style={isNarrow ? styles.actionBelow : styles.action}>
          <Button
            size="sm"
            variant={actionTone === 'danger' ? 'caution' : 'outline'}
            title={actionLabel}
            onPress={onAction}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * The slices repeat the surface's radius of 12 and its hairline border, so a change to one must be
 * made to the other or the two kinds of list will differ. `minWidth: 0` lets the row's texts
 * shrink beside the action.
 */
const styles = StyleSheet.create({
  surface: { borderRadius: 12, borderWidth: StyleSheet.hairlineWidth, overflow: 'hidden' },
  part: { borderLeftWidth: StyleSheet.hairlineWidth, borderRightWidth: StyleSheet.hairlineWidth, overflow: 'hidden' },
  firstPart: { borderTopWidth: StyleSheet.hairlineWidth, borderTopLeftRadius: 12, borderTopRightRadius: 12 },
  lastPart: { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomLeftRadius: 12, borderBottomRightRadius: 12 },
  divider: { height: StyleSheet.hairlineWidth, marginLeft: 56 },
  row: { flexDirection: 'row', alignItems: 'center' },
  rowTexts: { flex: 1, minWidth: 0 },
  column: { alignItems: 'stretch' },
  action: { paddingRight: 14 },
  actionBelow: { alignItems: 'flex-start', paddingLeft: 66, paddingBottom: 12 },
});
