/*
 * Asks for the name of a shelf and saves it, as a new shelf or as a new name for the one given.
 * The trimmed name is checked against the other shelves before anything is written. Success closes
 * the sheet; a failure keeps it open with the typed text and a message.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { createCategory, type ShelfLabel, updateCategory } from '@/services/catalog/shelf-labels';

interface ShelfNameSheetProps {
  storeId: string;
  /** The one to rename; without it a new one is added at the end. */
  shelf?: ShelfLabel;
  shelves: readonly ShelfLabel[];
  onClose: () => void;
}

export function ShelfNameSheet({ storeId, shelf, shelves, onClose }: ShelfNameSheetProps) {
  const [typed, setTyped] = useState(shelf?.name ?? '');
  const [error, setError] = useState<string>();
  const [isSaving, setIsSaving] = useState(false);
  const name = typed.trim();

  const save = () => {
    if (isSaving || name === '') return;
    // The shelf itself is passed over, so "drinks" can be renamed to "Drinks". For a new shelf the
    // id is undefined and all are compared, without regard to case or outer spaces.
    if (shelves.some((other) => other.id !== shelf?.id && other.name.trim().toLowerCase() === name.toLowerCase())) {
      setError('Another shelf has this name.');
      return;
    }
    setIsSaving(true);
    // One past the highest number: 0, 1 and 4 give 5. A missing number counts as 0, and the -1
    // makes the first shelf 0, where Math.max of nothing would be -Infinity.
    const sortOrder = Math.max(-1, ...shelves.map((other) => other.sort_order ?? 0)) + 1;
    const saving = shelf
      ? updateCategory(shelf.id, changesSince(shelf, { name }))
      : createCategory({ storeId, name, sortOrder });
    // isSaving is cleared on failure alone. After success it stays set while the sheet closes,
    // which blocks a second save.
    saving.then(onClose, (failure) => {
      setError(messageOr(failure, 'The shelf could not be saved.'));
      setIsSaving(false);
    });
  };

  return (
    <Sheet visible title={shelf ? 'Rename shelf' : 'New shelf'} onClose={onClose} scroll>
      <View style={styles.form}>
        <TextField
          label="Shelf name"
          placeholder="Drinks"
          autoFocus
          value={typed}
          error={error}
          onChangeText={(text) => {
            // The error belongs to the text that was tried, so typing takes it away.
            setTyped(text);
            setError(undefined);
          }}
          onSubmitEditing={save}
        />
        <Button title="Save" fullWidth disabled={name === ''} loading={isSaving} onPress={save} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ form: { gap: 16 } });
