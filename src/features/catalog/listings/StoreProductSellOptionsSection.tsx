/*
 * Lets each turned-on outlet differ from the catalog in the units it sells. What a card shows is
 * built in layers: the units as read, over them what the last saves returned, and on top the
 * drafts kept by the page. Saving sends only the differences that editsOf finds, keeps the
 * returned units as the middle layer, drops the drafts and then asks for a new reading. All of
 * this is mounted only while the section is unfolded.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useServerData } from '@/components/data';
import type { Edits } from '@/components/data/use-edits';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import type { OutletListingUnit } from '@/lib/catalog/workspace/data';
import {
  buildStoreSellOptionUnits,
  draftFromUnit,
  type SellOptionDraft,
} from '@/lib/catalog/workspace/switch-payloads';
import { changesSince, hasChanges } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { getProductStoreSellOptions, type OutletSellOptions } from '@/services/catalog/business-api-service';
import { type OutletUnitEdit, saveOutletUnits } from '@/services/catalog/save-at-outlets';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { StoreSellOptionStoreCard } from './StoreSellOptionStoreCard';

/**
 * A draft of one unit in the form in which the outlet's units are read. The page stores these
 * without knowing their keys, which are made by keyOf below.
 */
export type UnitDraft = SellOptionDraft<OutletSellOptions['units'][number]>;

interface SectionProps {
  businessId: string;
  productId: string;
  /** The outlets that are turned on above it. */
  activeStoreIds: readonly string[];
  /** Changes with what was saved above it, which concerns the base unit too. */
  version?: string;
  /** The page's, so that what was typed outlasts a save at another outlet. */
  edits: Edits<UnitDraft>;
  /**
   * Undefined for an outlet that the page does not know; the card receives that unchanged.
   */
  currencyOf(storeId: string): string | null | undefined;
  onSaved?: () => void;
}

/** Where an outlet sells other units than the catalog does, or for another price. */
export function StoreProductSellOptionsSection(props: SectionProps) {
  const colors = useThemeColor();
  // Folding unmounts OutletCards, so its saved layer goes with it, while drafts stay with the
  // page. It also means that no units are asked for until someone unfolds the section.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <View style={styles.column}>
      <Pressable
        role="button"
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={({ pressed, hovered }) => [styles.head, (pressed || hovered) && rowHighlight(colors)]}
      >
        <Icon name="options-outline" size={18} color={colors.neutral} />
        <Label style={styles.title}>Advanced: units on each branch</Label>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? (
        <>
          <Hint>
            By default every branch inherits your product's units. Change this only when one branch should sell
            different sizes — e.g. retail sells pieces, wholesale sells cartons.
          </Hint>
          <OutletCards {...props} />
        </>
      ) : null}
    </View>
  );
}

/**
 * From the key made by keyOf to the unit as it came back from a save.
 */
type SavedUnits = ReadonlyMap<string, OutletListingUnit>;
/**
 * Shared by all renders and not to be written to; a save builds a new map instead.
 */
const NONE: SavedUnits = new Map();

