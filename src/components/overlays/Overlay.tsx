import {
  type MouseEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { Animated, Modal, type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';
import { focusedElement, holdFocus } from '@/platform/screen/focus';
import { useKeyboardCover } from '@/platform/screen/keyboard-cover';
import { OwnLists } from '@/platform/screen/own-lists';
import { ScanField } from '@/platform/screen/scan-field';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { MOTION, ON_ANIMATION_THREAD } from '@/theme/interaction';
import { isSecondHalf } from '../base/last-press';
import { momentOf, Subject, withoutFigures } from '../base/use-meant-press';
import { LayerContext } from './layer-context';
import { useModalDismissControls } from './use-modal-dismiss-controls';

interface LayerProps {
  /** The control that has the focus at the start; without one the layer itself, so that nothing is pressed by chance. */
  firstFocus?: RefObject<View | null>;
  /** Arrow keys walk through the controls. */
  arrowKeys?: boolean;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export interface OverlayProps extends LayerProps {
  visible?: boolean;
  /** Back, Escape, or whatever else the person uses to leave. */
  onDismiss: () => void;
  /** Spoken when it opens. */
  label?: string;
  closeOnBrowserBack?: boolean;
  /** It may open while the session is locked: a question that the lock itself asks. Any other waits. */
  overLock?: boolean;
}

/** The layer under every sheet, dialog and menu: above everything, closed from outside, and keeping the focus inside. */
export function Overlay({
  visible: isWanted = true,
  onDismiss,
  label,
  closeOnBrowserBack,
  overLock = false,
  ...layer
}: OverlayProps) {
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const [isMounted, setIsMounted] = useState(false);
  const visible = isWanted && (isMounted || overLock || !isLocked);
  useModalDismissControls({ visible, onDismiss, closeOnBrowserBack });
  if (visible && !isMounted) setIsMounted(true);
  // Browsers stack these in the order in which they were mounted: the latest to open must be the latest there.
  if (!isMounted) return null;
  const onRequestClose = () => {
    if (visible) onDismiss();
  };
  return (
    // The platform's own fade tells screen readers of the dialog only once it has ended.
    <Modal transparent statusBarTranslucent visible={isMounted} onRequestClose={onRequestClose} aria-label={label}>
      <ScanField />
      <OwnLists>
        {/* One question, or one step, may follow another in the same sheet and have the same buttons. */}
        <Subject value={label && withoutFigures(label)}>
          <Layer {...layer} visible={visible} onHidden={() => setIsMounted(false)} />
        </Subject>
      </OwnLists>
    </Modal>
  );
}

/** The focus stays in the field that the first half of a double tap has opened, and the second marks no word. */
const KEEPS_FOCUS = {
  onMouseDown(event: MouseEvent) {
    const isInField = event.target instanceof Element && event.target.closest('input, textarea');
    if (!isInField && isSecondHalf(momentOf(event))) event.preventDefault();
  },
};

/** While it fades away the focus is still on its button: a second Enter would confirm a second time. */
const TAKES_NO_KEYS = {
  onKeyDownCapture: (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
  },
};

function Layer({
  visible,
  onHidden,
  firstFocus,
  arrowKeys,
  style,
  children,
}: LayerProps & { visible: boolean; onHidden: () => void }) {
  const layer = useRef<View>(null);
  // Asked before anything inside is mounted: a field may take the focus on its own.
  const [from] = useState(focusedElement);
  useEffect(
    () => holdFocus({ within: layer.current, first: firstFocus?.current, from, arrowKeys }),
    [firstFocus, from, arrowKeys],
  );

  const keyboard = useKeyboardCover();
  const [opacity] = useState(() => new Animated.Value(0));
  const hasFaded = useEffectEvent(onHidden);
  useEffect(() => {
    const fade = Animated.timing(opacity, {
      toValue: visible ? 1 : 0,
      duration: MOTION.fade,
      useNativeDriver: ON_ANIMATION_THREAD,
    });
    fade.start(({ finished }) => {
      if (finished && !visible) hasFaded();
    });
    return () => fade.stop();
  }, [visible, opacity]);

  return (
    <Animated.View
      {...(visible ? KEEPS_FOCUS : TAKES_NO_KEYS)}
      ref={layer}
      tabIndex={-1}
      style={[
        styles.layer,
        style,
        visible ? null : styles.closing,
        // The backdrop goes on beneath it.
        keyboard > 0 && { paddingBottom: keyboard },
        { opacity },
      ]}
    >
      <LayerContext value={layer}>{children}</LayerContext>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  layer: { flex: 1, outlineWidth: 0 },
  closing: { pointerEvents: 'box-only' },
});
