/*
 * Lists the columns in a sheet, each with a check row that mirrors visibleKeys. A press goes
 * straight to toggle and the caller holds the choice, so Done has nothing to save and just closes.
 */
import { Button, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';

interface ColumnPickerProps {
  columns: readonly { key: string; label: string }[];
  visibleKeys: readonly string[];
  toggle(key: string): void;
  onClose(): void;
}

export function ColumnPicker({ columns, visibleKeys, toggle, onClose }: ColumnPickerProps) {
  return (
    <Sheet
      visible
      scroll
      title="Columns"
      onClose={onClose}
      footer={<Button title="Done" onPress={onClose} style={{ marginTop: 12 }} />}
    >
      {columns.map(({ key, label }) => (
        <CheckRow key={key} label={label} checked={visibleKeys.includes(key)} onChange={() => toggle(key)} />
      ))}
    </Sheet>
  );
}
