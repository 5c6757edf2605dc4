/*
 * Draws the row of buttons for one van and passes each press on to the shared actions object,
 * holding no state of its own. Moving stock is offered to whoever sees the row; assigning,
 * unassigning and deleting need canManage.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import type { VanInventoryRow } from '@/services/stock/vans';
import type { VanActions } from './use-van-actions';
import { VanInventoryDeleteControls } from './VanInventoryDeleteControls';

interface BagActionsProps {
  row: VanInventoryRow;
  canManage: boolean;
  actions: VanActions;
}

/** What can be done with one van. */
export function BagActions({ row, canManage, actions }: BagActionsProps) {
  // The shared object names one busy van by id, so work on one van locks its own buttons and
  // leaves those of the other rows usable.
  const busy = actions.busyId === row.id;
  // Decides between "Assign" and "Reassign", and keeps "Unassign" disabled while there is nobody
  // to take off the van.
  const hasRep = Boolean(row.assigned_user_id);
  return (
    <View role="toolbar" aria-label="Van Inventory actions" style={styles.wrap}>
      <Button
        title="Transfer"
        size="sm"
        variant="outline"
        disabled={busy}
        onPress={() => actions.transfer(row, 'stock-up')}
      />
      <Button
        title="Return"
        accessibilityLabel="Return stock to the shop floor"
        size="sm"
        variant="outline"
        disabled={busy}
        onPress={() => actions.transfer(row, 'return')}
      />
      {canManage ? (
        <>
          <Button
            title={hasRep ? 'Reassign' : 'Assign'}
            size="sm"
            variant="ghost"
            disabled={busy}
            onPress={() => actions.openAssign(row)}
          />
          <Button
            title="Unassign"
            size="sm"
            variant="ghost"
            disabled={busy || !hasRep}
            onPress={() => actions.unassign(row)}
          />
          <VanInventoryDeleteControls row={row} deleting={busy} onConfirmDelete={() => actions.remove(row)} />
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 } });
