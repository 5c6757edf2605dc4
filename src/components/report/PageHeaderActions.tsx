/*
 * Draws the buttons at the end of a page's head, either as a framed row with a separate export
 * button or, when collapsed, as bare glyphs with one menu for the rest. `PageHeaderActions` splits
 * the actions between row and menu and builds the styles and colours once per render;
 * `ActionButton` draws each button from them, the menu's trigger included. The trigger is
 * described like an ordinary action, and gets its `onPress` from the menu that it opens.
 */
import type { ReactNode, Ref } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { AnchoredMenu } from '@/components/kit/AnchoredMenu';
import { FrameMenuButton } from '@/components/navigation/frame-menu';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import type { Palette } from '@/theme/palettes';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import {
  collectPageHeaderOverflowItems,
  type PageHeaderAction,
  type PageHeaderExportMenu,
  pageHeaderOverflowBadgeCount,
  shouldCollapsePageHeaderActions,
} from './page-header-actions';

/**
 * Depends on the palette, so it is built anew in render and follows a change of theme. What needs
 * no palette stands in `own`.
 */
const makePageHeaderStyles = (colors: Palette) =>
  StyleSheet.create({
    iconButton: {
      alignItems: 'center',
      justifyContent: 'center',
      width: TOUCH_TARGET,
      height: TOUCH_TARGET,
      borderRadius: KIT_RADIUS.control,
    },
    iconButtonActive: { backgroundColor: colors.primarySoft },
    iconButtonPrimary: { backgroundColor: colors.primary },
    chromeButton: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 6,
      minWidth: TOUCH_TARGET,
      minHeight: TOUCH_TARGET,
      paddingHorizontal: 12,
      borderWidth: 1,
      borderColor: colors.surfaceBorder,
      borderRadius: KIT_RADIUS.control,
      backgroundColor: colors.surface,
    },
    chromeButtonActive: { borderColor: colors.primary, backgroundColor: colors.primary },
    chromeButtonPrimary: { borderColor: colors.primary, backgroundColor: colors.primary },
    chromeText: { color: colors.neutralStrong, fontSize: FONT_SIZE.sm, fontWeight: '600' },
    chromeTextActive: { color: colors.primaryOnSurface },
    primaryText: { color: colors.primaryOnSurface, fontSize: FONT_SIZE.sm, fontWeight: '700' },
    badge: {
      alignItems: 'center',
      justifyContent: 'center',
      minWidth: 18,
      minHeight: 18,
      paddingHorizontal: 5,
      borderRadius: KIT_RADIUS.pill,
      backgroundColor: colors.badgeBackground,
    },
    // Held by its inner corner: with large text it grows away from the glyph.
    iconBadge: { position: 'absolute', bottom: 26, left: 25 },
  });

type PageHeaderStyles = ReturnType<typeof makePageHeaderStyles>;

interface ActionButtonProps {
  action: PageHeaderAction;
  /** A bare glyph, or a framed button that may say its name. */
  variant: 'icon' | 'chrome';
  /**
   * When off, the name is still given to screen readers through the accessibility label.
   */
  showLabel?: boolean;
  colors: Palette;
  styles: PageHeaderStyles;
  /** A menu that the button opens is open. */
  expanded?: boolean;
  /**
   * Lets `AnchoredMenu` get hold of the button that its menu belongs to.
   */
  ref?: Ref<View>;
}

/**
 * The colour has to match the fill behind it. A primary button and an active framed one are filled
 * with `primary` and take `primaryOnSurface`; an active glyph stands on the soft tint and takes
 * `primary` itself.
 */
function foregroundOf({ primary, active }: PageHeaderAction, variant: 'icon' | 'chrome', colors: Palette): string {
  if (primary || (active && variant === 'chrome')) return colors.primaryOnSurface;
  return active ? colors.primary : colors.neutralStrong;
}

