import { AnchoredMenu, type AnchoredMenuItem } from '@/components/kit';
import { NAME_STYLES } from '@/lib/intake/name-styles';
import { countPriceBasisEligibleRows } from '@/lib/intake/price-basis';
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
  const { nameStyle, rows } = draft;
  const hasPacks = countPriceBasisEligibleRows(rows) > 0;
  const rule = (key: string): AnchoredMenuItem => ({ key, label: '', type: 'separator' });
  const basis = (kind: 'cost' | 'price', unit: 'single' | 'outer'): AnchoredMenuItem => ({
    key: `${kind}-${unit}`,
    label: `${kind === 'cost' ? 'Costs' : 'Prices'} are for ${unit === 'single' ? 'one item' : 'the whole pack'}`,
    onPress: () => workbench.batchBasis(kind, unit),
  });
  const items: AnchoredMenuItem[] = [
    ...sources.map(({ key, short, icon, start }) => ({ key, label: short, icon, onPress: start })),
    ...(sources.length ? [rule('names')] : []),
    ...NAME_STYLES.map(({ value, label }) => ({
      key: value,
      label: `Names: ${label}`,
      icon: value === nameStyle ? ('checkmark' as const) : undefined,
      onPress: () => workbench.setNameStyle(value),
    })),
    ...(hasPacks
      ? [
          rule('prices'),
          basis('cost', 'outer'),
          basis('cost', 'single'),
          basis('price', 'outer'),
          basis('price', 'single'),
        ]
      : []),
    rule('clear'),
    { key: 'template', label: 'Download template', onPress: () => void workbench.downloadTemplate() },
    { key: 'catalog', label: 'Another catalog', onPress: onChangeCatalog },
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
