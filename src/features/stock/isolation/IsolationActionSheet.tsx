import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAttempt } from '@/components/data/use-attempt';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Button, Sheet, TextField } from '@/components/kit';
import { showError, showInfo } from '@/components/overlays/alerts';
import { FigureRow } from '@/components/payments/FigureRow';
import { Note } from '@/components/payments/Note';
import { usePlace } from '@/components/place';
import { ChoiceChips } from '@/components/stock/ChoiceChips';
import { formatObservedQuantity } from '@/lib/quantities/base';
import { typedWeight } from '@/lib/quantities/typed-weight';
import { messageOr } from '@/lib/values/error-message';
import { type IsolationBalanceRow, releaseIsolationStock, writeOffIsolationStock } from '@/services/stock/isolation';
import {
  ISOLATION_RELEASE_LABEL,
  ISOLATION_WRITE_OFF_LABEL,
  isolatedBaseQuantity,
  isolatedUnits,
  isolationQtyError,
  isolationUnitsLabel,
  parseIsolationQty,
} from './isolation-labels';

export type IsolationActionKind = 'write_off' | 'release';

const REASONS = [
  { value: 'damage', label: 'Damaged' },
  { value: 'expiry', label: 'Expired' },
  { value: 'loss', label: 'Lost' },
];

interface IsolationActionSheetProps {
  storeId: string;
  row: IsolationBalanceRow;
  kind: IsolationActionKind;
  /** The server was asked. Also after a failure: its answer may have been all that was lost. */
  onAsked: () => void;
  onClose: () => void;
}

export function IsolationActionSheet({ storeId, row, kind, onAsked, onClose }: IsolationActionSheetProps) {
  const { currencyCode } = usePlace();
  const [typed, setTyped] = useState(() => formatObservedQuantity(isolatedUnits(row)));
  const [reasonType, setReasonType] = useState('damage');
  const [notes, setNotes] = useState('');
  const [busy, run] = useOneAtATime();
  const attempt = useAttempt();
  const isWriteOff = kind === 'write_off';
  const label = isWriteOff ? ISOLATION_WRITE_OFF_LABEL : ISOLATION_RELEASE_LABEL;

  const send = async (quantity: number, idempotency_key: string) => {
    const goods = {
      product_id: row.product_id,
      quantity_base: isolatedBaseQuantity(quantity, row),
      notes: notes.trim() || undefined,
      idempotency_key,
    };
    if (isWriteOff) {
      await writeOffIsolationStock(storeId, { ...goods, reason_type: reasonType });
      showInfo('Success', `Successfully written off ${quantity} unit(s) as ${reasonType}.`);
    } else {
      await releaseIsolationStock(storeId, goods);
      showInfo('Success', `Successfully released ${quantity} unit(s) to floor stock.`);
    }
  };

  const confirm = async () => {
    const quantity = parseIsolationQty(typed);
    const problem = isolationQtyError(quantity, isolatedUnits(row));
    if (problem) return showError(problem.startsWith('Cannot') ? 'Quantity Exceeded' : 'Invalid Quantity', problem);
    await attempt((key) => send(quantity, key)).then(onClose, (error: unknown) => {
      console.warn('[InventoryIsolationScreen] Action failed', error);
      showError('Error', messageOr(error, 'Failed to process isolation depot action'));
    });
    onAsked();
  };

  return (
    <Sheet visible scroll title={row.product_name} onClose={onClose}>
      <View style={styles.fields}>
        <FigureRow isMain label="In isolation" figure={isolationUnitsLabel(isolatedUnits(row))} />
        <Note>
          {isWriteOff ? 'What is written off leaves your stock for good.' : 'What is released can be sold again.'}
        </Note>
        <TextField
          label="Quantity"
          value={typed}
          keyboardType="decimal-pad"
          editable={!busy}
          onChangeText={(text) => setTyped(row.takesParts ? typedWeight(text, currencyCode) : text)}
        />
        {isWriteOff ? (
          <ChoiceChips label="Reason" value={reasonType} options={REASONS} disabled={busy} onChange={setReasonType} />
        ) : null}
        <TextField label="Notes (optional)" value={notes} editable={!busy} onChangeText={setNotes} />
        <View style={styles.buttons}>
          <Button title="Cancel" variant="outline" disabled={busy} onPress={onClose} style={styles.button} />
          <Button
            title={label}
            variant={isWriteOff ? 'danger' : 'primary'}
            loading={busy}
            onPress={() => run(confirm)}
            style={styles.button}
          />
        </View>
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 12, marginTop: 4 },
  button: { flexGrow: 1 },
});
