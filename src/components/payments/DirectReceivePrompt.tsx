import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useIsInFront } from '@/components/data/in-front';
import { useModalDismissControls } from '@/components/overlays/use-modal-dismiss-controls';
import { socketEventConfirmsMomoPayment } from '@/lib/payments/momo-status';
import { isRecord } from '@/lib/values/guards';
import type { DirectReceiveSale } from '@/services/sales/online-payments';
import {
  WalletPrompt,
  type WalletPromptHost,
  type WalletPromptStage,
} from '@/services/sales/online-payments/wallet-prompt';
import { socketService } from '@/services/sync/realtime/socket-service';
import { askPerson } from './ask-person';
import { MomoChargeStage } from './MomoChargeStage';
import { MomoNumberEntry } from './MomoNumberEntry';

export interface DirectReceivePromptProps extends DirectReceiveSale, Omit<WalletPromptHost, 'sale' | 'ask'> {
  currency?: string;
  customerPhone?: string | null;
  isNamedCustomer?: boolean;
  compact?: boolean;
  /** For a host that gives the prompt its whole room once the number is entered. */
  onStageChange?(stage: WalletPromptStage): void;
}

/** Takes mobile money by a prompt on the customer's phone: number, registered name, prompt, answer. */
export function DirectReceivePrompt(props: DirectReceivePromptProps) {
  const {
    onPaid,
    onCancel,
    onAttemptCreated,
    onStageChange,
    currency,
    customerPhone,
    isNamedCustomer,
    compact,
    ...sale
  } = props;
  const host = { sale, onPaid, onCancel, onAttemptCreated, ask: sale.cart ? undefined : askPerson };
  const [prompt] = useState(() => new WalletPrompt(host, (isNamedCustomer && customerPhone) || ''));
  const state = useStore(prompt.state);
  const { stage, charge } = state;

  useEffect(() => prompt.follow(host));
  useEffect(() => prompt.show(), [prompt]);
  const tellStage = useEffectEvent((reached: WalletPromptStage) => onStageChange?.(reached));
  useEffect(() => tellStage(stage), [stage]);
  useModalDismissControls({ visible: useIsInFront(), onDismiss: () => void prompt.leave(), closeOnBrowserBack: false });

  // The event only hastens the next check: a payment counts when the server has answered for its reference.
  useEffect(() => {
    if (stage !== 'waiting' || !charge) return;
    const listener = (event: unknown) => {
      if (isRecord(event) && socketEventConfirmsMomoPayment(event, charge)) void prompt.check();
    };
    socketService.on('sale:update', listener);
    return () => void socketService.off('sale:update', listener);
  }, [prompt, stage, charge]);

  const shown = { prompt, state, amountCents: sale.amountCents, currency, compact };
  return stage === 'form' ? <MomoNumberEntry {...shown} /> : <MomoChargeStage {...shown} />;
}
