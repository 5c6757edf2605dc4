/*
 * Draws one report of the library as a row with two separate targets, a wide one that opens it and
 * a star that marks it. Whether the entry is enabled decides the container, the colours, the icons
 * and whether opening works, while `compact` only rearranges the same content for narrow screens.
 * The row keeps no state and hands both presses to its caller.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { StatusBadge } from '@/components/kit';
import { ControlRow } from '@/components/kit/ControlRow';
import { IconButton } from '@/components/kit/IconButton';
import { Hint, Label } from '@/components/kit/Words';
import { TILL_HUB_PACK_LABELS } from '@/lib/reports/hub';
import { libraryAvailabilityLine, type ReportLibraryEntry } from '@/lib/reports/merchant/library';
import { rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { getReportAccent, withAlpha } from '@/theme/report-colors';
import { useThemeColor } from '@/theme/theme-store';

interface LibraryRowProps {
  entry: ReportLibraryEntry;
  isFavorite: boolean;
  /** The badges stand below the words. */
  compact: boolean;
  onOpen(): void;
  onToggleFavorite(): void;
}

/**
 * The star is a sibling of the pressable area, not inside it. Pressing it therefore doesn't open
 * the report, and a disabled report can still be added to the favorites or removed.
 */
export function LibraryRow({ entry, isFavorite, compact, onOpen, onToggleFavorite }: LibraryRowProps) {
  const { id, title, description, icon, domain, pack, enabled, unavailableReason } = entry;
  const colors = useThemeColor();
  // Shown in the badge either way, but spoken for an enabled entry only; a disabled one speaks its
  // reason instead.
  const availability = libraryAvailabilityLine(entry);
  // Colours both the icon and, at 12% opacity, the tile behind it, so a disabled entry turns grey
  // in both places.
  const accent = enabled ? getReportAccent(id, domain, colors.mode) : colors.neutralSubtle;
  // Made once and placed once: under the words if compact, else beside them. A pack without a
  // label shows its own id.
  const badges = (
    <View style={styles.badges}>
      <StatusBadge label={TILL_HUB_PACK_LABELS[pack] ?? pack} />
      <StatusBadge
        label={availability}
        tone={enabled ? 'neutral' : 'warning'}
        icon={enabled ? undefined : 'information-circle-outline'}
      />
    </View>
  );
  // The name needs its capital, or JSX would read it as a plain element. A change of `enabled`
  // swaps the component type, so React mounts the row's content anew.
  const Row = enabled ? ControlRow : View;
  // The compact row gives the description a second line and drops the icon at the end; the lock of
  // a disabled entry is then still seen in the tile.
  return (
    <Row style={[styles.row, !enabled && { backgroundColor: colors.surfaceHighlight }]}>
      <Pressable
        role="button"
        accessibilityLabel={`${title}. ${enabled ? availability : unavailableReason}`}
        accessibilityState={{ disabled: !enabled }}
        disabled={!enabled}
        onPress={onOpen}
        style={({ pressed }) => [styles.main, pressed && rowHighlight(colors)]}
      >
        <View style={[styles.tile, { backgroundColor: withAlpha(accent, 0.12) }]}>
          <Icon name={enabled ? icon : 'lock-closed-outline'} size={20} color={accent} />
        </View>
        <View style={styles.words}>
          <Label style={{ color: enabled ? colors.neutralStrong : colors.neutral }}>{title}</Label>
          <Hint numberOfLines={compact ? 2 : 1}>{description}</Hint>
          {unavailableReason ? <Hint numberOfLines={2}>{unavailableReason}</Hint> : null}
          {compact ? <View style={styles.below}>{badges}</View> : null}
        </View>
        {compact ? null : badges}
      </Pressable>
      <IconButton
        icon={isFavorite ? 'star' : 'star-outline'}
        label={isFavorite ? `Remove ${title} from favorites` : `Add ${title} to favorites`}
        selected={isFavorite}
        onPress={onToggleFavorite}
      />
      {compact ? null : (
        <View style={styles.end}>
          <Icon name={enabled ? 'chevron-forward' : 'lock-closed-outline'} size={16} color={colors.neutral} />
        </View>
      )}
    </Row>
  );
}

/**
 * Used for width and height alike, which keeps the tile square.
 */
const TILE = 40;

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 4, padding: 4, borderRadius: KIT_RADIUS.card },
  main: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 8,
    borderRadius: KIT_RADIUS.control,
  },
  tile: { width: TILE, height: TILE, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
  words: { flex: 1, minWidth: 0, gap: 2 },
  end: { marginRight: 8 },
  below: { marginTop: 4 },
  badges: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
});
