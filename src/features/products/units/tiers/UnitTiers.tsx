/*
 * Splits the tiers of a unit by channel and gives each channel an editor of its own. Both the row
 * editor and the range sheet get their ladder from one helper, which puts a changed channel back
 * among the untouched ones. The sheet is open while a channel is set for it.
 */
import { useState } from 'react';
import { View } from 'react-native';
import type { TierChannel } from '@/lib/catalog/product';
import { cardFigures, cardsOf, type UnitsDraft } from '@/lib/catalog/unit-editing/units-draft';
import type { VolumeTierDraft } from '@/lib/catalog/volume-tiers/tier-draft';
import { dollarsToCents } from '@/lib/money';
import { layout, Strong } from '../../parts';
import type { CardPartProps } from '../editor/OrderLimits';
import { BulkPriceTiersEditor } from './BulkPriceTiersEditor';
import { VolumeBreaksSheet } from './VolumeBreaksEditor';

const CHANNEL_NAMES: Record<TierChannel, string> = {
  both: 'For everybody',
  b2b: 'At the till and for trade buyers',
  b2c: 'For online shoppers',
};

/** A unit may have come with a ladder for each channel. They stay apart: online prices must never reach the till. */
export function UnitTiers({
  card,
  draft,
  disabled,
  autoFocus,
  onChange,
}: CardPartProps & { draft: UnitsDraft; autoFocus?: boolean }) {
  // Fixed when first shown, so a channel whose last tier is removed keeps its editor and can be
  // switched on again. Tiers for b2b, b2b and b2c give two channels, in that order.
  const [channels] = useState<TierChannel[]>(() =>
    card.tiers.length > 0 ? [...new Set(card.tiers.map((tier) => tier.channel))] : ['both'],
  );
  const [inRanges, setInRanges] = useState<TierChannel | null>(null);
  const { sell, cost, moq, maxOrder } = cardFigures(card, draft);
  const ladder = (channel: TierChannel) => ({
    uomId: card.id,
    channel,
    moq,
    tiers: card.tiers.filter((tier) => tier.channel === channel),
    // The card has one list for all channels. Handing on only these tiers would delete those of
    // the others.
    onChangeTiers: (tiers: VolumeTierDraft[]) =>
      onChange({ tiers: [...card.tiers.filter((tier) => tier.channel !== channel), ...tiers] }),
  });
  const units = cardsOf(draft).map((other) => {
    const figures = cardFigures(other, draft);
    // A unit that isn't sold counts as having no price, even if one is filled in.
    const sellPriceCents = figures.sell === null || !other.allowSelling ? null : dollarsToCents(figures.sell);
    // Every unit but the base is a pack, told by identity. A size not yet known becomes 0.
    return { uomId: other.id, isPack: other !== draft.base, conversionFactor: figures.factor ?? 0, sellPriceCents };
  });
  return (
    <>
      {channels.map((channel) => (
        <View key={channel} style={layout.stack}>
          {channels.length > 1 || channel === 'b2c' ? <Strong>{CHANNEL_NAMES[channel]}</Strong> : null}
          <BulkPriceTiersEditor
            {...ladder(channel)}
            {...{ maxOrder, cost, disabled }}
            autoFocus={autoFocus && channel !== 'b2c'}
            currency={draft.currency}
            unitName={card.name}
            unitListPrice={sell ?? 0}
            onEditRanges={() => setInRanges(channel)}
          />
        </View>
      ))}
      {inRanges ? (
        <VolumeBreaksSheet {...ladder(inRanges)} unitName={card.name} units={units} onClose={() => setInRanges(null)} />
      ) : null}
    </>
  );
}
