/*
 * Draws the operating settings as chips and, for an open market, the picker of the market itself.
 * It keeps no state: the selection comes in as props, and each press goes back through onChange
 * for the parent to store.
 */
import { StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { SignupSection, SignupText } from '@/components/signup';
import { STORE_TYPE_SCOPE_OPTIONS, type StoreCategory } from '@/lib/onboarding/store-type-scope';
import { OpenMarketPicker } from './OpenMarketPicker';

/**
 * Scope and market travel as a pair, so that no market outlives its scope. With 'open_market' and
 * market 'm1', pressing another chip reports openMarketId null, while pressing the open market
 * chip again keeps 'm1'.
 */
type Setting = Pick<StoreCategory, 'storeTypeScope' | 'openMarketId'>;

interface StoreTypeScopeFieldsProps extends Setting {
  countryCode?: string | null;
  onChange: (setting: Setting) => void;
}

export function StoreTypeScopeFields({
  storeTypeScope,
  openMarketId,
  countryCode,
  onChange,
}: StoreTypeScopeFieldsProps) {
  return (
    <SignupSection
      title="Where do you operate?"
      helper="Required — pick the setting that best describes your store location."
    >
      <View style={styles.chips}>
        {STORE_TYPE_SCOPE_OPTIONS.map(({ value, label }) => (
          <FilterChip
            key={value}
            label={label}
            selected={value === storeTypeScope}
            onPress={() =>
              onChange({ storeTypeScope: value, openMarketId: value === 'open_market' ? openMarketId : null })
            }
          />
        ))}
      </View>
      {storeTypeScope === 'open_market' ? (
        <>
          <SignupText>Required — pick the physical market for this outlet.</SignupText>
          <OpenMarketPicker
            value={openMarketId}
            countryCode={countryCode}
            onChange={(id) => onChange({ storeTypeScope, openMarketId: id })}
          />
        </>
      ) : null}
    </SignupSection>
  );
}

const styles = StyleSheet.create({ chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
