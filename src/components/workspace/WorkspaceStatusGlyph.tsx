/*
 * Shows the state of the workspace as a small icon, either as a passive badge on a menu button or
 * as a round button that leads to whatever needs attention. Both forms take their kind from
 * useWorkspaceStatusIndicator and look up icon and colour in LOOKS. A press on the button goes to
 * the status's own address, opens the device recovery wizard, or falls back to an alert with the
 * details. Neither form is mounted while its screen is not in front.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useIsInFront } from '@/components/data/in-front';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { showActionSheet, showAlert } from '@/components/overlays/alerts';
import { TurningIcon } from '@/components/status/TurningIcon';
import type { WorkspaceStatusKind } from '@/lib/workspace/status';
import { openDeviceSyncRecoveryWizard } from '@/stores/sync-attention-store';
import { OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { ColorKey } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { useWorkspaceStatusIndicator } from './use-workspace-status-indicator';

/**
 * The record type demands an entry for every status kind, so a new kind won't compile until it has
 * a look. "syncing" and "sync" share icon and colour; they differ in that only the first one
 * turns. The ring shows on the brand button alone.
 */
const LOOKS: Record<WorkspaceStatusKind, { icon: IconName; color: ColorKey; hasRing?: boolean }> = {
  syncing: { icon: 'sync', color: 'warning' },
  offline: { icon: 'cloud-offline', color: 'danger' },
  update: { icon: 'refresh', color: 'warning' },
  sync: { icon: 'sync', color: 'warning' },
  alerts: { icon: 'notifications', color: 'danger' },
  tasks: { icon: 'sparkles', color: 'primary', hasRing: true },
  multiple: { icon: 'alert-circle', color: 'danger', hasRing: true },
  healthy: { icon: 'sync', color: 'success' },
};

/**
 * Both the drawn size and the input for the touch slop, so the two must come from the same number.
 */
const BRAND_SIZE = 32;

interface WorkspaceStatusGlyphProps {
  /** "badge" sits on the corner of a menu button, which takes its touches; "brand" is a button of its own. */
  variant: 'badge' | 'brand';
  /**
   * Counts as syncing on top of what the stores report. Like onLeave, it reaches the brand form
   * only; the badge ignores it.
   */
  extraSyncing?: boolean;
  /** Before it leads somewhere. */
  onLeave?: () => void;
}

export function WorkspaceStatusGlyph(props: WorkspaceStatusGlyphProps) {
  // Asked here, outside the two forms, so that their status hooks are unmounted along with them
  // when the screen is no longer in front.
  if (!useIsInFront()) return null;
  return props.variant === 'badge' ? <BadgeGlyph /> : <BrandGlyph {...props} />;
}

function BadgeGlyph() {
  const colors = useThemeColor();
  const { kind } = useWorkspaceStatusIndicator();
  // The badge is absent when all is well, whereas the brand button stays and merely loses its dot.
  if (kind === 'healthy') return null;
  return (
    <View aria-hidden style={[styles.badge, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      <TurningIcon name={LOOKS[kind].icon} size={12} color={colors[LOOKS[kind].color]} turns={kind === 'syncing'} />
    </View>
  );
}

function BrandGlyph({ extraSyncing, onLeave }: WorkspaceStatusGlyphProps) {
  const colors = useThemeColor();
  const screenExists = useScreenExists();
  const { kind, accessibilityLabel, detailMessage, actionHref, issues } = useWorkspaceStatusIndicator({ extraSyncing });
  const { icon, color, hasRing } = LOOKS[kind];
  // With no address, or one for which no screen exists, the user stays here and gets the overall
  // status as an alert. In that case onLeave isn't called, because nothing is left.
  const goTo = (href: string | null) => {
    if (!href || !screenExists(href)) return showAlert(accessibilityLabel, detailMessage);
    onLeave?.();
    router.navigate(href);
  };
  // Two issues give three rows: one for each message and then Cancel. Each row goes to its own
  // issue's address, while a plain press follows the single address of the whole status.
  const listIssues = () =>
    showActionSheet(accessibilityLabel, undefined, [
      ...issues.map(({ message, href }) => ({ text: message, onPress: () => goTo(href) })),
      { text: 'Cancel', style: 'cancel' },
    ]);
  const press = () => {
    // An update is settled in the wizard and not on a route, so this kind must be caught before
    // goTo, which would look at the address.
    if (kind !== 'update') return goTo(actionHref);
    onLeave?.();
    openDeviceSyncRecoveryWizard();
  };
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityHint={detailMessage}
      hitSlop={touchSlop(BRAND_SIZE)}
      onPress={press}
      onLongPress={kind === 'multiple' ? listIssues : undefined}
      style={({ pressed }) => [
        styles.brand,
        { borderColor: hasRing ? colors.primary : colors.surfaceBorder },
        pressed && styles.pressed,
      ]}
    >
      <TurningIcon name={icon} size={18} color={colors[color]} turns={kind === 'syncing'} />
      {kind === 'healthy' ? null : <View style={[styles.dot, { backgroundColor: colors[color] }]} />}
    </Pressable>
  );
}

/**
 * Without "as const" the alignment values would widen to plain strings, which the style types
 * don't accept.
 */
const round = {
  alignItems: 'center',
  justifyContent: 'center',
  borderWidth: 1,
  borderRadius: KIT_RADIUS.pill,
} as const;

const styles = StyleSheet.create({
  badge: { ...round, position: 'absolute', top: -4, right: -4, width: 20, height: 20, pointerEvents: 'none' },
  brand: { ...round, width: BRAND_SIZE, height: BRAND_SIZE },
  dot: { position: 'absolute', top: -1, right: -1, width: 8, height: 8, borderRadius: 4 },
  pressed: { opacity: OPACITY.pressedIcon },
});
