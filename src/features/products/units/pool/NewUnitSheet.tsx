/*
 * Collects a name, an abbreviation and a type for a shared unit and creates it through the
 * service. One form object holds the three texts, and useOneAtATime guards the request and locks
 * the fields while it runs. On success the caller is told first and the sheet closes after that;
 * on failure it stays open with the text still there.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, Sheet, TextField } from '@/components/kit';
import { showAlert, showError } from '@/components/overlays/alerts';
import { createGlobalUnit } from '@/services/catalog/units/global-units';

const COUNT = 'count';

/** A unit that every product can have from then on. */
export function NewUnitSheet({ onClose, onCreated }: { onClose(): void; onCreated(): void }) {
  const [form, setForm] = useState({ name: '', abbreviation: '', type: COUNT });
  const [busy, alone] = useOneAtATime();
  const field = (key: keyof typeof form, label: string) => (
    <TextField
      label={label}
      value={form[key]}
      editable={!busy}
      autoCorrect={false}
      autoCapitalize={key === 'name' ? 'words' : 'none'}
      onChangeText={(text) => setForm({ ...form, [key]: text })}
    />
  );
  const handleCreateGlobalUnit = async () => {
    const [name, abbreviation] = [form.name.trim(), form.abbreviation.trim()];
    if (!name || !abbreviation) return showAlert('Required', 'Name and abbreviation are required.');
    // A blank type falls back to the starting one, so it is not a required field.
    const type = form.type.trim() || COUNT;
    // The failure handler is the second argument of then, so it answers for the request alone and
    // not for an error thrown by onCreated or onClose.
    await createGlobalUnit({ name, abbreviation, type, conversion_factor: 1, is_active: true }).then(
      () => {
        onCreated();
        onClose();
      },
      (error) => {
        console.warn('[UomConfig] Could not create the unit', error);
        showError('Error', 'Failed to create shared unit.');
      },
    );
  };
  return (
    <Sheet visible scroll title="New unit" onClose={onClose}>
      <View style={styles.fields}>
        {field('name', 'Name')}
        {field('abbreviation', 'Abbreviation')}
        {field('type', 'Type')}
        <Button title="Create unit" size="lg" loading={busy} onPress={() => alone(handleCreateGlobalUnit)} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ fields: { gap: 12 } });
