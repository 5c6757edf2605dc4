/*
 * Lets somebody search the open markets of a country and pick one. The list is fetched once per
 * country key and then narrowed on the device as the person types, so typing sends no requests.
 * The chosen id lives with the parent: it comes in as value and goes out through onChange.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { useServerData } from '@/components/data';
import { TextField } from '@/components/kit';
import { SignupChoiceCard, SignupStack, SignupText } from '@/components/signup';
import { Fetched } from '@/components/signup/Fetched';
import { filterMarkets } from '@/lib/onboarding/store-type-scope';
import { fetchEnabledOpenMarkets } from '@/services/settings/platform-choices';
import { FOCUS_ROOM } from '@/theme/interaction';

interface OpenMarketPickerProps {
  value: string | null;
  countryCode?: string | null;
  onChange: (marketId: string) => void;
}

export function OpenMarketPicker({ value, countryCode, onChange }: OpenMarketPickerProps) {
  // The country is part of the key, so that another country gets a reading of its own and not the
  // markets of the previous one.
  const markets = useServerData(`open-markets:${countryCode}`, () => fetchEnabledOpenMarkets(countryCode));
  const [query, setQuery] = useState('');
  // Runs on every render, also before the markets have arrived, hence the empty list in their
  // place. A chosen market that the search filters out stays chosen, since value isn't touched
  // here.
  const found = filterMarkets(markets.data ?? [], query);
  return (
    <Fetched reading={markets} failure="Could not load markets. Check your connection and try again.">
      {() => (
        <SignupStack gap={8}>
          <TextField
            accessibilityLabel="Search markets"
            placeholder="Search markets"
            autoCapitalize="none"
            autoCorrect={false}
            clearable
            value={query}
            onChangeText={setQuery}
          />
          <ScrollView
            nestedScrollEnabled
            keyboardShouldPersistTaps="handled"
            style={styles.list}
            contentContainerStyle={styles.rows}
          >
            {found.map(({ id, name, region }) => (
              <SignupChoiceCard
                key={id}
                title={name}
                description={region}
                checked={id === value}
                onPress={() => onChange(id)}
              />
            ))}
            {found.length === 0 ? (
              <>
                <SignupText>No markets match that search.</SignupText>
                <SignupText>If yours isn’t in the list, choose “Other” above.</SignupText>
              </>
            ) : null}
          </ScrollView>
        </SignupStack>
      )}
    </Fetched>
  );
}

/**
 * The padding gives focus outlines room inside the scroll area, which would otherwise clip them at
 * its edge. The equal negative margin takes that room back, so the cards still line up with the
 * search field. Past 220 the list scrolls by itself.
 */
const styles = StyleSheet.create({
  list: { maxHeight: 220, margin: -FOCUS_ROOM },
  rows: { gap: 8, padding: FOCUS_ROOM },
});
