/*
 * Lays out the whole drawer: the brand band, the scrolling sections, and a foot with the utility
 * buttons and the account row. It owns two pieces of state, the account menu and the flyout of a
 * compact group, while useExpansion keeps the groups that are open in place. A key chosen in any
 * of these parts passes through select, which closes the menus and then calls the caller's
 * onSelect. The children only report presses and draw what they are given.
 */
import { useState } from 'react';
import { LayoutAnimation, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { CountBadge } from '@/components/badges/CountBadge';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { MenuScroll } from '@/components/navigation/MenuScroll';
import { bottomSafePadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { type Account, AccountArea } from './AccountArea';
import { type AppUpdateChip, BrandBand } from './BrandBand';
import { DrawerEntry, type EntryList } from './DrawerEntry';
import { type DrawerOption, type DrawerSection, isInventoryAlertNavKey, type UtilityOption } from './drawer-option';
import { type MenuMemory, useExpansion } from './expansion';
import { CloseMenuLayer, Flyout, MenuRow } from './Flyout';
import { UtilityButtons } from './UtilityButtons';

interface SideNavigationProps {
  sections: readonly DrawerSection[];
  utilityOptions: readonly UtilityOption[];
  currentRoute: string;
  account: Account;
  statusLabel?: string;
  unreadNotifications?: number;
  appUpdate?: AppUpdateChip | null;
  showDescriptions?: boolean;
  /** Icons alone, beside the screens of a wide window. */
  compact?: boolean;
  /**
   * Without it the drawer cannot be folded, and the brand mark opens the account menu instead.
   */
  onToggleCollapse?: () => void;
  /**
   * Handed to both the expansion and the scroll area, so the two share one memory.
   */
  memory?: MenuMemory;
  onSelect: (key: string) => void;
}

/** About the middle of a flyout's title, which then stands where its entry was pressed. */
const FLYOUT_RISE = 28;

/**
 * Applies to the next layout only, so it is called right before the state change that it should
 * animate.
 */
const animateNextLayout = () => LayoutAnimation.configureNext(LayoutAnimation.Presets.easeInEaseOut);

export function SideNavigation({
  sections,
  utilityOptions,
  currentRoute,
  account,
  statusLabel = 'Secure Session',
  unreadNotifications = 0,
  appUpdate = null,
  showDescriptions = true,
  compact = false,
  onToggleCollapse,
  memory,
  onSelect,
}: SideNavigationProps) {
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const expansion = useExpansion({ sections, currentRoute, compact }, memory);
  const [isAccountOpen, setIsAccountOpen] = useState(false);
  // Holds the option as it was when pressed, so title and rows stay the same until the flyout
  // closes.
  const [flyout, setFlyout] = useState<{ option: DrawerOption; top: number } | null>(null);
  // Leaving compact form drops the flyout during the render, before it could be drawn beside the
  // full drawer. The condition is false once the state is null, so this does not loop.
  if (flyout && !compact) setFlyout(null);

  const closeMenus = () => {
    setIsAccountOpen(false);
    setFlyout(null);
  };
  const select = (key: string) => {
    closeMenus();
    onSelect(key);
  };
  const toggleAccount = () => {
    animateNextLayout();
    setIsAccountOpen(!isAccountOpen);
  };
  const brandToggle = onToggleCollapse
    ? {
        label: compact ? 'Expand navigation' : 'Collapse navigation',
        expanded: !compact,
        // The menus close first, since the account menu would otherwise stay open and change from
        // flyout to inline rows, or back.
        onPress: () => {
          closeMenus();
          animateNextLayout();
          onToggleCollapse();
        },
      }
    : {
        label: isAccountOpen ? 'Collapse account menu' : 'Expand account menu',
        expanded: isAccountOpen,
        onPress: toggleAccount,
      };
  const list: EntryList = {
    currentRoute,
    compact,
    showDescriptions,
    canAccessMerchantHome: account.canAccessMerchantHome,
    openKeys: expansion.open,
    // An option without children is chosen at once. A group opens a flyout on the compact rail and
    // unfolds in place in the full drawer. A press at 300 gives a top of 300 - 28 = 272; a missing
    // pageY counts as 0 and gives -28, which Flyout turns into the top edge.
    onChoose(option, { nativeEvent }) {
      if (!option.children?.length) return select(option.key);
      // A key press has no place on the screen.
      if (compact) return setFlyout({ option, top: (nativeEvent.pageY || 0) - FLYOUT_RISE });
      animateNextLayout();
      expansion.toggle(option.key);
    },
  };
  const border = { borderColor: colors.surfaceBorder };

  // The order matters around CloseMenuLayer: it covers the band and the sections, which come
  // before it, but not the foot after it. With the account menu open, a press on an entry
  // therefore only closes the menu, while the menu's own rows still work. In compact form the
  // Flyout brings its own layer. Sections are keyed by their first option, so two sections must
  // not begin with the same key. From the second section on, a line separates them wherever no
  // title is shown.
  return (
    <View role="navigation" style={[styles.panel, border, { backgroundColor: colors.backgroundStrong }]}>
      <BrandBand
        compact={compact}
        toggle={brandToggle}
        appUpdate={appUpdate}
        isSyncing={utilityOptions.some(({ key, isLoading }) => key === 'manual-sync' && isLoading)}
        unreadNotifications={unreadNotifications}
        onSelect={select}
      />
      <MenuScroll memory={memory} style={[styles.sections, sections[0]?.tightTop && styles.tight]}>
        {sections.map(({ title, options }, at) => (
          <View key={options[0]?.key} style={[styles.section, at > 0 && (compact || !title) && [styles.ruled, border]]}>
            {title && !compact ? <Text style={[styles.heading, { color: colors.neutral }]}>{title}</Text> : null}
            {options.map((option) => (
              <DrawerEntry key={option.key} option={option} list={list} />
            ))}
          </View>
        ))}
      </MenuScroll>
      {isAccountOpen && !compact ? <CloseMenuLayer onPress={closeMenus} /> : null}
      <View style={[styles.foot, border, { paddingBottom: bottomSafePadding(insets.bottom, 12) }]}>
        <UtilityButtons options={utilityOptions} compact={compact} onSelect={select} />
        <AccountArea
          account={account}
          statusLabel={statusLabel}
          compact={compact}
          isMenuOpen={isAccountOpen}
          onToggleMenu={toggleAccount}
          onSelect={select}
        />
      </View>
      {flyout ? (
        <Flyout title={flyout.option.label} top={flyout.top} onClose={closeMenus}>
          {flyout.option.children?.map(({ key, label, badgeCount }) => (
            <MenuRow key={key} label={label} onPress={() => select(key)}>
              <CountBadge count={badgeCount} isWarning={isInventoryAlertNavKey(key)} />
              <Icon name="chevron-forward" size={16} color={colors.neutral} />
            </MenuRow>
          ))}
        </Flyout>
      ) : null}
    </View>
  );
}

/**
 * The panel fills the width its parent gives it; the widths themselves are not set here.
 */
const styles = StyleSheet.create({
  panel: { flex: 1, borderRightWidth: 1 },
  sections: { padding: 12, gap: 8 },
  tight: { paddingTop: 4 },
  section: { gap: 2 },
  ruled: { borderTopWidth: 1, paddingTop: 8 },
  heading: {
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
    letterSpacing: 0.6,
    paddingHorizontal: 12,
    paddingTop: 8,
    paddingBottom: 4,
  },
  foot: { borderTopWidth: 1, paddingHorizontal: 12, paddingTop: 8, gap: 4 },
});
