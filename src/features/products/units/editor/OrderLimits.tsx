/*
 * Edits the smallest and largest amount of one unit that may be ordered. The texts live in the
 * card and go up through onChange; only the presence of the maximum field is kept here. A unit
 * sold in fractions also gets chips that write a ready minimum into the same minSell as the field.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Button, FilterChip } from '@/components/kit';
import { FRACTIONAL_ORDER_MINIMUMS, matchesOrderFraction, orderLimitOf } from '@/lib/catalog/unit-editing/summaries';
import type { UnitCardDraft } from '@/lib/catalog/unit-editing/units-draft';
import { layout } from '../../parts';
import { fieldRow, NumberField } from '../NumberField';

export interface CardPartProps {
  card: UnitCardDraft;
  disabled: boolean;
  /**
   * Takes only the fields that change; the owner of the draft merges them into the card.
   */
  onChange(change: Partial<UnitCardDraft>): void;
}

export function OrderLimits({ card, disabled, onChange }: CardPartProps) {
  // Kept apart from maxSell, since an added field starts empty and must not vanish when its text
  // is cleared.
  const [hasMax, setHasMax] = useState(card.maxSell !== '');
  // Fractions go up from 0.25 in steps of 0.25; otherwise NumberField keeps its own stepping.
  const stepping = card.isFractional ? { min: 0.25, step: 0.25, integer: false } : {};
  const field = { stepping, editable: !disabled };

  function toggleMax() {
    // Removing clears the limit at once, while adding changes nothing in the draft until something
    // is typed.
    if (hasMax) onChange({ maxSell: '' });
    setHasMax(!hasMax);
  }

  return (
    <>
      {card.isFractional ? (
        <View style={layout.wrap}>
          {FRACTIONAL_ORDER_MINIMUMS.map(({ label, value }) => (
            <FilterChip
              key={label}
              label={label}
              accessibilityLabel={`Minimum order ${label}`}
              selected={matchesOrderFraction(orderLimitOf(card.minSell) ?? 0, value)}
              disabled={disabled}
              onPress={() => onChange({ minSell: String(value) })}
            />
          ))}
        </View>
      ) : null}
      <View style={fieldRow}>
        <NumberField
          {...field}
          label="Minimum order"
          placeholder="1"
          value={card.minSell}
          onChangeText={(minSell) => onChange({ minSell })}
        />
        {hasMax ? (
          <NumberField
            {...field}
            label="Maximum order"
            value={card.maxSell}
            onChangeText={(maxSell) => onChange({ maxSell })}
          />
        ) : null}
        <Button
          variant="ghost"
          title={hasMax ? 'Remove max limit' : 'Add max limit'}
          disabled={disabled}
          onPress={toggleMax}
        />
      </View>
    </>
  );
}
