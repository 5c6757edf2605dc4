/*
 * Edits the price of one tier, showing the text as typed until the field is left and the tier's
 * own price after that.
 */
import { useState } from 'react';
import { formatVolumeTierPriceEditing, type VolumeTierDraft } from '@/lib/catalog/volume-tiers/tier-draft';
import { MoneyField } from '../NumberField';

interface TierPriceFieldProps {
  name: string;
  tier: VolumeTierDraft;
  editable?: boolean;
  autoFocus?: boolean;
  onChangeText(text: string): void;
}

export function TierPriceField({ name, tier, editable, autoFocus, onChangeText }: TierPriceFieldProps) {
  // Written anew from its cents, "12.0" would lose its zero on the way to "12.05".
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <MoneyField
      label="Each"
      accessibilityLabel={`${name} price`}
      editable={editable}
      autoFocus={autoFocus}
      value={typed ?? tier.unitPriceInputDraft ?? formatVolumeTierPriceEditing(tier.unitPriceCents)}
      onChangeText={(text) => {
        // Kept here as well as handed on, so the owner can work out cents at each keystroke
        // without changing the text under the cursor.
        setTyped(text);
        onChangeText(text);
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
