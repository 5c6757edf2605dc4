/*
 * Lets the person choose a sales channel and an operating setting, then hands the pair on when
 * Continue is pressed. Both parts live in one choice state: the channel cards and the scope fields
 * report through the same change function, which merges their part and clears the last error. Save
 * checks the channel first, then the scope, and calls the server only when this is not a draft.
 * The parent hears of the choice through onSaved, not while it is being made.
 */
import { useState } from 'react';
import type { IconName } from '@/components/base/Icon';
import { useServerData } from '@/components/data';
import { SignupChoiceCard, SignupError, SignupPrimaryButton, SignupStack, useStepWork } from '@/components/signup';
import { ChoiceGrid } from '@/components/signup/ChoiceGrid';
import { Fetched } from '@/components/signup/Fetched';
import { isStoreTypeScopeComplete, type StoreCategory } from '@/lib/onboarding/store-type-scope';
import { fetchPlatformChannels } from '@/services/settings/platform-catalog';
import { saveStoreCategory } from '@/services/settings/store-profile';
import { StoreTypeScopeFields } from './StoreTypeScopeFields';

/** By the words of a channel's name: its id is the server's own affair. */
const ICONS: readonly [RegExp, IconName][] = [
  [/provision|grocer/i, 'basket-outline'],
  [/food|drink/i, 'restaurant-outline'],
  [/health|beauty/i, 'medkit-outline'],
  [/cloth|fashion/i, 'shirt-outline'],
  [/phone|electr/i, 'phone-portrait-outline'],
  [/hardware|build/i, 'hammer-outline'],
  [/home|kitchen/i, 'home-outline'],
];

interface StoreCategoryPickerProps {
  /**
   * Needed unless draft is set: save refuses to go on with neither.
   */
  storeId?: string | null;
  /** The outlet doesn't exist yet: the choice is only handed on. */
  draft?: boolean;
  countryCode?: string | null;
  /**
   * Read on the first render only, as the starting state. A later change of this prop does not
   * reach a picker that is already mounted.
   */
  initial?: Partial<StoreCategory>;
  onSaved: (category: StoreCategory) => void;
}

export function StoreCategoryPicker({
  storeId,
  draft = false,
  countryCode,
  initial,
  onSaved,
}: StoreCategoryPickerProps) {
  const channels = useServerData('platform-channels', () => fetchPlatformChannels());
  const [choice, setChoice] = useState<StoreCategory>({
    platformChannelId: initial?.platformChannelId ?? '',
    storeTypeScope: initial?.storeTypeScope ?? null,
    openMarketId: initial?.openMarketId ?? null,
  });
  const { isBusy, error, setError, run } = useStepWork('Could not save store channel.');

  // A part replaces only the fields it names: a channel card sends just platformChannelId, so a
  // scope and market already picked stay as they are.
  const change = (part: Partial<StoreCategory>) => {
    setChoice({ ...choice, ...part });
    setError(undefined);
  };
  const save = async () => {
    const { platformChannelId, storeTypeScope, openMarketId } = choice;
    if (!platformChannelId || !(draft || storeId)) throw new Error('Please choose what you mainly sell.');
    // The scope and its market are judged together. With no scope the message asks for an
    // operating environment; with one that still lacks its market, it asks for the open market.
    if (!isStoreTypeScopeComplete(storeTypeScope, openMarketId)) {
      throw new Error(`Select an ${storeTypeScope ? 'open market' : 'operating environment'} for this outlet.`);
    }
    // Awaited before onSaved, so a failed request throws here and the parent is not told of a
    // choice the server didn't take. A draft skips the request even if a storeId was given.
    if (!draft && storeId) await saveStoreCategory(storeId, choice);
    onSaved(choice);
  };

  return (
    <SignupStack>
      <Fetched reading={channels} failure="Could not load the categories. Check your connection and try again.">
        {(listed) => (
          <ChoiceGrid label="What you mainly sell">
            {listed.map(({ id, name }) => (
              <SignupChoiceCard
                key={id}
                title={name}
                icon={ICONS.find(([words]) => words.test(name))?.[1] ?? 'pricetags-outline'}
                checked={id === choice.platformChannelId}
                onPress={() => change({ platformChannelId: id })}
              />
            ))}
          </ChoiceGrid>
        )}
      </Fetched>
      <StoreTypeScopeFields {...choice} countryCode={countryCode} onChange={change} />
      <SignupStack gap={8}>
        <SignupError>{error}</SignupError>
        <SignupPrimaryButton label="Continue" loading={isBusy} onPress={() => void run(save)} />
      </SignupStack>
    </SignupStack>
  );
}
