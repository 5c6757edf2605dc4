import { type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { Hint } from '@/components/kit/Words';

interface LibraryFormSheetProps {
  /** "catalog", "warehouse" or "supplier". */
  what: string;
  hint: string;
  isEdited: boolean;
  name: string;
  onClose(): void;
  /** The dialog closes once this succeeds, and stays when it fails. Whoever passes it tells why. */
  onSave(): Promise<unknown>;
  children: (isSaving: boolean) => ReactNode;
}

/** What the organisation's library is filled with: one thing with a name. */
export function LibraryFormSheet({ what, hint, isEdited, name, onClose, onSave, children }: LibraryFormSheetProps) {
  const [isSaving, setIsSaving] = useState(false);
  // A save that ends late closes only the opening in which it began.
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  const save = async () => {
    if (!name.trim() || isSaving) return;
    setIsSaving(true);
    try {
      await onSave();
      if (isOpen.current) onClose();
    } catch (error) {
      console.warn(`[LibraryForm] The ${what} was not saved`, error);
    }
    setIsSaving(false);
  };
  return (
    <Sheet
      visible
      scroll
      title={`${isEdited ? 'Edit' : 'Create'} ${what}`}
      onClose={onClose}
      footer={
        <View style={styles.buttons}>
          <Button title="Cancel" variant="secondary" disabled={isSaving} onPress={onClose} style={styles.button} />
          <Button
            title={isSaving ? 'Saving…' : isEdited ? 'Save changes' : `Save ${what}`}
            disabled={!name.trim() || isSaving}
            onPress={() => void save()}
            style={styles.button}
          />
        </View>
      }
    >
      <View style={styles.fields}>
        <Hint>{hint}</Hint>
        {children(isSaving)}
      </View>
    </Sheet>
  );
}

/** The trimmed text as it is sent: null takes away what was there, and nothing is left out. */
export const typedField = (text: string, before?: string | null): string | null | undefined =>
  text.trim() || (before ? null : undefined);

const styles = StyleSheet.create({
  fields: { gap: 16 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  button: { flex: 1 },
});
