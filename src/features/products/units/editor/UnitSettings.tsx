/*
 * Gathers the rarer settings of one unit in four folding lines: bulk prices, order limits, sales
 * channels and further options. It holds no state; each line's summary is worked out from the
 * card, and each switch sends its change to onChange. The till default is the exception: it
 * belongs to the whole draft, not to a card, and therefore goes through onTillDefault.
 */
import { View } from 'react-native';
import {
  channelSummary,
  fractionGuidance,
  isDefaultChannelSummary,
  isDefaultLimitSummary,
  moreOptionsSummary,
  orderLimitSummary,
  volumeSummary,
} from '@/lib/catalog/unit-editing/summaries';
import { fractionSettings, tillDefaultOf, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import { fieldRow } from '../NumberField';
import { UnitTiers } from '../tiers/UnitTiers';
import { type CardPartProps, OrderLimits } from './OrderLimits';
import { ChannelOption, DisclosureRow, SwitchRow } from './rows';

/** What most units never need, each folded into a line. */
export function UnitSettings({
  draft,
  opensBulkPrices,
  onTillDefault,
  ...part
}: CardPartProps & { draft: UnitsDraft; opensBulkPrices?: boolean; onTillDefault(uomId: string): void }) {
  const { card, disabled, onChange } = part;
  const isBase = card === draft.base;
  // Passed as the same arguments to the summary and to the test for defaults, so that the text and
  // its muted look judge the same values.
  const limits = [card.minSell, card.maxSell, card.isFractional] as const;
  const channels = [card.posEnabled, card.marketplaceEnabled] as const;
  // The line is muted when this text is exactly 'Defaults', so a change of that word in
  // moreOptionsSummary has to be made below as well.
  const more = isBase && !card.allowSelling ? 'Not sold' : moreOptionsSummary({ ...card, isBase });
  const isTillDefault = tillDefaultOf(draft) === card;
  // There always is one: turned off, it is the base unit again.
  const nextDefault = isTillDefault ? draft.base : card;
  // The base unit cannot be turned off while it is the default, as that would lead back to itself.
  // Otherwise the choice is tried out first: tillDefaultOf is asked with the proposed unit, and if
  // it answers with another card, the switch is disabled, since the choice would not hold.
  const canSwitch = !(isBase && isTillDefault) && tillDefaultOf(draft, nextDefault.unit.id) === nextDefault;
  // Ties a switch to one flag of the card; the union lists the flags that can be switched on their
  // own. Fractions are not among them, because fractionSettings supplies that change.
  const bound = (flag: 'posEnabled' | 'marketplaceEnabled' | 'allowBuying' | 'allowSelling') => ({
    value: card[flag],
    disabled,
    onValueChange: (value: boolean) => onChange({ [flag]: value }),
  });
  return (
    <View>
      <DisclosureRow
        title="Bulk prices"
        value={volumeSummary(card.tiers.length)}
        muted={card.tiers.length === 0}
        startsOpen={opensBulkPrices}
      >
        <UnitTiers {...part} draft={draft} autoFocus={opensBulkPrices} />
      </DisclosureRow>
      <DisclosureRow title="Order limits" value={orderLimitSummary(...limits)} muted={isDefaultLimitSummary(...limits)}>
        <OrderLimits {...part} />
      </DisclosureRow>
      <DisclosureRow
        title="Where it sells"
        value={channelSummary(...channels)}
        muted={isDefaultChannelSummary(...channels)}
      >
        <View style={fieldRow}>
          <ChannelOption icon="storefront-outline" title="POS" hint="At the till" {...bound('posEnabled')} />
          <ChannelOption
            icon="globe-outline"
            title="Online"
            hint="In the online shop"
            {...bound('marketplaceEnabled')}
          />
        </View>
        {draft.packs.length > 0 ? (
          <SwitchRow
            title="Till default"
            hint="Scanning the product sells this unit"
            value={isTillDefault}
            disabled={disabled || !canSwitch}
            onValueChange={() => onTillDefault(nextDefault.unit.id)}
          />
        ) : null}
      </DisclosureRow>
      <DisclosureRow title="More options" value={more} muted={more === 'Defaults'}>
        <SwitchRow
          title="Allow fractions"
          hint={fractionGuidance(card.name)}
          value={card.isFractional}
          disabled={disabled}
          onValueChange={(isOn) => onChange(fractionSettings(isOn))}
        />
        <SwitchRow title="Sold to customers" {...bound('allowSelling')} />
        <SwitchRow title="Bought from suppliers" {...bound('allowBuying')} />
      </DisclosureRow>
    </View>
  );
}
