import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { Hint } from '@/components/kit/Words';

export interface CatalogDraft {
  name: string;
  code?: string;
  /** Never false: another catalog becomes the default instead. */
  is_default?: true;
}

interface CreateCatalogModalProps {
  visible: boolean;
  /** Of the catalog that is edited. */
  initial?: { name?: string | null; code?: string | null; is_default?: boolean };
  onClose: () => void;
  /** The dialog closes once this succeeds, and stays when it fails. Whoever passes it tells why. */
  onCreate: (catalog: CatalogDraft) => Promise<unknown>;
}

export function CreateCatalogModal(props: CreateCatalogModalProps) {
  // Each opening is a form of its own, so a save that ends late touches no later one.
  return props.visible ? <CatalogForm key={JSON.stringify(props.initial)} {...props} /> : null;
}

function CatalogForm({ initial, onClose, onCreate }: CreateCatalogModalProps) {
  const [name, setName] = useState(initial?.name ?? '');
  const [code, setCode] = useState(initial?.code ?? '');
  const [isDefault, setIsDefault] = useState(initial?.is_default === true);
  const [isSaving, setIsSaving] = useState(false);
  const save = async () => {
    if (!name.trim() || isSaving) return;
    setIsSaving(true);
    try {
      await onCreate({
        name: name.trim(),
        ...(code.trim() && { code: code.trim() }),
        ...(isDefault && { is_default: true }),
      });
      onClose();
    } catch (error) {
      console.warn('[CreateCatalog] Not saved', error);
    }
    setIsSaving(false);
  };
  return (
    <Sheet
      visible
      scroll
      title={initial ? 'Edit catalog' : 'Create catalog'}
      onClose={onClose}
      footer={
        <View style={styles.buttons}>
          <Button title="Cancel" variant="secondary" disabled={isSaving} onPress={onClose} style={styles.button} />
          <Button
            title={isSaving ? 'Saving…' : initial ? 'Save changes' : 'Save catalog'}
            disabled={!name.trim() || isSaving}
            onPress={() => void save()}
            style={styles.button}
          />
        </View>
      }
    >
      <View style={styles.fields}>
        <Hint>Product masters live on a catalog. Assign a catalog to an outlet under Outlets.</Hint>
        <TextField
          label="Catalog name *"
          placeholder="e.g. Main retail catalog"
          editable={!isSaving}
          value={name}
          onChangeText={setName}
        />
        <TextField
          label="Code (optional)"
          placeholder="e.g. RETAIL"
          autoCapitalize="characters"
          editable={!isSaving}
          value={code}
          onChangeText={setCode}
        />
        <CheckRow
          label="Set as default catalog"
          hint="Used when an outlet has no catalog assigned. First catalog is default automatically."
          checked={isDefault}
          disabled={isSaving}
          onChange={setIsDefault}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 16 },
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});
