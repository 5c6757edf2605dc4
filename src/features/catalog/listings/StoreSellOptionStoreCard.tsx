/*
 * Draws one outlet's card for a product's units: a block of controls for each unit draft, then one
 * button that saves them together. The drafts belong to the parent, so a control changes nothing
 * itself: it sends a partial change up with the unit's id and shows what comes back in the drafts.
 * What the server last gave for the unit is read beside the draft, to tell a return to the
 * catalog's online setting from a choice of the outlet's own. While the outlet's channel controls
 * are inactive, a banner with its tills stands in the card and the in-store choice is left out.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useServerData } from '@/components/data';
import { Banner, Button, Card, TextField } from '@/components/kit';
import { OptionRow } from '@/components/kit/OptionRow';
import { Toggle } from '@/components/kit/Toggle';
import { Hint, Label } from '@/components/kit/Words';
import { effectivePosAfterChoice } from '@/lib/catalog/workspace/switch-payloads';
import { parseOptionalCostCents } from '@/lib/money/typed-amount';
import { deviceService } from '@/services/access/devices';
import type { OutletSellOptions } from '@/services/catalog/business-api-service';
import type { UnitDraft } from './StoreProductSellOptionsSection';

export const CHANNEL_CONTROLS_INACTIVE_HINT = 'In-store switches need every till at this outlet on the latest app.';

interface CardProps {
  store: OutletSellOptions;
  currency: string | null | undefined;
  drafts: readonly UnitDraft[];
  /**
   * Not enough by itself to allow a save: one draft with a price that can't be read keeps the
   * button disabled, whichever unit was changed.
   */
  changed: boolean;
  saving: boolean;
  onDraftChange(uomId: string, changes: Partial<UnitDraft>): void;
  onChannelControlsActivated(): void;
  onSave(): void;
}

/** Saved, it would take the outlet's own price away. */
const isNoPrice = ({ price_ghs }: UnitDraft) => parseOptionalCostCents(price_ghs).invalid;

/** The units of a product as one outlet sells them. */
export function StoreSellOptionStoreCard({ store, drafts, changed, saving, onDraftChange, ...card }: CardProps) {
  const { store_id, store_name, channel_controls_active: hasChannelControls } = store;
  // Counted from the flag that the drafts bring along, which the controls below don't send. Two
  // flagged drafts out of five read as "2 of 5 units differ from the catalog".
  const own = drafts.filter((draft) => draft.has_override).length;
  return (
    <Card style={styles.card}>
      <View>
        <Label>{store_name}</Label>
        <Hint>{own > 0 ? `${own} of ${drafts.length} units differ from the catalog` : 'Sells as in the catalog'}</Hint>
      </View>
      {hasChannelControls ? null : <TillsToUpdate storeId={store_id} onRefresh={card.onChannelControlsActivated} />}
      {drafts.map((draft) => (
        <UnitFields
          key={draft.uom_id}
          draft={draft}
          read={store.units.find(({ uom_id }) => uom_id === draft.uom_id)}
          storeName={store_name}
          hasChannelControls={hasChannelControls}
          disabled={saving}
          currency={card.currency}
          onChange={(changes) => onDraftChange(draft.uom_id, changes)}
        />
      ))}
      <Button
        title="Save units"
        accessibilityLabel={`Save units of ${store_name}`}
        variant="outline"
        loading={saving}
        disabled={!changed || drafts.some(isNoPrice)}
        onPress={card.onSave}
      />
    </Card>
  );
}

interface UnitFieldsProps {
  draft: UnitDraft;
  /** As the server last gave it. */
  read: OutletSellOptions['units'][number] | undefined;
  storeName: string;
  hasChannelControls: boolean;
  disabled: boolean;
  currency: string | null | undefined;
  onChange(changes: Partial<UnitDraft>): void;
}

/**
 * Switching "Sold here" off sends is_active alone. Online then shows as off and is locked, but
 * marketplace_enabled stays in the draft, so the earlier choice shows again once the unit is sold.
 * The in-store choice is locked too, yet still shows what was picked.
 */
