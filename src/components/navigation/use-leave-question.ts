import { useEffect, useEffectEvent } from 'react';
import { useIsInFront } from '../data/in-front';
import { useModalDismissControls } from '../overlays/use-modal-dismiss-controls';
import { holdPage, safeGoBack } from './safe-back';

interface LeaveQuestion {
  isAsked: boolean;
  ask: () => Promise<boolean>;
  /** Takes back what would be lost. */
  drop: () => void;
}

/** Asks before the page is left by a menu, by its own Back, or by the device's or the browser's. */
export function useLeaveQuestion({ isAsked, ask, drop }: LeaveQuestion): void {
  const isHeld = useIsInFront() && isAsked;
  const askOnce = useEffectEvent(async () => {
    const isSure = await ask();
    if (isSure) drop();
    return isSure;
  });
  useEffect(() => (isHeld ? holdPage(() => askOnce()) : undefined), [isHeld]);
  useModalDismissControls({ visible: isHeld, onDismiss: safeGoBack, closeOnEscape: false });
}
