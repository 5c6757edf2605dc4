import { useState } from 'react';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { formatVolumeTierPriceEditing, type VolumeTierDraft } from '@/lib/catalog/volume-tiers/tier-draft';
import { NumberField } from '../NumberField';

interface TierPriceFieldProps {
  name: string;
  tier: VolumeTierDraft;
  editable?: boolean;
  onChangeText(text: string): void;
}

export function TierPriceField({ name, tier, editable, onChangeText }: TierPriceFieldProps) {
  // Written anew from its cents, "12.0" would lose its zero on the way to "12.05".
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <NumberField
      label={`Each (${useOutletMoney().sign})`}
      accessibilityLabel={`${name} price`}
      editable={editable}
      value={typed ?? tier.unitPriceInputDraft ?? formatVolumeTierPriceEditing(tier.unitPriceCents)}
      onChangeText={(text) => {
        setTyped(text);
        onChangeText(text);
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
