/*
 * Shows a search sheet whose rows come from the caller's own lookup. The trimmed text goes to that
 * lookup, and a tapped row goes back to the caller. The sheet has no hidden state of its own: it
 * is open for as long as the caller renders it.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data';
import { Button, Sheet, TextField } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { Hint } from '@/components/kit/Words';

export interface Pick {
  id: string;
  name: string;
  detail?: string;
}

interface PickSheetProps {
  title: string;
  placeholder: string;
  /** What `find` depends on besides the text. */
  of: string;
  tables: readonly string[];
  find(text: string): Promise<Pick[]>;
  /**
   * Doesn't close the sheet. RouteTargets leaves it open to add several stops; ProductTargets
   * closes it after one product.
   */
  onPick(found: Pick): void;
  onClose(): void;
}

/** Finds one customer or product. */
export function PickSheet({ title, placeholder, of, tables, find, onPick, onClose }: PickSheetProps) {
  const [text, setText] = useState('');
  // The key stands for the lookup, so whatever else `find` depends on must show in `of`. Trimming
  // gives "ama" and "ama " one key.
  const found = useLocalData(`pick:${of}:${text.trim()}`, tables, () => find(text.trim()));
  return (
    <Sheet
      visible
      scroll
      title={title}
      onClose={onClose}
      footer={<Button variant="outline" title="Done" onPress={onClose} style={styles.done} />}
    >
      <TextField
        accessibilityLabel={placeholder}
        placeholder={placeholder}
        value={text}
        onChangeText={setText}
        autoCorrect={false}
        clearable
      />
      <View style={styles.rows}>
        {found.data?.length === 0 ? <Hint>Nothing found.</Hint> : null}
        {found.data?.map((one) => (
          <AvatarListRow
            key={one.id}
            variant="inset"
            compactHorizontal
            title={one.name}
            subtitle={one.detail}
            avatarSeed={one.id}
            onPress={() => onPick(one)}
          />
        ))}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ rows: { minHeight: 240, paddingTop: 8 }, done: { marginTop: 16 } });
