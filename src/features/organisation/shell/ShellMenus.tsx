/*
 * Offers the shell's navigation as a sheet in two forms: a grid of large tiles, or a sectioned
 * list with a foldable account group. Both sheets are visible for as long as they are mounted, so
 * the parent opens and closes them by rendering them or not. Places, counts and actions come in as
 * the same facts that the rail uses, and switching form is reported to the parent with the name of
 * the other mode. The one piece of local state is whether the account group is unfolded.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Sheet } from '@/components/kit';
import { groupMerchantNavItems, MERCHANT_HUB_ITEM } from '@/components/organisation/navigation/places';
import type { MerchantMenuMode } from '@/stores/merchant-shell-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { NavRow } from './NavRow';
import type { ShellFacts } from './Rail';
import { type Tile, WaffleTile } from './WaffleTile';

/**
 * `onClose` serves the sheet's own dismissal. A row that navigates does not call it, because the
 * shell actions close the menu themselves.
 */
interface MenuProps extends ShellFacts {
  /**
   * Decides in the tile menu whether places marked `wideOnly` are offered: on a narrow window they
   * are left out.
   */
  isWide: boolean;
  onClose: () => void;
  /**
   * Called with the mode to change to, so the tile menu passes "full" and the list menu "simple".
   */
  onSwitch: (mode: MerchantMenuMode) => void;
}

/** The simple menu: large tiles, the home and the till first. */
export function TileMenu({
  isWide,
  isEmpty,
  isForcedSimple,
  onClose,
  onSwitch,
  ...facts
}: MenuProps & { isEmpty: boolean; isForcedSimple: boolean }) {
  const colors = useThemeColor();
  const { organisation, places, openOutlet, pendingInvitations, actions } = facts;
  // The order of this array is the order on screen. The hub is put first by hand and therefore
  // filtered out of the places, or it would appear twice under one key. With an open outlet, a
  // narrow window and the places hub, A and a wide-only B, the result is hub, invitations, till,
  // A. Without an open outlet the till tile is missing and the rest moves up.
  const tiles: Tile[] = [
    { ...MERCHANT_HUB_ITEM, onPress: () => actions.open(MERCHANT_HUB_ITEM.href) },
    {
      key: 'invitations',
      label: 'Invitations',
      icon: 'mail-outline',
      badge: pendingInvitations,
      onPress: actions.openInvitations,
    },
    ...(openOutlet
      ? [{ key: 'back-till', label: openOutlet, icon: 'storefront-outline' as const, onPress: actions.openTill }]
      : []),
    ...places
      .filter(({ key, wideOnly }) => key !== MERCHANT_HUB_ITEM.key && (isWide || !wideOnly))
      .map((place) => ({ ...place, onPress: () => actions.open(place.href) })),
  ];
  // `isForcedSimple` and `isEmpty` work separately: the first adds the note, the second removes
  // the row that switches to the full menu. Invitations are missing from the rows below because
  // they already have a tile.
  return (
    <Sheet visible scroll title={organisation ?? 'Control Centre'} onClose={onClose}>
      <View style={styles.tiles}>
        {tiles.map((tile) => (
          <WaffleTile key={tile.key} tile={tile} />
        ))}
      </View>
      <View style={[styles.rows, { borderColor: colors.surfaceBorder }]}>
        {isForcedSimple ? (
          <Text style={[styles.note, { color: colors.neutral }]}>The full menu comes back with your first outlet.</Text>
        ) : null}
        <NavRow
          item={{ key: 'your-profile', label: 'Your profile', icon: 'person-outline' }}
          onPress={actions.openProfile}
        />
        {isEmpty ? null : (
          <NavRow
            item={{ key: 'full-menu', label: 'Show the full menu', icon: 'list-outline' }}
            onPress={() => onSwitch('full')}
          />
        )}
        <NavRow item={{ key: 'sign-out', label: 'Sign out', icon: 'log-out-outline' }} onPress={actions.signOut} />
      </View>
    </Sheet>
  );
}

/** The full menu: every place by its section, each with what it is for. */
export function ListMenu({ isWide: _isWide, onClose, onSwitch, ...facts }: MenuProps) {
  const colors = useThemeColor();
  // Starts folded each time the menu is mounted, so nothing is remembered from the last time it
  // was open.
  const [isAccountOpen, setIsAccountOpen] = useState(false);
  const { organisation, places, currentKey, openOutlet, pendingInvitations, actions } = facts;
  // Wraps an action so that the group folds before the action runs. It returns a handler and does
  // nothing until the press. The action is called without arguments, so the press event does not
  // reach it.
  const fromAccount = (act: () => void) => () => {
    setIsAccountOpen(false);
    act();
  };
  // The pending count moves with the group. With 3 invitations the folded Account row carries 3,
  // and once unfolded it gets 0 while the Invitations row inside shows the 3. The count is thus
  // visible in either state and never counted twice.
  return (
    <Sheet visible scroll title={organisation ?? 'Control Centre'} onClose={onClose}>
      {openOutlet ? (
        <NavRow
          item={{ key: 'back-till', label: openOutlet, icon: 'storefront-outline' }}
          hint="Open the till"
          onPress={actions.openTill}
        />
      ) : null}
      {groupMerchantNavItems(places).map(({ title, items }) => (
        <View key={items[0]?.key}>
          {title ? <Text style={[styles.heading, { color: colors.neutral }]}>{title}</Text> : null}
          {items.map((item) => (
            <NavRow
              key={item.key}
              item={item}
              hint={item.description}
              selected={item.key === currentKey}
              onPress={() => actions.open(item.href)}
            />
          ))}
        </View>
      ))}
      <View style={[styles.rows, { borderColor: colors.surfaceBorder }]}>
        <NavRow
          item={{ key: 'account', label: 'Account', icon: 'person-circle-outline' }}
          badge={isAccountOpen ? 0 : pendingInvitations}
          expanded={isAccountOpen}
          onPress={() => setIsAccountOpen(!isAccountOpen)}
        />
        {isAccountOpen ? (
          <View style={styles.group}>
            <NavRow
              item={{ key: 'your-profile', label: 'Your profile', icon: 'person-outline' }}
              onPress={fromAccount(actions.openProfile)}
            />
            <NavRow
              item={{ key: 'invitations', label: 'Invitations', icon: 'mail-outline' }}
              badge={pendingInvitations}
              onPress={fromAccount(actions.openInvitations)}
            />
            <NavRow
              item={{ key: 'sign-out', label: 'Sign out', icon: 'log-out-outline' }}
              onPress={fromAccount(actions.signOut)}
            />
          </View>
        ) : null}
        <NavRow
          item={{ key: 'simple-menu', label: 'Show the simple menu', icon: 'apps-outline' }}
          onPress={fromAccount(() => onSwitch('simple'))}
        />
      </View>
    </Sheet>
  );
}

/**
 * `rows` draws the line that sets the account and switch rows apart from the places, in both
 * menus. `group` indents the unfolded account rows beneath their parent.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  rows: { marginTop: 12, paddingTop: 8, borderTopWidth: 1 },
  group: { paddingLeft: 20 },
  note: { fontSize: FONT_SIZE.sm, fontWeight: '400', paddingHorizontal: 12, paddingVertical: 8 },
  heading: {
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
    letterSpacing: 0.6,
    padding: 12,
    paddingBottom: 4,
  },
});
