import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useAttempt } from '@/components/data/use-attempt';
import { useVanUnsettledPrompt } from '@/components/field/use-van-unsettled-prompt';
import { EmptyState, Sheet, TextField } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { ChoiceChips } from '@/components/stock/ChoiceChips';
import { suggestedRepStockName } from '@/lib/stock/workspace/places';
import { listSalesReps } from '@/services/session/staff/sales-reps';
import { assignFieldStock, createFieldStock, type VanInventoryRow } from '@/services/stock/vans';
import { changeVan, holderOf } from './use-van-actions';

interface SheetProps {
  storeId: string;
  onClose(): void;
  onDone(): void;
}

const named = (name: string) => (name.trim() ? { name: name.trim() } : {});

export function CreateVanSheet({ storeId, onClose, onDone }: SheetProps) {
  const [name, setName] = useState('');
  const [busy, setBusy] = useState(false);
  const attempt = useAttempt();
  const create = (isConfirmed: boolean) => {
    setBusy(true);
    const van = { ...named(name), ...(isConfirmed && { confirm_in_use: true }) };
    return attempt((key) => createFieldStock(storeId, van, key)).finally(() => setBusy(false));
  };
  return (
    <Sheet
      visible
      scroll
      title="New Van Inventory"
      onClose={onClose}
      footer={
        <SheetActions title="Create" loading={busy} onPress={() => changeVan(create, { onDone })} onCancel={onClose} />
      }
    >
      <TextField
        label="Name (optional)"
        value={name}
        placeholder={suggestedRepStockName()}
        editable={!busy}
        onChangeText={setName}
      />
    </Sheet>
  );
}

export function AssignVanSheet({ storeId, row, onClose, onDone }: SheetProps & { row: VanInventoryRow }) {
  const reps = useServerData(`reps:${storeId}`, () => listSalesReps(storeId));
  const [repId, setRepId] = useState(row.assigned_user_id);
  const [name, setName] = useState('');
  const [busy, setBusy] = useState(false);
  const unsettled = useVanUnsettledPrompt(storeId, undefined, 'You can now reassign the van.');
  const onUnsettled = (error: unknown) => unsettled.prompt(error, holderOf(row), 'Could not reassign the van');
  const assign = (confirm_in_use: boolean) => {
    setBusy(true);
    const to = { user_id: repId ?? '', ...named(name), confirm_in_use };
    return assignFieldStock(storeId, row.id, to).finally(() => setBusy(false));
  };
  return (
    <Sheet
      visible
      scroll
      title={row.assigned_user_id ? 'Reassign Van Inventory' : 'Assign Van Inventory'}
      onClose={onClose}
      footer={
        <SheetActions
          title={row.assigned_user_id ? 'Reassign' : 'Assign'}
          loading={busy}
          disabled={!repId}
          onPress={() => changeVan(assign, { onDone, onUnsettled })}
          onCancel={onClose}
        />
      }
    >
      <Loaded from={reps} what="the sales reps">
        {(people) =>
          people.length === 0 ? (
            <EmptyState
              icon="people-outline"
              title="No sales reps yet"
              description="Give somebody on the team the job Sales Rep first."
            />
          ) : (
            <View style={styles.fields}>
              <ChoiceChips
                label="Sales rep"
                value={repId ?? undefined}
                options={people.map(({ userId, displayName }) => ({ value: userId, label: displayName }))}
                disabled={busy}
                onChange={setRepId}
              />
              <TextField
                label="New name (optional)"
                value={name}
                placeholder={row.name ?? suggestedRepStockName()}
                editable={!busy}
                onChangeText={setName}
              />
            </View>
          )
        }
      </Loaded>
      {unsettled.sheet}
    </Sheet>
  );
}

const styles = StyleSheet.create({ fields: { gap: 12 } });
