/*
 * Draws the row at the drawer's foot that shows the workspace and opens the account menu. Whether
 * the menu is open is the parent's state: it comes in as isMenuOpen, and a press only calls
 * onToggleMenu. The same menu element goes to one of two places, into a Flyout beside the compact
 * rail or below the row in the full drawer. Each menu row passes its key to onSelect, and the
 * parent acts on it.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Initials } from '@/components/kit/Initials';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import type { AuthUser } from '@/lib/access/auth-user';
import { getVersionLabel } from '@/lib/diagnostics/version-label';
import { rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { FIELD_HOME_ACCOUNT_MENU, footerInitials, sideMenuFooterHint, sideMenuFooterLabel } from '../chrome-rules';
import { Flyout, MenuRow } from './Flyout';

export interface Account {
  user: AuthUser | null;
  membershipRole: string | null;
  workspaceIdentity: { name?: string | null; logoUrl?: string | null };
  /**
   * The slim menu leaves out Settings and Control Centre even when the two flags below are true,
   * and has the theme row in their place.
   */
  accountMenu: 'full' | 'slim';
  showAccountSettings: boolean;
  canAccessMerchantHome: boolean;
}

interface AccountAreaProps {
  account: Account;
  statusLabel: string;
  compact: boolean;
  isMenuOpen: boolean;
  onToggleMenu: () => void;
  onSelect: (key: string) => void;
}

/**
 * Shared by the logo and the initials, so the row keeps its height whichever is shown. Half of it,
 * 20, as the radius makes the initials' square a circle.
 */
const AVATAR = 40;

/**
 * Lists all rows with the condition for each, then drops those not offered. With both flags true,
 * 'full' gives profile, invitations, account-settings, merchant-home and sign-out, while 'slim'
 * gives profile, invitations, dark-mode and sign-out.
 */
function menuOf({ accountMenu, showAccountSettings, canAccessMerchantHome }: Account) {
  const isFull = accountMenu === 'full';
  const rows: [key: string, label: string, icon: IconName, isOffered: boolean][] = [
    ['profile', FIELD_HOME_ACCOUNT_MENU.profile, 'person-outline', true],
    ['invitations', FIELD_HOME_ACCOUNT_MENU.invitations, 'mail-outline', true],
    ['dark-mode', FIELD_HOME_ACCOUNT_MENU.theme, 'moon-outline', !isFull],
    ['account-settings', 'Settings', 'settings-outline', isFull && showAccountSettings],
    ['merchant-home', 'Control Centre', 'business-outline', isFull && canAccessMerchantHome],
    ['sign-out', FIELD_HOME_ACCOUNT_MENU.signOut, 'log-out-outline', true],
  ];
  // Filtering keeps the order of the table, so sign-out stays last in both menus.
  return rows.filter(([, , , isOffered]) => isOffered);
}

/** Who is signed in, at the drawer's foot, with their menu. */
export function AccountArea({ account, statusLabel, compact, isMenuOpen, onToggleMenu, onSelect }: AccountAreaProps) {
  const colors = useThemeColor();
  const { workspaceIdentity: workspace, user, membershipRole } = account;
  const label = sideMenuFooterLabel({ workspaceName: workspace.name, sessionUser: user, membershipRole });
  // An empty name falls back as well as a missing one, which ?? would let through. The initials,
  // the flyout's title and the spoken label all rely on there being some text here.
  const name = label.name || 'Workspace';
  const small = [styles.small, { color: colors.neutral }];

  const menu = (
    <>
      {menuOf(account).map(([key, text, icon]) => (
        <MenuRow key={key} label={text} icon={icon} destructive={key === 'sign-out'} onPress={() => onSelect(key)} />
      ))}
      <Text style={[small, styles.facts]}>{`${statusLabel}\n${getVersionLabel()}`}</Text>
    </>
  );
  // In the flyout's title, filter(Boolean) drops a missing job title together with its separator:
  // 'Corner Shop' and 'Cashier' give 'Corner Shop · Cashier', and without the job just 'Corner
  // Shop'.
  return (
    <View>
      {isMenuOpen && compact ? (
        <Flyout title={[name, label.jobTitle].filter(Boolean).join(' · ')} onClose={onToggleMenu}>
          {menu}
        </Flyout>
      ) : null}
      <Pressable
        role="button"
        accessibilityLabel={`Account menu, ${name}`}
        accessibilityState={{ expanded: isMenuOpen }}
        onPress={onToggleMenu}
        style={({ pressed, hovered }) => [styles.person, (pressed || hovered) && rowHighlight(colors)]}
      >
        {workspace.logoUrl ? (
          <StoreTileAvatar name={name} logoUrl={workspace.logoUrl} size={AVATAR} />
        ) : (
          <View style={[styles.avatar, { backgroundColor: colors.primary }]}>
            <Initials letters={footerInitials(name)} color={colors.primaryOnSurface} within={AVATAR} />
          </View>
        )}
        {compact ? null : (
          <>
            <View style={styles.texts}>
              <Text numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
                {name}
              </Text>
              <Text numberOfLines={1} style={small}>
                {sideMenuFooterHint(label)}
              </Text>
            </View>
            <Icon name={isMenuOpen ? 'chevron-down' : 'chevron-up'} size={16} color={colors.neutral} />
          </>
        )}
      </Pressable>
      {isMenuOpen && !compact ? menu : null}
    </View>
  );
}

/**
 * The texts take the width left between avatar and chevron, so a long name is cut to one line
 * instead of pushing the chevron out.
 */
const styles = StyleSheet.create({
  person: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 6, borderRadius: KIT_RADIUS.control },
  avatar: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  small: { fontSize: 12, fontWeight: '400' },
  facts: { paddingHorizontal: 12, paddingVertical: 8 },
});
