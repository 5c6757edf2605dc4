/*
 * Asks how much of each sold line comes back, in what condition and to which place. The answers
 * belong to the parent: each edit goes up through onChange as a partial change to one line, and
 * comes back as new props. Quantities, problems and destinations are read from view, but the text
 * in a field comes from answers, so a half-typed number stays as it was typed. The only state kept
 * here is which line has its list of places open.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Card, FilterChip, KIT_RADIUS } from '@/components/kit';
import { RadioRow } from '@/components/kit/RadioRow';
import { sanitizeQuantityInput } from '@/lib/cart/sell-quantity';
import { formatCurrency } from '@/lib/money';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { sellableUndoPlaces } from '@/lib/sales/undo/goods';
import type { UndoSaleInput } from '@/lib/sales/undo/sale';
import type { UndoItemRow, UndoPick, undoStep2 } from '@/lib/sales/undo/steps';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, InlineMessage, Label, layout } from '../parts';
import { QuantityField } from '../QuantityField';

/**
 * text is the quantity as typed, with an empty text for none. The number that counts is quantity
 * on the view's item.
 */
export type LineAnswer = Pick<UndoPick, 'condition' | 'staffPlaceId'> & { text: string };

/**
 * Each pair holds the value that is stored and the label on its chip, in the order of the chips.
 */
const CONDITIONS = [
  ['sellable', 'Good'],
  ['damaged', 'Damaged'],
  ['expired', 'Expired'],
] as const;

interface ItemsStepProps {
  sale: UndoSaleInput;
  view: ReturnType<typeof undoStep2>;
  answers: Readonly<Record<string, LineAnswer>>;
  /**
   * When true, each field shows the whole remaining quantity and gets no handlers, so the
   * quantities can't be edited.
   */
  takesEverything: boolean;
  currency: string;
  onChange(lineId: string, change: Partial<LineAnswer>): void;
}

export function ItemsStep({ sale, view, answers, takesEverything, currency, onChange }: ItemsStepProps) {
  // One id for the whole list, so opening the places of one line closes those of another.
  const [openLineId, setOpenLineId] = useState<string | null>(null);
  // Has to stay below useState, since hooks must run on every render.
  if (view.skipped) return <InlineMessage icon="cube-outline" text={view.skipNote} />;
  return (
    <>
      <InlineMessage tone="danger" text={view.blockedReason} />
      {view.items.map((item) => {
        const { lineId, name, remaining, quantity, step } = item;
        const change = (answer: Partial<LineAnswer>) => onChange(lineId, answer);
        // Holds the step between 0 and what remains, and writes 0 as an empty field. With 2.5
        // remaining and a step of 1, going up from 2 gives 2.5 instead of 3, and going down from
        // 0.5 gives an empty text.
        const stepTo = (next: number) => () =>
          change({ text: String(roundBaseQuantity(Math.min(remaining, Math.max(0, next))) || '') });
        // A button without a handler marks the end of the range: no decrease at 0, no increase
        // once everything that remains is taken.
        const typing = !takesEverything && {
          // In a whole unit too: half a carton may come back.
          onChangeText: (text: string) =>
            change({ text: sanitizeQuantityInput(text, true, step < 1 ? currency : null) }),
          onDecrease: quantity > 0 ? stepTo(quantity - step) : undefined,
          onIncrease: quantity < remaining ? stepTo(quantity + step) : undefined,
        };
        // A free item names the paid line that it belongs to. If that line isn't among the items,
        // the hint falls back to general words.
        const paidLine = view.items.find((other) => other.lineId === item.freeWithItemId);
        // A locked line has no field, as it follows its paid item, and neither has a line with
        // nothing remaining. The destination shows only for a quantity above 0 of goods that were
        // supplied. A write-off keeps the list of places shut even if openLineId still names the
        // line.
        return (
          <Card key={lineId} style={styles.card}>
            <View style={layout.wrap}>
              <View style={styles.name}>
                <Label strong>{name}</Label>
                <Hint>
                  {`Left ${[remaining, item.uomLabel].join(' ').trim()} · Paid ${formatCurrency(item.paidValueCents, currency)}`}
                </Hint>
              </View>
              {item.lockedToPaidItem && <Hint>{`Comes back with ${paidLine?.name ?? 'the paid item'}`}</Hint>}
              {!item.lockedToPaidItem && remaining > 0 && (
                <QuantityField
                  name={name}
                  takesFractions
                  text={takesEverything ? String(remaining) : (answers[lineId]?.text ?? '')}
                  {...typing}
                />
              )}
            </View>
            <InlineMessage tone="danger" text={item.problem} />
            {item.notSupplied && <Hint>Was not supplied. No stock moves.</Hint>}
            {quantity > 0 && !item.notSupplied && (
              <Destination
                sale={sale}
                item={item}
                isOpen={openLineId === lineId && !item.writeOff}
                onOpen={(isOpen) => setOpenLineId(isOpen ? lineId : null)}
                onChange={change}
              />
            )}
          </Card>
        );
      })}
    </>
  );
}

interface DestinationProps {
  sale: UndoSaleInput;
  item: UndoItemRow;
  isOpen: boolean;
  onOpen(isOpen: boolean): void;
  onChange(change: Partial<LineAnswer>): void;
}

/**
 * Holds no state of its own: the chosen condition and place are read from item, and whether the
 * list is open is decided by ItemsStep.
 */
function Destination({ sale, item, isOpen, onOpen, onChange }: DestinationProps) {
  const colors = useThemeColor();
  // goesBackTo may still be missing, and the button then asks for a place.
  const place = item.goesBackTo?.label ?? 'Choose a place';
  // A write-off fixes the place but leaves the condition chips in use, so it can be taken back by
  // choosing another condition. A line that follows its paid item has both fixed.
  const isFixed = item.writeOff || item.lockedToPaidItem;
  return (
    <>
      <View style={layout.wrap}>
        {CONDITIONS.map(([condition, label]) => (
          <FilterChip
            key={condition}
            label={label}
            accessibilityLabel={`${label} ${item.name}`}
            selected={item.condition === condition}
            disabled={item.lockedToPaidItem}
            onPress={() => onChange({ condition })}
          />
        ))}
      </View>
      <View style={layout.row}>
        <Hint>Goes back to</Hint>
        <Pressable
          role="combobox"
          accessibilityLabel={item.writeOff ? 'Write-off' : `Goes back to ${place}`}
          accessibilityState={{ disabled: isFixed, expanded: isOpen }}
          disabled={isFixed}
          onPress={() => onOpen(!isOpen)}
          style={[layout.row, styles.place, { borderColor: colors.surfaceBorderStrong }, isFixed && styles.off]}
        >
          <Label>{item.writeOff ? 'Write-off' : place}</Label>
          {!isFixed && <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />}
        </Pressable>
      </View>
      {isOpen &&
        sellableUndoPlaces(sale.places).map(({ id, name }) => (
          <RadioRow
            key={id}
            label={name}
            accessibilityLabel={`Goes back to ${name}`}
            checked={id === item.goesBackTo?.id}
            onPress={() => {
              // Only the id goes up. The name on the button changes when the parent passes the
              // updated item down.
              onChange({ staffPlaceId: id });
              onOpen(false);
            }}
          />
        ))}
    </>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12, padding: 12 },
  name: { flexGrow: 1, flexBasis: 160 },
  place: {
    flex: 1,
    minHeight: 44,
    justifyContent: 'space-between',
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  off: { opacity: OPACITY.disabled },
});
