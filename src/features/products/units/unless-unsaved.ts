import { showAlert } from '@/components/overlays/alerts';
import type { UnitsEditorHandle } from './use-units-form';

/** Leaves the editor, after asking when that would drop edits. */
export function unlessUnsaved(editor: UnitsEditorHandle | null, leave: () => void): void {
  if (!editor?.hasUnsavedChanges()) {
    leave();
    return;
  }
  showAlert('Unsaved changes', 'You have unsaved unit or price edits. Leave without saving?', [
    { text: 'Stay', style: 'cancel' },
    { text: 'Leave', style: 'destructive', onPress: leave },
  ]);
}
