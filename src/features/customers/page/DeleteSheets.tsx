/*
 * Holds two dialogs: one deletes a customer after a typed confirmation, the other sends a manager
 * a reason for deleting. Both keep their input and busy flag to themselves and report through
 * toasts. They differ after a failure: the delete sheet closes, while the recommendation stays
 * open with its text.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { RECOMMEND_DELETE_MIN_REASON } from '@/lib/customers/owner-book';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { customerService } from '@/services/customers';
import { recommendCustomerDelete } from '@/services/customers/delete-recommendations';
import { Line, layout } from '../parts';

const WORDS = ['DELETE', 'REMOVE', 'CONFIRM', 'ERASE'];

interface SheetProps {
  customerId: string;
  name: string;
  onClose(): void;
}

/** The word changes, so that nobody types it by habit. */
export function DeleteCustomerSheet({ customerId, name, onClose, onDeleted }: SheetProps & { onDeleted(): void }) {
  // Picked when the sheet mounts and kept while it is open, since a new word at each keystroke
  // could not be matched. A random 0.6 gives index 2, "CONFIRM".
  const [word] = useState(() => WORDS[Math.floor(Math.random() * WORDS.length)]);
  const [typed, setTyped] = useState('');
  const [isBusy, setIsBusy] = useState(false);

  // onDeleted runs before onClose and after a success alone; onClose follows either way. The busy
  // flag isn't reset, because the sheet is being closed.
  async function remove() {
    setIsBusy(true);
    try {
      await customerService.deleteCustomer(customerId);
      showSuccessToast('Customer deleted');
      onDeleted();
    } catch (error) {
      console.error('[CustomerDetailScreen] Error deleting customer:', error);
      showErrorToast(messageOr(error, 'Failed to delete customer'));
    }
    onClose();
  }

  // The match is exact, so small letters or a trailing space keep the button disabled.
  const footer = (
    <Button title="Delete customer" variant="danger" disabled={typed !== word} loading={isBusy} onPress={remove} />
  );
  return (
    <Sheet visible title={`Delete ${name}?`} onClose={onClose} closeOnBrowserBack={false} footer={footer}>
      <View style={layout.stack}>
        <Line>They leave the customer list on every device. Their past sales stay.</Line>
        <TextField
          label={`Type ${word} to delete`}
          placeholder={word}
          value={typed}
          onChangeText={setTyped}
          autoCapitalize="characters"
          autoCorrect={false}
        />
      </View>
    </Sheet>
  );
}

export function RecommendDeleteSheet({ storeId, customerId, name, onClose }: SheetProps & { storeId: string }) {
  const [reason, setReason] = useState('');
  const [isBusy, setIsBusy] = useState(false);

  async function send() {
    // Asked before the button turns busy, so being offline costs a toast and leaves the sheet as
    // it was.
    if (!(await isOnline())) return showErrorToast('Connect to send a delete recommendation.');
    setIsBusy(true);
    try {
      await recommendCustomerDelete({ storeId, customerId, reason });
      showSuccessToast('Recommended for delete');
      onClose();
    } catch (error) {
      console.error('[CustomerDetailScreen] Error recommending delete:', error);
      showErrorToast(messageOr(error, 'Failed to recommend delete'));
    }
    // Also reached after a failure, which frees the button for another try with the same reason.
    setIsBusy(false);
  }

  // Spaces at either end don't count towards the minimum length, though the reason is sent as
  // typed.
  const isReady = reason.trim().length >= RECOMMEND_DELETE_MIN_REASON;
  const footer = <Button title="Send to a manager" disabled={!isReady} loading={isBusy} onPress={send} />;
  return (
    <Sheet visible title="Recommend delete" onClose={onClose} footer={footer}>
      <View style={layout.stack}>
        <Line>{`${name} stays in your book until a manager has decided.`}</Line>
        <TextField
          label="Reason"
          placeholder="The shop has closed"
          value={reason}
          onChangeText={setReason}
          multiline
          autoFocus
        />
      </View>
    </Sheet>
  );
}
