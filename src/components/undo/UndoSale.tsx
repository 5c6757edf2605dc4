/*
 * Reads one sale together with the person acting on it, shows a loading sheet meanwhile and hands
 * the result to the wizard as its fixed copy. The read waits for the permissions, because the role
 * and the right to refund go into it. Setting `input` back to null is the restart: the sheet
 * returns and a new read begins. A read that fails or yields nothing ends in a warning and closes.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Sheet } from '@/components/kit';
import { showWarningToast } from '@/components/overlays/toast';
import type { UndoOptionId, UndoSaleInput } from '@/lib/sales/undo/sale';
import { loadUndoSaleScreenInput } from '@/services/sales/undo';
import { refreshCustomerDebtsBeforePayment, staleBalanceNote } from '@/services/sync/pre-payment-refresh';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { readShiftStart } from './shift';
import { UndoSaleWizard } from './UndoSaleWizard';

interface UndoSaleProps {
  /** Null shows nothing. */
  saleId: string | null;
  storeId: string;
  currencyCode?: string | null;
  begunWith?: UndoOptionId;
  onClose(): void;
  onTimeline?(saleId: string): void;
}

/** Loads a sale and leads through undoing it. No answer carries over from one sale to the next. */
export function UndoSale({ saleId, ...rest }: UndoSaleProps) {
  // The key does this: another id mounts a new OpenUndo, and the state below it starts afresh.
  return saleId ? <OpenUndo key={saleId} saleId={saleId} {...rest} /> : null;
}

/**
 * Goes with the read that opens or restarts the wizard. The wizard's own later read does without
 * it.
 */
const refreshDebts = async () => staleBalanceNote(await refreshCustomerDebtsBeforePayment());

/**
 * Turns a failure into null, so that it ends in `giveUp` just as an empty read does.
 */
function noteFailure(error: unknown): null {
  console.error('[undo] The sale could not be read:', error);
  return null;
}

function OpenUndo({
  saleId,
  storeId,
  currencyCode,
  begunWith,
  onClose,
  onTimeline,
}: UndoSaleProps & { saleId: string }) {
  const colors = useThemeColor();
  const user = useAuthStore((state) => state.user);
  const { gateRole: role, can, loading } = usePermission(storeId);
  const [input, setInput] = useState<UndoSaleInput | null>(null);

  // As an effect event it sees the latest user and permissions without being a dependency, so a
  // change in them does not read the sale again.
  const load = useEffectEvent(async () => {
    const name = [user?.first_name, user?.last_name].filter(Boolean).join(' ') || user?.username || null;
    const shiftStartedAt = user && (await readShiftStart(storeId, user.id));
    const actor = { role, name, userId: user?.id ?? null, canRefund: can('orders', 'refund'), shiftStartedAt };
    return loadUndoSaleScreenInput({ storeId, saleId, actor }, refreshDebts);
  });
  const giveUp = useEffectEvent(() => {
    showWarningToast('Could not open Undo sale');
    onClose();
  });
  const isWanted = !loading && !input;
  useEffect(() => {
    if (!isWanted) return;
    let isCurrent = true;
    // A read that ends after unmounting is dropped: it sets nothing, warns of nothing and does not
    // call `onClose`.
    void load()
      .catch(noteFailure)
      .then((loaded) => isCurrent && (loaded ? setInput(loaded) : giveUp()));
    return () => {
      isCurrent = false;
    };
  }, [isWanted]);

  if (!input) {
    return (
      <Sheet visible title="Loading order details..." onClose={onClose}>
        <ActivityIndicator size="large" color={colors.primary} />
      </Sheet>
    );
  }
  return (
    <UndoSaleWizard
      sale={input}
      storeId={storeId}
      currency={currencyCode || 'GHS'}
      begunWith={begunWith}
      onClose={onClose}
      onRestart={() => setInput(null)}
      onTimeline={onTimeline && (() => onTimeline(saleId))}
    />
  );
}