function OutletCards({ businessId, productId, activeStoreIds, version, edits, currencyOf, onSaved }: SectionProps) {
  // One id for all cards: while one outlet is being saved, a save at another is ignored.
  const [savingId, setSavingId] = useState<string | null>(null);
  // `over` is the very reading that the units were laid on, compared by identity. As soon as a
  // newer reading replaces it, the comparison fails and the saved layer falls away by itself, so
  // it cannot cover fresher data.
  const [saved, setSaved] = useState<{ over: unknown; units: SavedUnits } | null>(null);
  const reading = useServerData(`outlet-units:${businessId}:${productId}`, () =>
    getProductStoreSellOptions(businessId, productId),
  );
  // An effect event always calls the latest retry without being a dependency. The effect can then
  // depend on version alone and does not run again merely because retry is a new function.
  const readAgain = useEffectEvent(reading.retry);
  // Also runs on mount when a version is given. After that, a saved price that turns '450,500'
  // into '450,480' sets off another reading.
  useEffect(() => {
    if (version !== undefined) readAgain();
  }, [version]);
  // The outlet has to be part of the key, since the same unit can occur at several outlets with a
  // different draft at each.
  const keyOf = (storeId: string, uomId: string) => `${productId} ${storeId} ${uomId}`;

  const keyed = ({ store_id }: OutletSellOptions, unit: OutletListingUnit) =>
    [keyOf(store_id, unit.uom_id), unit] as const;
  // Until the units are read anew, which may fail.
  const savedUnits = saved?.over === reading.data ? (saved?.units ?? NONE) : NONE;
  // Saved fields win over those that were read. A unit without an entry spreads undefined, which
  // adds nothing. Cards, drafts and editsOf all start from this merged store, so a value just
  // saved no longer counts as a change.
  const withSaved = (store: OutletSellOptions): OutletSellOptions => ({
    ...store,
    units: store.units.map((unit) => ({ ...unit, ...savedUnits.get(keyOf(store.store_id, unit.uom_id)) })),
  });

  const save = async (store: OutletSellOptions, drafts: readonly UnitDraft[]) => {
    if (savingId) return;
    setSavingId(store.store_id);
    try {
      // Nothing below runs if this throws, so the drafts stay as they were typed.
      const units = await saveOutletUnits(businessId, productId, store.store_id, editsOf(store, drafts));
      // Starts from the layer already there: when outlet A was saved and B follows before a new
      // reading is in, A's units must not fall back. For the same key the later entry wins.
      setSaved({ over: reading.data, units: new Map([...savedUnits, ...units.map((unit) => keyed(store, unit))]) });
      // Drops the drafts of every unit at this outlet, changed or not, and leaves those of other
      // outlets alone.
      edits.drop(...drafts.map(({ uom_id }) => keyOf(store.store_id, uom_id)));
      showSuccessToast('Branch units updated');
      reading.retry();
      onSaved?.();
    } catch (error) {
      showErrorToast(messageOr(error, 'Failed to save branch units'));
    }
    setSavingId(null);
  };

  return (
    <Loaded from={reading} what="the units">
      {({ stores }) => {
        // Goes by what is turned on above, saved or not. Turning an outlet off hides its card but
        // does not touch its unit drafts, so they are back when it is turned on again.
        const visible = stores.filter(({ store_id }) => activeStoreIds.includes(store_id)).map(withSaved);
        if (visible.length === 0) return <Hint>Turn a branch on above to configure its units.</Hint>;
        return visible.map((store) => {
          // Kept apart from `drafts`, because an edit has to be recorded against the stored unit
          // and not against what has been typed so far.
          const now = store.units.map(draftFromUnit);
          const drafts = now.map((draft) => edits.over(keyOf(store.store_id, draft.uom_id), draft));
          return (
            <StoreSellOptionStoreCard
              key={store.store_id}
              store={store}
              currency={currencyOf(store.store_id)}
              drafts={drafts}
              changed={editsOf(store, drafts).length > 0}
              saving={savingId === store.store_id}
              onDraftChange={(uomId, changes) => {
                const draft = now.find(({ uom_id }) => uom_id === uomId);
                // The base is the same one that `over` was given above. An unknown unit id is
                // passed over, since there would be nothing to compare with.
                if (draft) edits.change(keyOf(store.store_id, uomId), draft, changes);
              }}
              onChannelControlsActivated={reading.retry}
              onSave={() => void save(store, drafts)}
            />
          );
        });
      }}
    </Loaded>
  );
}

/**
 * Serves both the card's `changed` flag and the request itself, so the save button and what is
 * sent cannot disagree. If one of three units differs, the result holds one entry with that unit's
 * id and its changes; if none does, it is empty.
 */
function editsOf(store: OutletSellOptions, drafts: readonly UnitDraft[]): OutletUnitEdit[] {
  const unitsOf = (list: readonly UnitDraft[]) =>
    buildStoreSellOptionUnits(list, { channelControlsActive: store.channel_controls_active === true });
  // The stored units go through the same builder as the drafts, with the same flag, so that a mere
  // difference of form between draft and request does not pass for a change.
  const opened = unitsOf(store.units.map(draftFromUnit));
  return unitsOf(drafts).flatMap((unit) => {
    const { uom_id } = unit;
    // A unit that is missing from the stored ones is compared with an empty object, which treats
    // it as wholly new.
    const changes = changesSince(opened.find((one) => one.uom_id === uom_id) ?? {}, unit);
    return hasChanges(changes) ? { uom_id, changes } : [];
  });
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: TOUCH_TARGET },
  title: { flex: 1 },
});