export function ActionButton({ action, variant, showLabel = false, colors, styles, expanded, ref }: ActionButtonProps) {
  const { label, icon, onPress, primary = false, active = false, loading = false, badgeCount = 0 } = action;
  const isIcon = variant === 'icon';
  // Loading blocks the press too, but the dimmed look below depends on `action.disabled` alone: a
  // loading button keeps its strength and shows a spinner in place of its icon.
  const disabled = Boolean(action.disabled || loading);
  const foreground = foregroundOf(action, variant, colors);
  // Primary wins over active in both looks: the later style overrides the earlier background for a
  // glyph, and the framed button picks one of the two.
  const box = isIcon
    ? [styles.iconButton, active && styles.iconButtonActive, primary && styles.iconButtonPrimary]
    : [styles.chromeButton, primary ? styles.chromeButtonPrimary : active && styles.chromeButtonActive];
  return (
    <Pressable
      ref={ref}
      role="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, busy: loading, expanded, selected: active || undefined }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [box, action.disabled && own.disabled, pressed && own.pressed]}
    >
      {loading ? (
        <ActivityIndicator aria-hidden size="small" color={foreground} />
      ) : (
        <Icon name={icon} size={isIcon ? 18 : 16} color={foreground} />
      )}
      {showLabel ? (
        <Text
          numberOfLines={1}
          style={primary ? styles.primaryText : [styles.chromeText, active && styles.chromeTextActive]}
        >
          {label}
        </Text>
      ) : null}
      {badgeCount > 0 ? (
        <View style={[styles.badge, isIcon && styles.iconBadge]}>
          <Text style={own.badgeText}>{badgeCount}</Text>
        </View>
      ) : null}
    </Pressable>
  );
}

export interface PageHeaderActionsProps {
  actions?: readonly PageHeaderAction[];
  /**
   * A button of its own in the full row; its items join the "More actions" menu when collapsed.
   */
  exportMenu?: PageHeaderExportMenu;
  /** One menu in place of the single buttons; on phones by default. */
  compact?: boolean;
  /** Stands behind everything else. */
  end?: ReactNode;
}

/** What a page offers besides its content. The primary action stays in sight even where the others make way. */
export function PageHeaderActions({ actions = [], exportMenu, compact, end }: PageHeaderActionsProps) {
  const colors = useThemeColor();
  const { isMobile, isDesktop } = useResponsive();
  const styles = makePageHeaderStyles(colors);
  // An explicit `compact={false}` keeps the single buttons on a phone as well, because `??` turns
  // to `isMobile` only when nothing was passed.
  const isCollapsed = shouldCollapsePageHeaderActions(compact ?? isMobile);
  // `as const` keeps `variant` as one of its two literal types; as a plain string it would not fit
  // `ActionButton`.
  const look = { colors, styles, variant: isCollapsed ? 'icon' : 'chrome' } as const;

  // With a primary Save and ordinary Filter and Print, a collapsed head keeps Save in the row and
  // moves the other two into the menu. Uncollapsed, this list is empty and all three stay in the
  // row.
  const inMenu = isCollapsed ? actions.filter((action) => !action.primary) : [];
  // Taken as the remainder of `inMenu`, so an action stands in one place or the other and the
  // given order is kept.
  const inRow = actions.filter((action) => !inMenu.includes(action));
  // Uncollapsed, the menu holds the export items alone. Where the list comes out empty, no trigger
  // is drawn.
  const menuItems = isCollapsed
    ? collectPageHeaderOverflowItems({ actions: inMenu, exportMenu })
    : [...(exportMenu?.items ?? [])];
  // The hidden actions are handed to the badge count, so that what their own badges said can still
  // show on the trigger. The export trigger carries the loading state instead, which also blocks
  // it while an export runs.
  const trigger: Omit<PageHeaderAction, 'onPress'> = isCollapsed
    ? {
        key: 'more',
        label: 'More actions',
        icon: 'ellipsis-vertical',
        badgeCount: pageHeaderOverflowBadgeCount(inMenu),
      }
    : { key: 'export', label: 'Export', icon: 'download-outline', loading: exportMenu?.isLoading };
  // Labels depend on the room: none when collapsed, all on a desktop, and in between just the
  // primary action's, while the export button there shows its icon alone.
  return (
    <View style={own.row}>
      {inRow.map((action) => (
        <ActionButton
          key={action.key}
          action={action}
          showLabel={!isCollapsed && (isDesktop || action.primary)}
          {...look}
        />
      ))}
      {menuItems.length > 0 ? (
        <AnchoredMenu items={menuItems} runSingleItemDirectly={false}>
          {({ triggerRef, open, onPress }) => (
            <ActionButton
              ref={triggerRef}
              action={{ ...trigger, onPress }}
              showLabel={!isCollapsed && isDesktop}
              expanded={open}
              {...look}
            />
          )}
        </AnchoredMenu>
      ) : null}
      {end}
      <FrameMenuButton />
    </View>
  );
}

/**
 * Free of theme colours, so one sheet made at load serves every render.
 */
const own = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, maxWidth: '100%' },
  disabled: { opacity: OPACITY.disabled },
  pressed: { opacity: OPACITY.pressedSwitch },
  badgeText: { color: '#FFFFFF', fontSize: 11, fontWeight: '700' },
});
