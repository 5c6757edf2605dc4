import { useEffect, useState } from 'react';
import { type AnchoredMenuItem, Sheet } from '@/components/kit';
import { toggled } from '@/lib/orders/report/filters';
import { keyValueStore } from '@/platform/key-value';
import { CheckRow } from './FilterSheet';

/** The columns of a table and of its export, kept on the device. One always stays. */
export function useColumnChoice<Key extends string>(
  storageKey: string,
  columns: Readonly<Record<Key, { header: string }>>,
  defaults: readonly Key[],
) {
  const [chosen, setChosen] = useState<readonly string[]>(defaults);
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => {
    keyValueStore.getItem(storageKey).then(
      (stored) => stored && setChosen(stored.split(',')),
      () => {},
    );
  }, [storageKey]);

  const all = Object.keys(columns).filter((key): key is Key => key in columns);
  const keys = all.filter((key) => chosen.includes(key));
  const toggle = (key: Key) => {
    const next = toggled(keys, key);
    if (next.length === 0) return;
    setChosen(next);
    keyValueStore.setItem(storageKey, next.join(',')).catch(() => {});
  };
  const menuItem: AnchoredMenuItem = {
    key: 'columns',
    label: 'Choose columns',
    icon: 'grid-outline',
    onPress: () => setIsOpen(true),
  };
  const sheet = isOpen ? (
    <Sheet visible scroll title="Columns" onClose={() => setIsOpen(false)}>
      {all.map((key) => (
        <CheckRow key={key} label={columns[key].header} checked={keys.includes(key)} onPress={() => toggle(key)} />
      ))}
    </Sheet>
  ) : null;
  return { keys, menuItem, sheet };
}
