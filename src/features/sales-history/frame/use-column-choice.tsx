import { useState } from 'react';
import type { AnchoredMenuItem } from '@/components/kit';
import { ColumnPicker } from '@/components/report/frame/ColumnPicker';
import { useStoredColumnKeys } from '@/components/report/frame/use-preferences';

/** The columns of a table and of its export, chosen from the export menu. */
export function useColumnChoice<Key extends string>(
  storageKey: string,
  columns: Readonly<Record<Key, { header: string }>>,
  defaults: readonly Key[],
) {
  const [isOpen, setIsOpen] = useState(false);
  const all = Object.keys(columns).filter((key): key is Key => key in columns);
  const choice = useStoredColumnKeys(storageKey, all, defaults);
  const menuItem: AnchoredMenuItem = {
    key: 'columns',
    label: 'Choose columns',
    icon: 'grid-outline',
    onPress: () => setIsOpen(true),
  };
  const sheet = isOpen ? (
    <ColumnPicker
      columns={all.map((key) => ({ key, label: columns[key].header }))}
      {...choice}
      onClose={() => setIsOpen(false)}
    />
  ) : null;
  return { keys: all.filter((key) => choice.visibleKeys.includes(key)), menuItem, sheet };
}
