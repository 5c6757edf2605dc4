import { type ReactNode, use, useEffect, useEffectEvent, useState } from 'react';
import { useIsInFront } from '../data/in-front';
import { LayerContext } from '../overlays/layer-context';
import { useModalDismissControls } from '../overlays/use-modal-dismiss-controls';
import { InMenuContext } from './frame-menu';
import { InnerPageContext, leavePage, openInnerPage, stepBack } from './safe-back';

interface PageWithinProps {
  /** Undefined while the outer page itself is drawn, for what must not be built anew between the two. */
  onClose: (() => void) | undefined;
  children: ReactNode;
}

/**
 * Around a page that is drawn in another's place, without an address of its own. Its arrow shows although the menu leads to
 * the address, and that arrow, the device's and the browser's Back close it. What was typed in it is asked for first.
 */
export function PageWithin({ onClose, children }: PageWithinProps) {
  const outer = use(InnerPageContext);
  const isInMenu = use(InMenuContext);
  const [page] = useState(() => ({}));
  const isOpen = onClose !== undefined;
  const close = useEffectEvent(() => leavePage(() => onClose?.(), page));
  const isHeld = useIsInFront() && isOpen;
  useEffect(() => (isHeld ? openInnerPage(() => close()) : undefined), [isHeld]);
  const isPage = use(LayerContext) === null;
  useModalDismissControls({ visible: isHeld, onDismiss: stepBack, closeOnEscape: false, isPage });
  const inner = { path: [...outer.path, page], close: () => leavePage(() => onClose?.(), page) };
  return (
    <InnerPageContext value={isOpen ? inner : outer}>
      <InMenuContext value={isInMenu && !isOpen}>{children}</InMenuContext>
    </InnerPageContext>
  );
}
