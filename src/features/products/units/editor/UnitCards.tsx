/*
 * Lays out the units of a product: the chain strip, the card of the base unit, a card for each
 * pack, and the ways to add another. The draft belongs to the parent and is never changed in
 * place; an edit, a removal or a pick builds a new draft and hands it to onChange. The state here
 * is only which picker is open and which pack was added last. Cards are told apart by object
 * identity, so the objects of the draft have to reach them uncopied.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { confirm } from '@/components/overlays/alerts';
import { baseUnitChangeText } from '@/lib/catalog/unit-editing/summaries';
import {
  buildQuickUnitPills,
  FALLBACK_BASE_UNIT_NAMES,
  FALLBACK_PACK_UNITS,
  type GlobalUnitChoice,
  normalizeUnitKey,
  unitChoiceNamed,
} from '@/lib/catalog/unit-editing/unit-choices';
import {
  addedUnitCard,
  cardFigures,
  cardsOf,
  type UnitCardDraft,
  type UnitsDraft,
  withUnit,
} from '@/lib/catalog/unit-editing/units-draft';
import type { KeptPrice } from '@/lib/catalog/what-stays';
import { layout, Strong } from '../../parts';
import { UnitPicker } from '../UnitPicker';
import { useUnitPool } from '../use-unit-pool';
import { UnitCard } from './UnitCard';
import { UnitsChainStrip } from './UnitsChainStrip';

interface UnitCardsProps {
  draft: UnitsDraft;
  outletPrices?: ReadonlyMap<string, number>;
  /**
   * The id of the unit, not of its card; the two are kept apart below.
   */
  openUnitId?: string;
  /** In whose field the person begins. */
  openPrice?: KeptPrice['kind'];
  led?: number;
  /** For a product that was priced a moment ago and has no stock yet. */
  isNewProduct: boolean;
  disabled: boolean;
  onChange(draft: UnitsDraft): void;
}

export function UnitCards({ draft, outletPrices, openUnitId, isNewProduct, disabled, ...props }: UnitCardsProps) {
  const { onChange } = props;
  const { base, packs } = draft;
  // Undefined when the id is missing, belongs to the base unit or fits no pack; then the base card
  // starts open, unless the product is new.
  const openedPack = packs.find(({ unit }) => unit.id === openUnitId);
  const pool = useUnitPool();
  const [picking, setPicking] = useState<'base' | 'pack' | null>(null);
  // The id of the card added last. It is set together with the new draft, because a card reads
  // startsOpen only as it mounts.
  const [addedId, setAddedId] = useState<string | null>(null);
  // Normalized names of the units in use. Both the quick chips and the pickers leave them out, so
  // a unit is not offered a second time.
  const takenKeys = cardsOf(draft).map((card) => normalizeUnitKey(card.unit.name));
  const ofBase = cardFigures(base, draft);
  // Shared by both pickers. A pick does not reset picking here; that happens through onClose.
  const picker = { pool, excludedKeys: takenKeys, onClose: () => setPicking(null) };
  // What the base card and the pack cards have in common. Only the card of openUnitId gets
  // openPrice and led; for the others the spread of false adds nothing, so they do not open or
  // take the focus.
  const shared = (card: UnitCardDraft) => ({
    card,
    draft,
    disabled,
    outletPriceCents: outletPrices?.get(card.unit.id),
    // Replaces the till's unit alone and keeps the other defaults.
    onTillDefault: (posUomId: string) => onChange({ ...draft, defaults: { ...draft.defaults, posUomId } }),
    ...(card.unit.id === openUnitId && { openPrice: props.openPrice, led: props.led }),
  });

  // The new card is made from the draft as it stands before the addition, then goes to the end of
  // the packs.
  function addPack(unit: GlobalUnitChoice) {
    const pack = addedUnitCard(unit, draft);
    setAddedId(pack.id);
    onChange({ ...draft, packs: [...packs, pack] });
  }

  // A new product goes straight to the picker; otherwise the person has to agree first, and a
  // refusal leaves all as it was. Even after a yes the draft stays the same until a unit is
  // picked.
  async function changeBaseUnit() {
    const warning = `${baseUnitChangeText(base.name)} To sell another size, add a pack instead.`;
    if (isNewProduct || (await confirm('Change the base unit?', warning, { confirmText: 'Change' })))
      setPicking('base');
  }

  return (
    <>
      <UnitsChainStrip
        nodes={cardsOf(draft).map((card) => ({
          id: card.id,
          label: card.name,
          kind: card === base ? 'base' : 'bundle',
          factor: cardFigures(card, draft).factor,
        }))}
        baseCost={ofBase.cost}
        baseSell={ofBase.sell}
      />
      <UnitCard
        {...shared(base)}
        startsOpen={!isNewProduct && !openedPack}
        action={{ title: 'Change base unit', onPress: () => void changeBaseUnit() }}
        onChange={(change) => onChange({ ...draft, base: { ...base, ...change } })}
      />
      {packs.map((pack) => (
        <UnitCard
          key={pack.id}
          {...shared(pack)}
          startsOpen={pack.id === addedId || pack === openedPack}
          action={{
            title: `Remove ${pack.name}`,
            // Filters by identity, so just this object goes and the order of the rest stays.
            onPress: () => onChange({ ...draft, packs: packs.filter((other) => other !== pack) }),
          }}
          onChange={(change) =>
            onChange({ ...draft, packs: packs.map((other) => (other === pack ? { ...pack, ...change } : other)) })
          }
        />
      ))}
      <Strong>Add a pack</Strong>
      <View style={layout.wrap}>
        {buildQuickUnitPills({ excludeKeys: takenKeys, limit: 4 }).map((name) => (
          <FilterChip
            key={name}
            iconName="add"
            label={name}
            accessibilityLabel={`Add ${name}`}
            disabled={disabled}
            onPress={() => addPack(unitChoiceNamed(pool, name))}
          />
        ))}
        <FilterChip iconName="search" label="Add another unit" disabled={disabled} onPress={() => setPicking('pack')} />
      </View>
      {picking === 'pack' ? (
        <UnitPicker
          {...picker}
          title="Add another unit"
          searchLabel="Search for another unit"
          fallbackNames={FALLBACK_PACK_UNITS}
          onPick={addPack}
        />
      ) : null}
      {picking === 'base' ? (
        <UnitPicker
          {...picker}
          title="Base unit"
          searchLabel="Search for a unit"
          fallbackNames={FALLBACK_BASE_UNIT_NAMES}
          onPick={(unit) => onChange({ ...draft, base: withUnit(base, unit) })}
        />
      ) : null}
    </>
  );
}
