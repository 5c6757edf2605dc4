/*
 * Draws the navigation column of the organisation shell: a head with the organisation's name and
 * two buttons, a scrolling middle with the places by section, and a foot with the till,
 * invitations, profile and sign-out. It keeps no state of its own. Whether it is collapsed comes
 * in as a prop, and the toggle only reports the press to the parent. Presses on rows go to the
 * shared shell actions, which fold an open menu before they navigate. The same set of facts is the
 * base of the menus' props, so a change to it reaches them as well.
 */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { MenuScroll } from '@/components/navigation/MenuScroll';
import { groupMerchantNavItems, type MerchantNavItem } from '@/components/organisation/navigation/places';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { bottomSafePadding, useTopBarPadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { NavRow } from './NavRow';
import type { ShellActions } from './use-shell-actions';

/**
 * Multiplied by the text enlargement, up to 1.4 times: a factor of 1.2 gives 288, and 1.6 stops at
 * 336, so that large text cannot push the page aside without limit.
 */
const WIDTH = 240;
/**
 * Not scaled with the text, because headings and names are left out when collapsed. The border and
 * the 8 of padding on both sides leave 51 for a row.
 */
const COLLAPSED_WIDTH = 68;

/**
 * What the rail and both menus are given alike. Each component takes its own props off first and
 * reads these from the rest.
 */
export interface ShellFacts {
  /**
   * Null while no name is known. The title then reads "Control Centre", and the rail drops its
   * second line so that the words do not stand there twice.
   */
  organisation: string | null;
  places: readonly MerchantNavItem[];
  /**
   * Compared with the key of each place to mark the selected row. The rows in the foot are never
   * marked.
   */
  currentKey: string;
  /** The outlet that is open on this device. */
  openOutlet: string | null;
  pendingInvitations: number;
  /**
   * Only `open` needs an argument, so it is wrapped in a function for each place. The others are
   * handed over as press handlers directly, which works because none of them reads `this`.
   */
  actions: ShellActions;
}

/** Beside the screens of a wide window. */
export function Rail({
  collapsed,
  onToggle,
  onOpenMenu,
  ...facts
}: ShellFacts & { collapsed: boolean; onToggle: () => void; onOpenMenu: () => void }) {
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const paddingTop = useTopBarPadding(12);
  const enlarged = useTextEnlargement('sm');
  const { organisation, places, currentKey, openOutlet, pendingInvitations, actions } = facts;
  // Only the colour. The widths stand in the styles, so the same object serves the rail's right
  // edge, the foot's top edge and the rules between sections.
  const border = { borderColor: colors.surfaceBorder };
  // When collapsed, a rule above every section but the first takes the place of the headings. A
  // section is keyed by its first item, since its title can be missing.
  return (
    <View
      role="navigation"
      aria-label="Organisation"
      style={[
        styles.rail,
        border,
        {
          width: collapsed ? COLLAPSED_WIDTH : WIDTH * Math.min(enlarged, 1.4),
          backgroundColor: colors.backgroundStrong,
        },
      ]}
    >
      <View style={[styles.head, collapsed && styles.headCollapsed, { paddingTop }]}>
        {collapsed ? null : (
          <View style={styles.names}>
            <Text numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
              {organisation ?? 'Control Centre'}
            </Text>
            {organisation ? <Text style={[styles.small, { color: colors.neutral }]}>Control Centre</Text> : null}
          </View>
        )}
        <HeadButton icon="apps-outline" label="Open menu" onPress={onOpenMenu} />
        <HeadButton
          icon={collapsed ? 'chevron-forward' : 'chevron-back'}
          label={collapsed ? 'Expand navigation' : 'Collapse navigation'}
          expanded={!collapsed}
          onPress={onToggle}
        />
      </View>
      <MenuScroll style={styles.sections}>
        {groupMerchantNavItems(places).map(({ title, items }, at) => (
          <View key={items[0]?.key} style={at > 0 && collapsed && [styles.ruled, border]}>
            {title && !collapsed ? <Text style={[styles.heading, { color: colors.neutral }]}>{title}</Text> : null}
            {items.map((item) => (
              <NavRow
                key={item.key}
                item={item}
                selected={item.key === currentKey}
                collapsed={collapsed}
                onPress={() => actions.open(item.href)}
              />
            ))}
          </View>
        ))}
      </MenuScroll>
      <View style={[styles.foot, border, { paddingBottom: bottomSafePadding(insets.bottom, 8) }]}>
        {openOutlet ? (
          <NavRow
            item={{ key: 'back-till', label: openOutlet, icon: 'storefront-outline' }}
            hint="Open the till"
            collapsed={collapsed}
            onPress={actions.openTill}
          />
        ) : null}
        <NavRow
          item={{ key: 'invitations', label: 'Invitations', icon: 'mail-outline' }}
          badge={pendingInvitations}
          collapsed={collapsed}
          onPress={actions.openInvitations}
        />
        <NavRow
          item={{ key: 'your-profile', label: 'Your profile', icon: 'person-outline' }}
          collapsed={collapsed}
          onPress={actions.openProfile}
        />
        <NavRow
          item={{ key: 'sign-out', label: 'Sign out', icon: 'log-out-outline' }}
          collapsed={collapsed}
          onPress={actions.signOut}
        />
      </View>
    </View>
  );
}

interface HeadButtonProps {
  icon: 'apps-outline' | 'chevron-forward' | 'chevron-back';
  label: string;
  /**
   * Left out for a button that opens nothing in place. No expanded state is then reported, whereas
   * false would have a screen reader call the button collapsed.
   */
  expanded?: boolean;
  onPress: () => void;
}

/**
 * The button shows an icon alone, so the label is the only name that assistive technology gets for
 * it.
 */
export function HeadButton({ icon, label, expanded, onPress }: HeadButtonProps) {
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityState={expanded === undefined ? undefined : { expanded }}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={icon} size={20} color={useThemeColor().neutralStrong} />
    </Pressable>
  );
}

/**
 * `headCollapsed` comes after `head` in the style list and overrides it: the two buttons stand one
 * above the other, without side padding, to fit the narrow column.
 */
const styles = StyleSheet.create({
  rail: { borderRightWidth: 1 },
  head: { flexDirection: 'row', alignItems: 'center', paddingLeft: 20, paddingRight: 4, paddingBottom: 8 },
  headCollapsed: { flexDirection: 'column', paddingLeft: 0, paddingRight: 0 },
  names: { flex: 1 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  small: { fontSize: 12, fontWeight: '400' },
  button: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
  sections: { paddingHorizontal: 8, paddingBottom: 12, gap: 4 },
  ruled: { borderTopWidth: 1, paddingTop: 4 },
  heading: {
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
    letterSpacing: 0.6,
    paddingHorizontal: 12,
    paddingTop: 12,
    paddingBottom: 4,
  },
  foot: { borderTopWidth: 1, paddingHorizontal: 8, paddingTop: 8 },
});
