/*
 * Lists the suppliers an outlet may use and lets them be switched on or off, singly or many at
 * once. The rows come from the library and the state of their switches from the editor's draft of
 * supplier ids. A switch or bulk chip hands `set` a whole new id list, so only the search text and
 * the filter are kept here. Filter and search narrow the rows together, and the bulk chips act on
 * just what is left showing.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { DemoCard, DemoInput, DemoSectionHeader, DemoToggleRow } from '@/components/organisation/form';
import { phoneSearch } from '@/lib/customers/phone';
import { textSearch } from '@/lib/values/fold';
import type { OutletEditor } from '../editor';
import { CardGrid, GridCell, Hint, HubChip, NotRead, SetupLink } from '../fields';
import { toggled } from './WarehousesTab';

/** So many are read at a glance. */
const FEW = 6;

type Shown = 'all' | 'on' | 'off';

export function SuppliersTab({ editor: { edited, set, isRead, reload, library } }: { editor: OutletEditor }) {
  // Both states stand above the early return for an unread library, since hooks have to run in the
  // same order on each render.
  const [query, setQuery] = useState('');
  const [shown, setShown] = useState<Shown>('all');
  const header = (
    <DemoSectionHeader
      icon="car-outline"
      title="Authorized Vendors"
      subtitle="Turn on the vendors this shop can use. Create, import or batch-assign suppliers in Setup."
    />
  );
  if (!isRead('assets') || !library.suppliers) {
    return (
      <DemoCard>
        {header}
        <NotRead onRetry={reload} />
      </DemoCard>
    );
  }
  // Of one that is switched off nothing is bought; whether this outlet had it on stays as it is.
  const inUse = library.suppliers.filter(({ is_active }) => is_active !== false);
  // The contact line prefers the phone and falls back to the email: a name with both gives "name ·
  // phone", a name without a phone gives "name · email", and nothing at all gives an empty string,
  // for which the row says "No contact". The phone also stays a field of its own for the number
  // search.
  const suppliers = inUse.map(({ id, name, contact_name, contact_phone, contact_email }) => ({
    id,
    name,
    phone: contact_phone,
    contact: [contact_name, contact_phone || contact_email].filter(Boolean).join(' · '),
  }));
  const isOn = (id: string) => edited.supplierIds.includes(id);
  // Counted from the listed suppliers and not from the length of the draft, which may still hold
  // ids of suppliers that are switched off. With 8 listed, 3 of them on and one such hidden id,
  // the chips say On (3) and Off (5).
  const on = suppliers.filter(({ id }) => isOn(id)).length;
  const [hasText, hasNumber] = [textSearch(query), phoneSearch(query)];
  // With "all" the first filter lets everything through; otherwise a row's state must equal the
  // wanted one. A row then stays if its text or its phone matches.
  const found = suppliers
    .filter(({ id }) => shown === 'all' || isOn(id) === (shown === 'on'))
    .filter(({ name, contact, phone }) => hasText(`${name}\n${contact}`) || hasNumber(phone));
  // None of these ids is in the draft yet, so appending them can't make a duplicate.
  const off = found.filter(({ id }) => !isOn(id)).map(({ id }) => id);
  // Turning these off removes just the ids on show; ids hidden by the search, or of switched-off
  // suppliers, stay in the draft.
  const onShown = found.filter(({ id }) => isOn(id)).map(({ id }) => id);
  const chip = (key: Shown, label: string) => (
    <HubChip key={key} label={label} selected={shown === key} onPress={() => setShown(key)} />
  );

  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          {header}
          <View style={styles.rows}>
            {suppliers.length === 0 ? <Hint>No suppliers yet. Create one in Setup, then assign it here.</Hint> : null}
            <SetupLink tab="supplier" />
            {suppliers.length > FEW ? (
              <>
                <DemoInput
                  accessibilityLabel="Search suppliers"
                  placeholder="Search suppliers…"
                  autoCorrect={false}
                  autoCapitalize="none"
                  value={query}
                  onChangeText={setQuery}
                />
                <View style={styles.chips}>
                  {chip('all', `All (${suppliers.length})`)}
                  {chip('on', `On (${on})`)}
                  {chip('off', `Off (${suppliers.length - on})`)}
                  {off.length > 0 ? (
                    <HubChip
                      label={`Turn on ${off.length} shown`}
                      onPress={() => set({ supplierIds: [...edited.supplierIds, ...off] })}
                    />
                  ) : null}
                  {onShown.length > 0 ? (
                    <HubChip
                      label={`Turn off ${onShown.length} shown`}
                      onPress={() => set({ supplierIds: edited.supplierIds.filter((id) => !onShown.includes(id)) })}
                    />
                  ) : null}
                </View>
              </>
            ) : null}
            {suppliers.length > 0 && found.length === 0 ? <Hint>No suppliers match.</Hint> : null}
            {found.map(({ id, name, contact }) => (
              <DemoToggleRow
                key={id}
                title={name}
                hint={contact || 'No contact'}
                value={isOn(id)}
                onValueChange={() => set({ supplierIds: toggled(edited.supplierIds, id) })}
              />
            ))}
          </View>
        </DemoCard>
      </GridCell>
    </CardGrid>
  );
}

const styles = StyleSheet.create({ rows: { gap: 16 }, chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
