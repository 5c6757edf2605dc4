import { use, useEffect, useEffectEvent } from 'react';
import { holdPage } from '@/stores/typed-work';
import { useIsInFront } from '../data/in-front';
import { confirm } from '../overlays/alerts';
import { LayerContext } from '../overlays/layer-context';
import { useModalDismissControls } from '../overlays/use-modal-dismiss-controls';
import { InnerPageContext, stepBack } from './safe-back';

interface LeaveQuestion {
  isAsked: boolean;
  /** What would be lost, as a sentence. */
  message: string;
  /** Takes back what would be lost. */
  drop?: () => void;
}

export const askToDrop = (message: string): Promise<boolean> =>
  confirm('Leave without saving?', message, {
    confirmText: 'Drop changes',
    cancelText: 'Stay',
    destructive: true,
  });

/** Asks before typed work is left by a menu, by its page's own Back, or by the device's or the browser's. */
export function useLeaveQuestion({ isAsked, message, drop }: LeaveQuestion): void {
  const { path } = use(InnerPageContext);
  const isHeld = useIsInFront() && isAsked;
  const read = useEffectEvent(() => message);
  const takeBack = useEffectEvent(() => drop?.());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page stays where it is drawn
  useEffect(
    () => (isHeld ? holdPage({ ask: askToDrop, message: () => read(), drop: () => takeBack(), path }) : undefined),
    [isHeld],
  );
  const isPage = use(LayerContext) === null;
  useModalDismissControls({ visible: isHeld, onDismiss: stepBack, closeOnEscape: false, isPage });
}
