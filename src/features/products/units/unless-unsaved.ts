import { showAlert } from '@/components/overlays/alerts';
import type { UnitsEditorHandle } from './use-units-form';

export const UNSAVED_UNITS = 'You have unsaved unit or price edits.';

/** Goes on within the page, after asking when that would drop edits. */
export function unlessUnsaved(editor: UnitsEditorHandle | null, leave: () => void): void {
  if (!editor?.hasUnsavedChanges()) {
    leave();
    return;
  }
  showAlert('Unsaved changes', `${UNSAVED_UNITS} Leave without saving?`, [
    { text: 'Stay', style: 'cancel' },
    { text: 'Leave', style: 'destructive', onPress: leave },
  ]);
}
