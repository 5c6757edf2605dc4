import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import {
  buildStoreSellOptionUnits,
  draftFromUnit,
  mergeStoreChannelState,
  type SellOptionDraft,
} from '@/lib/catalog/workspace/switch-payloads';
import { changesSince, hasChanges } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { getProductStoreSellOptions, type OutletSellOptions } from '@/services/catalog/business-api-service';
import { type OutletUnitEdit, saveOutletUnits } from '@/services/catalog/save-at-outlets';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { StoreSellOptionStoreCard } from './StoreSellOptionStoreCard';

export type UnitDraft = SellOptionDraft<OutletSellOptions['units'][number]>;

interface SectionProps {
  businessId: string;
  productId: string;
  /** The outlets that are turned on above it. */
  activeStoreIds: readonly string[];
  /** Changes with what was saved above it, which concerns the base unit too. */
  version?: string;
  onSaved?: () => void;
}

/** Where an outlet sells other units than the catalog does, or for another price. */
export function StoreProductSellOptionsSection(props: SectionProps) {
  const colors = useThemeColor();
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
          <OutletCards key={props.version} {...props} />
        </>
      ) : null}
    </View>
  );
}

function editsOf(store: OutletSellOptions, drafts: readonly UnitDraft[] = []): OutletUnitEdit[] {
  const unitsOf = (list: readonly UnitDraft[]) =>
    buildStoreSellOptionUnits(list, { channelControlsActive: store.channel_controls_active === true });
  const opened = unitsOf(store.units.map(draftFromUnit));
  return unitsOf(drafts).flatMap((unit) => {
    const { uom_id } = unit;
    const changes = changesSince(opened.find((one) => one.uom_id === uom_id) ?? {}, unit);
    return hasChanges(changes) ? { uom_id, changes } : [];
  });
}

/** Lives while the section is open: each opening reads anew and drops what wasn't saved. */
function OutletCards({ businessId, productId, activeStoreIds, onSaved }: SectionProps) {
  const colors = useThemeColor();
  const [stores, setStores] = useState<readonly OutletSellOptions[] | null>(null);
  const [drafts, setDrafts] = useState<Readonly<Record<string, UnitDraft[]>>>({});
  const [savingId, setSavingId] = useState<string | null>(null);

  async function read(): Promise<void> {
    try {
      const found = (await getProductStoreSellOptions(businessId, productId)).stores;
      setStores(found);
      setDrafts(Object.fromEntries(found.map(({ store_id, units }) => [store_id, units.map(draftFromUnit)])));
    } catch (error) {
      showErrorToast(messageOr(error, 'Failed to load unit settings'));
      setStores((shown) => shown ?? []);
    }
  }
  const readFirst = useEffectEvent(() => void read());
  useEffect(readFirst, []);

  const change = (storeId: string, uomId: string, news: Partial<UnitDraft>) =>
    setDrafts((all) => ({
      ...all,
      [storeId]: (all[storeId] ?? []).map((draft) => (draft.uom_id === uomId ? { ...draft, ...news } : draft)),
    }));

  const save = async (store: OutletSellOptions) => {
    const edits = editsOf(store, drafts[store.store_id]);
    if (edits.length === 0 || savingId) return;
    setSavingId(store.store_id);
    try {
      await saveOutletUnits(businessId, productId, store.store_id, edits);
      showSuccessToast('Branch units updated');
      await read();
      onSaved?.();
    } catch (error) {
      showErrorToast(messageOr(error, 'Failed to save branch units'));
    }
    setSavingId(null);
  };

  /** The tills there have been updated meanwhile. What is typed already stays. */
  const refreshChannels = async (storeId: string) => {
    try {
      const found = await getProductStoreSellOptions(businessId, productId);
      const fresh = found.stores.find(({ store_id }) => store_id === storeId);
      if (!fresh) return;
      const { channel_controls_active, store_protocol_version, units } = fresh;
      setStores(
        (all) =>
          all?.map((store) =>
            store.store_id === storeId ? { ...store, channel_controls_active, store_protocol_version } : store,
          ) ?? null,
      );
      setDrafts((all) => ({ ...all, [storeId]: mergeStoreChannelState(all[storeId] ?? [], units) }));
    } catch (error) {
      showErrorToast(messageOr(error, 'Failed to refresh outlet settings'));
    }
  };

  if (!stores) return <ActivityIndicator color={colors.primary} accessibilityLabel="Loading the units" />;
  const visible = stores.filter(({ store_id }) => activeStoreIds.includes(store_id));
  if (visible.length === 0) return <Hint>Turn a branch on above to configure its units.</Hint>;
  return visible.map((store) => (
    <StoreSellOptionStoreCard
      key={store.store_id}
      store={store}
      drafts={drafts[store.store_id] ?? []}
      changed={editsOf(store, drafts[store.store_id]).length > 0}
      saving={savingId === store.store_id}
      onDraftChange={change}
      onChannelControlsActivated={() => void refreshChannels(store.store_id)}
      onSave={() => void save(store)}
    />
  ));
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: TOUCH_TARGET },
  title: { flex: 1 },
});
