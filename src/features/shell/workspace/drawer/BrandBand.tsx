/*
 * Draws the head of the drawer: the brand mark, which is also a button, the workspace status, the
 * notification bell and the chip for an app update. What the mark does, says and reports as
 * expanded is decided by the parent through toggle. The status and the bell report fixed keys
 * through onSelect, whereas the chip calls the handler that came with it. In compact form the line
 * becomes a column, and the build note, the bell and the chip's texts are left out.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { resolveVeskWordmarkSize, VeskWordmark } from '@/components/kit/VeskWordmark';
import { WorkspaceStatusGlyph } from '@/components/workspace/WorkspaceStatusGlyph';
import { getVersionComponents } from '@/lib/diagnostics/version-label';
import { TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * When loading and ready are both true, ready wins: the chip can be pressed and shows no spinner.
 */
export interface AppUpdateChip {
  label: string;
  detail?: string;
  loading: boolean;
  ready: boolean;
  onPress: () => void;
}

interface BrandBandProps {
  compact: boolean;
  /**
   * Label and state come along with the handler because the same mark folds the drawer in one
   * setting and opens the account menu in another.
   */
  toggle: { label: string; expanded: boolean; onPress: () => void };
  appUpdate: AppUpdateChip | null;
  isSyncing: boolean;
  unreadNotifications: number;
  onSelect: (key: string) => void;
}

/**
 * The mark has to fit between the band's side paddings. Flyout counts the compact rail as 76 wide;
 * less 12 on each side that leaves 52, enough for a mark of 36.
 */
const BAND = { compact: { padding: 10, mark: 36 }, full: { padding: 14, mark: 40 } };

export function BrandBand({ compact, toggle, appUpdate, isSyncing, unreadNotifications, onSelect }: BrandBandProps) {
  const colors = useThemeColor();
  // Added to the band's own padding, so the content starts below the system's status area. An
  // inset of 47 gives 47 + 10 = 57 in compact form and 47 + 14 = 61 in full.
  const topInset = useResolvedTopSafeInset();
  // The initializer runs once per mount, so the version is not read again on each render.
  const [isDev] = useState(() => getVersionComponents().isDev);
  const { padding, mark } = BAND[compact ? 'compact' : 'full'];
  return (
    <View
      style={[
        styles.band,
        { paddingTop: topInset + padding, paddingBottom: padding, borderColor: colors.surfaceBorder },
      ]}
    >
      <View style={[styles.line, compact && styles.stacked]}>
        <Pressable
          role="button"
          accessibilityLabel={toggle.label}
          accessibilityState={{ expanded: toggle.expanded }}
          hitSlop={touchSlop(mark)}
          onPress={toggle.onPress}
        >
          <VeskWordmark
            variant={compact ? 'icon' : 'wordmark'}
            imageStyle={{ height: mark, width: compact ? mark : resolveVeskWordmarkSize(mark).width }}
          />
        </Pressable>
        <WorkspaceStatusGlyph variant="brand" extraSyncing={isSyncing} onLeave={() => onSelect('status')} />
        {isDev && !compact ? (
          <Text style={[styles.dev, { color: colors.warningStrong }]}>DEVELOPMENT BUILD</Text>
        ) : null}
        {unreadNotifications > 0 && !compact ? (
          <Pressable
            role="button"
            accessibilityLabel="View notifications"
            hitSlop={touchSlop(24)}
            onPress={() => onSelect('notifications')}
            style={styles.bell}
          >
            <Icon name="notifications-outline" size={24} color={colors.neutralStrong} />
            <CountBadge count={unreadNotifications} most={9} style={styles.bellBadge} />
          </Pressable>
        ) : null}
      </View>
      {appUpdate ? <UpdateChip {...appUpdate} compact={compact} /> : null}
    </View>
  );
}

/**
 * The label stays the spoken name in compact form too, where the icon is all that is drawn.
 */
function UpdateChip({ label, detail, loading, ready, onPress, compact }: AppUpdateChip & { compact: boolean }) {
  const colors = useThemeColor();
  // Only loading without ready blocks the press and shows the spinner. With neither set, the chip
  // shows the cloud icon and can be pressed; with ready set, it shows the plain download icon.
  const isBusy = loading && !ready;
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      disabled={isBusy}
      onPress={onPress}
      style={[styles.line, styles.chip, compact && styles.centred, { backgroundColor: colors.primarySoft }]}
    >
      {isBusy ? (
        <ActivityIndicator aria-hidden size="small" color={colors.primary} />
      ) : (
        <Icon name={ready ? 'download-outline' : 'cloud-download-outline'} size={20} color={colors.primary} />
      )}
      {compact ? null : (
        <View style={styles.texts}>
          <Text numberOfLines={1} style={[styles.label, { color: colors.primary }]}>
            {label}
          </Text>
          {detail ? (
            <Text numberOfLines={1} style={[styles.detail, { color: colors.neutral }]}>
              {detail}
            </Text>
          ) : null}
        </View>
      )}
    </Pressable>
  );
}

/**
 * The automatic left margin pushes the bell to the far end of the line. Its right margin of 8
 * makes room for the badge, which sticks out by the same 8. In the style arrays, stacked has to
 * follow line, or its column direction would be overridden.
 */
const styles = StyleSheet.create({
  band: { paddingHorizontal: 12, borderBottomWidth: 1, gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  stacked: { flexDirection: 'column' },
  centred: { justifyContent: 'center' },
  dev: { flexShrink: 1, fontSize: 11, fontWeight: '700' },
  bell: { marginLeft: 'auto', marginRight: 8 },
  bellBadge: { position: 'absolute', top: -6, right: -8 },
  chip: { minHeight: TOUCH_TARGET, paddingHorizontal: 12, borderRadius: KIT_RADIUS.control },
  texts: { flex: 1 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  detail: { fontSize: 12, fontWeight: '400' },
});
