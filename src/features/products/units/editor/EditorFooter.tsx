/*
 * Draws the bar at the foot of a units form, with the status on one side and the buttons on the
 * other. It keeps no state: whether a save is running and whether something is unsaved come in as
 * props, and wording, loading mark and disabled state follow from them.
 */
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { Button, FORM_SCREEN_WIDE_MAX_WIDTH } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';

/** Up to this width the buttons stand below the status. */
const UOM_NARROW_MAX = 599;

interface EditorFooterProps {
  isSaving: boolean;
  isChanged: boolean;
  saveLabel?: string;
  onSave(): void;
  /**
   * Without it no cancel button is drawn and the save button stands alone.
   */
  onCancel?(): void;
  /** Leads away in place of "Cancel" while nothing is unsaved. */
  doneLabel?: string;
}

export function EditorFooter(props: EditorFooterProps) {
  const { isSaving, isChanged, saveLabel = 'Save units', onSave, onCancel, doneLabel = 'Cancel' } = props;
  const colors = useThemeColor();
  // Taken from the window, not from the bar, and worked out again on a resize: 599 still counts as
  // narrow, 600 does not.
  const isNarrow = useWindowDimensions().width <= UOM_NARROW_MAX;
  const settled = isChanged ? 'Unsaved changes' : 'All changes saved';
  // On a wide window this is false, which React Native skips in a style, so the buttons keep their
  // own width.
  const share = isNarrow && layout.fill;
  return (
    <View style={[styles.bar, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
      <View style={[styles.column, isNarrow ? layout.tight : layout.row]}>
        <View role="status" style={!isNarrow && layout.fill}>
          <Strong>{isSaving ? 'Saving changes…' : settled}</Strong>
          <Hint>Save when you’re ready.</Hint>
        </View>
        <View style={layout.row}>
          {onCancel ? (
            <Button
              variant="secondary"
              title={isChanged ? 'Cancel' : doneLabel}
              disabled={isSaving}
              onPress={onCancel}
              style={share}
            />
          ) : null}
          <Button title={saveLabel} loading={isSaving} onPress={onSave} style={share} />
        </View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { paddingHorizontal: 16, paddingVertical: 12, borderTopWidth: 1 },
  column: { width: '100%', maxWidth: FORM_SCREEN_WIDE_MAX_WIDTH, alignSelf: 'center' },
});
