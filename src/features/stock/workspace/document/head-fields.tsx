import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useIsInFront } from '@/components/data';
import { Button } from '@/components/kit';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { useNewSupplier } from '../../suppliers/use-new-supplier';
import { Field } from '../Field';
import { supplierOptions } from '../pickers/options';
import { SearchableSelect } from '../pickers/SearchableSelect';
import { useStockloom } from '../StockloomProvider';
import { useStockloomStyles } from '../styles';

/** What holds for the whole document stands above its lines. */
export function HeadFields({ children }: { children: ReactNode }) {
  const shared = useStockloomStyles();
  return <View style={[shared.card, styles.fields]}>{children}</View>;
}

interface HeadFieldProps {
  /** Left out where the control has a label of its own. */
  label?: string;
  /** With less room than this the field gets a row to itself. */
  minWidth?: number | 'row';
  children: ReactNode;
}

export function HeadField({ label, minWidth = 220, children }: HeadFieldProps) {
  const enlargement = useTextEnlargement();
  const flexBasis = minWidth === 'row' ? '100%' : minWidth * enlargement;
  return (
    <Field label={label} style={[styles.field, { flexBasis }]}>
      {children}
    </Field>
  );
}

export function SupplierField({ value, onChange }: { value: string; onChange(supplierId: string): void }) {
  const { suppliers, supplierReading, reload } = useStockloom();
  const newSupplier = useNewSupplier();
  const isInFront = useIsInFront();
  const [known, setKnown] = useState<typeof suppliers | null>(null);
  const goOn = useEffectEvent(() => {
    if (!known || !isInFront || suppliers === known) return;
    const added = suppliers.find(({ id }) => known.every((one) => one.id !== id));
    // Whoever added none keeps theirs, also when a colleague adds one later.
    setKnown(null);
    if (added) onChange(added.id);
  });
  // Whoever comes back from adding one goes on with it, once the suppliers are read again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reading is a new list
  useEffect(goOn, [suppliers]);
  if (supplierReading === 'failed')
    return (
      <HeadField label="Supplier">
        <Button variant="outline" title="Suppliers didn’t load. Try again" onPress={() => void reload()} />
      </HeadField>
    );
  const add = supplierReading === 'ready' && newSupplier && (
    <Button
      variant={suppliers.length === 0 ? 'outline' : 'ghost'}
      title="New supplier"
      onPress={() => {
        setKnown(suppliers);
        newSupplier();
      }}
    />
  );
  if (add && suppliers.length === 0) return <HeadField label="Supplier">{add}</HeadField>;
  return (
    <HeadField label="Supplier">
      <SearchableSelect
        accessibilityLabel="Supplier"
        placeholder="Select supplier"
        searchPlaceholder="Search supplier"
        emptyText={supplierReading === 'loading' ? 'Loading…' : 'No suppliers assigned to this outlet'}
        value={value}
        options={supplierOptions(suppliers)}
        onChange={onChange}
      />
      {add}
    </HeadField>
  );
}

const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap' },
  field: { flexGrow: 1, flexShrink: 1 },
});
