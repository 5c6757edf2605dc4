/*
 * Lists the best accounts for a period chosen with chips. The panel starts on this week, whose
 * accounts the parent passes in; picking another period makes useLocalData load that list, and
 * Loaded stands between the load and the rows. Both routes end in the same list helper, which
 * draws either a line for an empty period or one AccountRow per account. The preset state steers
 * all of it: the chip selected, the key of the load and the wording when nothing is found.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Loaded, useLocalData } from '@/components/data';
import { FilterChip } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { topAccountsEmptyLine } from '@/lib/field/home-figures';
import { FIELD_DATE_PRESETS, type FieldDatePreset, type FieldTopAccount } from '@/lib/field/home-model';
import { loadFieldTopAccounts } from '@/services/field/home';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { HomeCard, Note } from '../HomeCard';

/**
 * Typed as a full Record, so a preset added to FieldDatePreset does not compile until it has a
 * label here.
 */
const PRESET_LABELS: Readonly<Record<FieldDatePreset, string>> = {
  all: 'All time',
  today: 'Today',
  thisWeek: 'This week',
  thisMonth: 'This month',
  lastMonth: 'Last month',
};

interface TopAccountsPanelProps {
  storeId: string;
  agentUserId: string;
  thisWeek: readonly FieldTopAccount[];
  /**
   * Without this handler no row offers a re-order, even when its account has the status 'reorder'.
   */
  onReorder?: (account: FieldTopAccount) => void;
}

export function TopAccountsPanel({ storeId, agentUserId, thisWeek, onReorder }: TopAccountsPanelProps) {
  const [preset, setPreset] = useState<FieldDatePreset>('thisWeek');
  const isOther = preset !== 'thisWeek';
  // The key is null for this week because that list is already in the props. Otherwise it carries
  // store, agent and preset, so that one period's accounts are not taken for another's. The notice
  // on older sales is read for 'all' alone, and it needs the store's timezone first; if any of
  // these reads rejects, the whole load rejects, accounts included.
  const other = useLocalData(
    isOther ? `top:${storeId}:${agentUserId}:${preset}` : null,
    ['sales', 'agent_visits'],
    async () => ({
      accounts: await loadFieldTopAccounts({ storeId, agentUserId }, preset),
      olderSales: preset === 'all' ? await readOlderSalesNotice(storeId, null, await loadStoreTimezone(storeId)) : null,
    }),
  );
  // customerId is the React key, so a customer may appear once at most in a list.
  const list = (accounts: readonly FieldTopAccount[]) =>
    accounts.length === 0 ? (
      <Note>{topAccountsEmptyLine(preset)}</Note>
    ) : (
      accounts.map((account) => <AccountRow key={account.customerId} account={account} onReorder={onReorder} />)
    );
  return (
    <HomeCard title="Top accounts">
      <View style={styles.chips} role="group" aria-label="Period of the top accounts">
        {FIELD_DATE_PRESETS.map((key) => (
          <FilterChip key={key} label={PRESET_LABELS[key]} selected={key === preset} onPress={() => setPreset(key)} />
        ))}
      </View>
      {isOther ? (
        <Loaded from={other} what="the top accounts">
          {({ accounts, olderSales }) => (
            <>
              {list(accounts)}
              {olderSales ? <Note>{olderSales}</Note> : null}
            </>
          )}
        </Loaded>
      ) : (
        list(thisWeek)
      )}
    </HomeCard>
  );
}

/**
 * Shows one account with its initial, name, facts and sales. The end column depends on the status:
 * 'delivering' adds a note, 'reorder' adds a button provided a handler was passed, and other
 * values add nothing.
 */
function AccountRow({ account, onReorder }: { account: FieldTopAccount } & Pick<TopAccountsPanelProps, 'onReorder'>) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  // Picked from the customer id and the theme mode, so a changed name does not affect the colours.
  const avatar = getThemeAvatarPalette(account.customerId, colors.mode === 'dark');
  // Empty parts are dropped before joining, so a lone note gets no stray separator. With both
  // missing the result is an empty string and the line is not drawn.
  const facts = [account.placeHint, account.note].filter(Boolean).join(' · ');
  // The name is trimmed before its first character is taken: ' corner shop' gives 'C', and a blank
  // name gives '?'.
  return (
    <View style={styles.row}>
      <View aria-hidden style={[styles.avatar, { backgroundColor: avatar.background }]}>
        <AppText weight="bold" style={{ color: avatar.foreground }}>
          {account.name.trim().charAt(0).toUpperCase() || '?'}
        </AppText>
      </View>
      <View style={styles.words}>
        <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
          {account.name}
        </AppText>
        {facts ? <Note>{facts}</Note> : null}
      </View>
      <View style={styles.end}>
        <AppText variant="sm" weight="semiBold" style={[styles.digits, { color: colors.neutralStrong }]}>
          {money(account.salesCents)}
        </AppText>
        {account.status === 'delivering' ? <Note>Delivering</Note> : null}
        {account.status === 'reorder' && onReorder ? (
          <Pressable
            role="button"
            accessibilityLabel={`Re-order for ${account.name}`}
            hitSlop={12}
            onPress={() => onReorder(account)}
            style={({ pressed }) => pressed && styles.pressed}
          >
            <AppText variant="sm" weight="semiBold" style={{ color: colors.primary }}>
              Re-order
            </AppText>
          </Pressable>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The zero minWidth on words lets that column shrink below the width of its text, so a long name
 * is cut to one line instead of pushing the amount out of the row.
 */
const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: TOUCH_TARGET },
  avatar: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, minWidth: 0 },
  end: { alignItems: 'flex-end' },
  digits: { fontVariant: ['tabular-nums'] },
  pressed: { opacity: OPACITY.pressedIcon },
});
