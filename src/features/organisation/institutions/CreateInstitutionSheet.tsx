/*
 * Draws the form for a new institution's name and slug and holds no state of its own. Each
 * keystroke builds a whole new draft and hands it to the parent through onChange, and the fields
 * show whatever draft comes back. The keyboard's submit and the button both call the same
 * onCreate, and empty values are not checked on the way.
 */
import { StyleSheet, View } from 'react-native';
import { Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { slugifyMediaName } from '@/lib/catalog/media-names';

export interface NewInstitution {
  name: string;
  slug: string;
  /** Until then it follows the name. */
  isSlugTyped: boolean;
}

export const EMPTY_INSTITUTION: NewInstitution = { name: '', slug: '', isSlugTyped: false };

interface CreateInstitutionSheetProps {
  draft: NewInstitution;
  onChange(draft: NewInstitution): void;
  isCreating: boolean;
  onCreate(): void;
  onClose(): void;
}

export function CreateInstitutionSheet(props: CreateInstitutionSheetProps) {
  const { draft, onChange, isCreating, onCreate, onClose } = props;
  // Typing a name rewrites the slug on each keystroke until the slug field itself is edited; from
  // then on only the name changes. Clearing the slug field counts as an edit too, so the slug then
  // stays empty. A name of only spaces trims to nothing, which skips slugifyMediaName and leaves
  // the slug empty.
  const named = (name: string): NewInstitution => ({
    ...draft,
    name,
    slug: draft.isSlugTyped ? draft.slug : name.trim() && slugifyMediaName(name),
  });
  return (
    <Sheet visible scroll title="New Institution" onClose={onClose}>
      <View style={styles.fields}>
        <TextField
          autoFocus
          label="Institution Name"
          placeholder="e.g. North Campus Hospital"
          autoCapitalize="words"
          value={draft.name}
          onChangeText={(name) => onChange(named(name))}
          onSubmitEditing={onCreate}
        />
        <View style={styles.slug}>
          <TextField
            label="Institution ID (Slug)"
            placeholder="e.g. north-campus-hospital"
            autoCapitalize="none"
            autoCorrect={false}
            value={draft.slug}
            onChangeText={(slug) => onChange({ ...draft, slug, isSlugTyped: true })}
            onSubmitEditing={onCreate}
          />
          <Hint>Unique identifier for your institution URL.</Hint>
        </View>
      </View>
      <SheetActions title="Create Institution" loading={isCreating} onPress={onCreate} onCancel={onClose} />
    </Sheet>
  );
}

const styles = StyleSheet.create({ fields: { gap: 16 }, slug: { gap: 6 } });