function UnitFields({ draft, read, storeName, hasChannelControls, disabled, currency, onChange }: UnitFieldsProps) {
  // An empty name falls back as well, so that the spoken labels still have a unit to speak of.
  const name = draft.name || 'Unit';
  const at = `${name} at ${storeName}`;
  // With an override of null and online on as last read, switching off sends false for both
  // fields, and switching on again sends true with an override of null. If the reading already
  // holds an override, or the unit has no reading, nothing here tells the catalog's value, so
  // either choice goes out as an override.
  const setOnline = (next: boolean) => {
    // Back to what the catalog says, the outlet follows it again.
    const isCatalogs = read?.marketplace_override === null && read.marketplace_enabled === next;
    onChange({ marketplace_enabled: next, marketplace_override: isCatalogs ? null : next });
  };
  // Undefined gets no bracket, so that the label doesn't claim a setting that isn't known. True
  // reads as "Catalog (on)".
  const catalogPos = draft.catalog_pos === undefined ? 'Catalog' : `Catalog (${draft.catalog_pos ? 'on' : 'off'})`;
  return (
    <View style={styles.unit}>
      <Label>{name}</Label>
      <View style={styles.switches}>
        <LabelledToggle
          label="Sold here"
          spoken={`Sell ${at}`}
          value={draft.is_active}
          disabled={disabled}
          onChange={(is_active) => onChange({ is_active })}
        />
        <LabelledToggle
          label="Online"
          spoken={`Sell ${at} online`}
          value={draft.marketplace_enabled && draft.is_active}
          disabled={disabled || !draft.is_active}
          onChange={setOnline}
        />
      </View>
      {hasChannelControls ? (
        <View style={styles.labelled}>
          <Hint>In store</Hint>
          <OptionRow
            label={`In store, ${at}`}
            options={[
              { value: null, label: catalogPos },
              { value: true, label: 'On' },
              { value: false, label: 'Off' },
            ]}
            value={draft.pos_override}
            disabled={disabled || !draft.is_active}
            onChange={(choice) =>
              onChange({ pos_override: choice, pos_enabled: effectivePosAfterChoice(draft, choice) ?? true })
            }
          />
        </View>
      ) : null}
      <TextField
        accessibilityLabel={`Price of ${at}`}
        placeholder="Price as in the catalog"
        keyboardType="decimal-pad"
        editable={!disabled}
        clearable
        currency={currency}
        value={draft.price_ghs}
        error={isNoPrice(draft) ? 'Type an amount, or leave it empty.' : undefined}
        onChangeText={(price_ghs) => onChange({ price_ghs })}
      />
    </View>
  );
}

interface LabelledToggleProps {
  label: string;
  spoken: string;
  value: boolean;
  disabled: boolean;
  onChange(on: boolean): void;
}

/**
 * The visible label is short because it stands under the unit's name. The spoken one names unit
 * and outlet, since the same toggles repeat for every unit. The remaining props go to the toggle
 * unchanged.
 */
const LabelledToggle = ({ label, spoken, ...toggle }: LabelledToggleProps) => (
  <View style={styles.toggle}>
    <Toggle accessibilityLabel={spoken} {...toggle} />
    <Hint>{label}</Hint>
  </View>
);

/** What keeps the in-store switches from working there, and a look at whether that has changed. */
function TillsToUpdate({ storeId, onRefresh }: { storeId: string; onRefresh(): void }) {
  // Nothing sets this back to false, so the list stays open for as long as the banner is mounted.
  const [isOpen, setIsOpen] = useState(false);
  // The key is null until the list is opened. After that it carries the outlet's id, which keeps
  // the tills of two outlets apart.
  const tills = useServerData(isOpen ? `tills:${storeId}` : null, () =>
    deviceService.listDevices(storeId, { background: true }),
  );
  // Undefined until there is data, so "No till has signed in there yet." answers an empty list and
  // doesn't show while the list is closed or still loading.
  const names = tills.data?.map(({ deviceId, displayName, label, metadata }) => {
    // The version is added when it is a string and left out otherwise: a till named "Front" on 2.1
    // reads as "Front · app 2.1".
    const version = typeof metadata?.appVersion === 'string' ? ` · app ${metadata.appVersion}` : '';
    return { deviceId, text: `${displayName || label}${version}` };
  });
  // "Check again" asks the parent and not the tills query. The banner goes once the parent passes
  // in a store whose channel controls are active.
  return (
    <Banner tone="info">
      <View style={styles.labelled}>
        <Hint>{CHANNEL_CONTROLS_INACTIVE_HINT}</Hint>
        {names?.map(({ deviceId, text }) => (
          <Hint key={deviceId}>{text}</Hint>
        ))}
        {names?.length === 0 ? <Hint>No till has signed in there yet.</Hint> : null}
        {tills.status === 'failed' || tills.status === 'offline' ? <Hint>Couldn't load the tills.</Hint> : null}
        <View style={styles.switches}>
          {isOpen ? null : <Button size="sm" variant="secondary" title="Show tills" onPress={() => setIsOpen(true)} />}
          <Button size="sm" variant="secondary" title="Check again" onPress={onRefresh} />
        </View>
      </View>
    </Banner>
  );
}

const styles = StyleSheet.create({
  card: { gap: 16 },
  unit: { gap: 8 },
  switches: { flexDirection: 'row', flexWrap: 'wrap', gap: 16 },
  toggle: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44 },
  labelled: { gap: 6 },
});
