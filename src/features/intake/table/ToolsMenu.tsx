/*
 * Builds one menu from three groups: further sources, the choice of name style, and actions on the
 * whole draft. The items are made anew at each render, so the checkmark follows the draft's
 * nameStyle. The menu supplies the button's ref and press handler, and both are disabled together.
 */
import { AnchoredMenu, type AnchoredMenuItem } from '@/components/kit';
import { NAME_STYLES } from '@/lib/intake/name-styles';
import type { IntakeDraftState } from '@/services/catalog/intake/draft-state';
import { WorkbenchButton } from '../kit';
import { useWorkbench } from '../workbench';
import type { Source } from './sources';

interface ToolsMenuProps {
  draft: IntakeDraftState;
  /** Further ways to bring products in. */
  sources: readonly Source[];
  disabled: boolean;
  onChangeCatalog: () => void;
}

/** What is done now and then to the draft as a whole. */
export function ToolsMenu({ draft, sources, disabled, onChangeCatalog }: ToolsMenuProps) {
  const workbench = useWorkbench();
  const { nameStyle } = draft;
  // The first separator goes in only after sources; without them the menu would open with a line
  // above nothing.
  const rule = (key: string): AnchoredMenuItem => ({ key, label: '', type: 'separator' });
  const items: AnchoredMenuItem[] = [
    ...sources.map(({ key, short, icon, start }) => ({ key, label: short, icon, onPress: start })),
    ...(sources.length ? [rule('names')] : []),
    ...NAME_STYLES.map(({ value, label }) => ({
      key: value,
      label: `Names: ${label}`,
      icon: value === nameStyle ? ('checkmark' as const) : undefined,
      // Picking a style changes the draft through the workbench; the mark moves once the new draft
      // comes in as a prop.
      onPress: () => workbench.setNameStyle(value),
    })),
    rule('clear'),
    { key: 'template', label: 'Download template', onPress: () => void workbench.downloadTemplate() },
    { key: 'catalog', label: 'Another catalog or outlet', onPress: onChangeCatalog },
    { key: 'clear', label: 'Clear draft', onPress: workbench.clearDraft },
  ];
  return (
    <AnchoredMenu items={items} disabled={disabled} scrollable>
      {({ triggerRef, onPress }) => (
        <WorkbenchButton ref={triggerRef} variant="secondary" title="Tools" disabled={disabled} onPress={onPress} />
      )}
    </AnchoredMenu>
  );
}
