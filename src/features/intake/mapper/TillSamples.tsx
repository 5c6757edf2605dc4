/*
 * Draws a card with at most three products of the list, each with its prices and a line of further
 * facts as `tillSamples` words them. Rows and profile come from the caller, the outlet from the
 * workbench and its taxes from data on this device. Nothing is stored here, so the card follows
 * every new reading of the list.
 */
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { Hint, Label } from '@/components/kit/Words';
import type { ProfileChoice } from '@/lib/intake/profile';
import type { BulkProductRow } from '@/lib/intake/row';
import { loadStoreTaxConfig, STORE_TAX_TABLES } from '@/services/settings/store-tax';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { useWorkbenchState } from '../workbench';
import { tillSamples } from './till-samples';

interface TillSamplesProps {
  /**
   * In list order: the first row becomes the first sample, the one that stays when `isShort` cuts
   * the others.
   */
  rows: readonly BulkProductRow[];
  /**
   * Applied only to the rows already picked; the picking itself looks at them as they were read.
   */
  profile: ProfileChoice;
  /** While a phone's window is needed for questions, one shows what the answers do. */
  isShort: boolean;
}

/** The last look before a list is added, by somebody who knows what the products cost. */
export function TillSamples({ rows, profile, isShort }: TillSamplesProps) {
  const colors = useThemeColor();
  const storeId = useWorkbenchState((state) => state.storeId);
  // Of another outlet this device doesn't know the taxes.
  const isHere = useAuthStore((auth) => storeId !== null && openStoreIdOf(auth) === storeId);
  // For another outlet the key is null, and without data `isTaxed` falls back to false: "with tax"
  // is left out, while a product's own "no tax" still shows.
  const tax = useLocalData(isHere ? storeId : null, STORE_TAX_TABLES, () => loadStoreTaxConfig(storeId ?? ''));
  return (
    <View
      role="region"
      accessibilityLabel="On your till"
      style={[styles.card, { backgroundColor: colors.primarySoft, borderColor: colors.primary }]}
    >
      <Hint style={{ color: colors.neutralStrong }}>On your till. Wrong? Change it above.</Hint>
      {tillSamples(rows, profile, tax.data?.taxEnabled)
        .slice(0, isShort ? 1 : undefined)
        .map(({ id, name, prices, rest }) => (
          <View key={id}>
            <View style={styles.line}>
              <Hint numberOfLines={1} style={styles.name}>
                {name}
              </Hint>
              <Label style={styles.prices}>{prices}</Label>
            </View>
            <Hint>{rest}</Hint>
          </View>
        ))}
    </View>
  );
}

/**
 * A long name is cut at the card's width, and prices that don't fit beside it wrap below.
 */
const styles = StyleSheet.create({
  card: { gap: 6, paddingHorizontal: 12, paddingVertical: 8, borderWidth: 1, borderRadius: KIT_RADIUS.control },
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 8 },
  name: { maxWidth: '100%' },
  prices: { fontVariant: ['tabular-nums'] },
});
