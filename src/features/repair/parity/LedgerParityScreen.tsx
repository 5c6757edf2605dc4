import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useServerData } from '@/components/data';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { EmptyState, FilterChip } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { fetchLedgerParity } from '@/services/device/ledger-parity';
import { useAuthStore } from '@/stores/auth-store';
import { ParityCardView } from './ParityCardView';
import { rangeFor, saleCard, stockCard } from './parity-cards';

const PERIODS = [
  ['today', 'Today'],
  ['7d', '7 days'],
  ['thisMonth', 'This month'],
  ['all', 'All time'],
  ['custom', 'Custom range'],
] as const;

export function LedgerParityScreen() {
  const storeId = useAuthStore((state) => state.currentStoreId);
  const { can, loading } = usePermission();
  return (
    <SettingsPage title="Ledger parity" scrollable={false}>
      {storeId && can('settings', 'update') ? (
        <Disagreements storeId={storeId} />
      ) : loading ? null : (
        <EmptyState icon="lock-closed-outline" title="This is for whoever manages the outlet’s settings." />
      )}
    </SettingsPage>
  );
}

function Disagreements({ storeId }: { storeId: string }) {
  const [rangeId, setRangeId] = useState('7d');
  const { choose, dialog } = useDateRangeSelect({ rangeId, onSelect: setRangeId, timezone: 'UTC' });
  const days = rangeFor(rangeId);
  const parity = useServerData(`parity:${storeId}:${days.from}:${days.to}`, () => fetchLedgerParity(storeId, days));
  return (
    <>
      <View style={styles.chips}>
        {PERIODS.map(([id, label]) => (
          <FilterChip key={id} label={label} selected={rangeId.startsWith(id)} onPress={() => choose(id)} />
        ))}
      </View>
      <Loaded from={parity} what="the two books">
        {({ sales, stock, checked }) => (
          <>
            <Hint>
              Compared on the server: {checked.sales} sales{days.from && ` from ${days.from} to ${days.to} (UTC)`}, and
              the stock of {checked.products} products as it is now.
            </Hint>
            <FlatList
              data={[...sales.map(saleCard), ...stock.map(stockCard)]}
              keyboardShouldPersistTaps="handled"
              renderItem={({ item }) => <ParityCardView card={item} />}
              ListEmptyComponent={<EmptyState icon="checkmark-circle-outline" title="The two books agree" />}
              tabIndex={0}
            />
          </>
        )}
      </Loaded>
      {dialog}
    </>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
