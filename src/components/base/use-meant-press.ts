import {
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type Ref,
  type RefObject,
  use,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import { type GestureResponderEvent, Platform, type View } from 'react-native';
import { type Frame, nextFrame, noteGone, notePress, whyRefused } from './last-press';
import { type Control, type Ground, isNear, isSame, type Press } from './press-rule';

/**
 * What the controls inside are about, where their names don't tell: the product that a list has given to the row, the step
 * of a wizard whose button is always "Continue". With another one they are others.
 */
export const Subject = createContext<unknown>(undefined);

/** For a tile, whose name, "+" and figure come and go under a thumb that taps on: all are the tile, and as old. */
export const PressedAsOne = createContext<RefObject<Frame> | null>(null);

/** Around what may be pressed sooner than all else. */
export const PressGround = createContext<Ground>(null);

/** A browser tells of a finger, a mouse and a pen alike; a device of the finger that it gives to this control. */
const DOWN = Platform.OS === 'web' ? 'onPointerDown' : 'onPressIn';

interface PlatformEvent {
  nativeEvent?: {
    /** A browser's and a device's name for it. */
    timeStamp?: number;
    timestamp?: number;
    pageX?: number;
    pageY?: number;
    pointerId?: number;
    detail?: unknown;
  };
}

export function momentOf({ nativeEvent = {} }: PlatformEvent): Pick<Press, 'at' | 'place'> {
  const { timeStamp = 0, timestamp = timeStamp, pageX: x, pageY: y } = nativeEvent;
  return { at: timestamp, place: x === undefined || y === undefined ? null : { x, y } };
}

/** Those that have begun, the newest first: a busy phone tells of the next touch before it tells how this one ended. */
let begun: (Press & { pointerId: number })[] = [];
const KEYBOARD = -1;
/** A phone that lags for seconds has dozens under way. Those that end on nothing would stay for good. */
const KEPT_MS = 60_000;
const LONGEST_TAP_MS = 1000;

function begin({ nativeEvent }: PlatformEvent, press: Press): void {
  // Of controls within each other, the innermost is pressed.
  if (begun[0]?.at === press.at) return;
  // A key that is held tells of itself again and again, and ends once.
  const kept = begun.filter(({ at, place }) => press.at - at < KEPT_MS && (place || press.place));
  begun = [{ ...press, pointerId: nativeEvent?.pointerId ?? KEYBOARD }, ...kept];
}

/** Says whether the press counts that ends on this control. */
function end(event: PlatformEvent, control: Control, view: unknown): boolean {
  const { pointerId, pageX, detail } = event.nativeEvent ?? {};
  const ended = momentOf(event);
  const isTap = ({ at, place }: Press) =>
    at <= ended.at && ended.at - at < LONGEST_TAP_MS && isNear(place, ended.place);
  // Fingers that have scrolled are left over, and didn't begin what is pressed without one.
  const byFinger = pageX !== undefined && detail !== 0;
  const alike = begun.filter((one) => byFinger === (one.place !== null));
  const press =
    alike.find((one) => pointerId === undefined || pointerId === one.pointerId) ??
    // With more than ten taps under way, Chromium no longer knows whose click it is, and gives it an id of its own.
    (byFinger ? alike.find(isTap) : undefined);
  // Assistive technology presses with neither finger nor key, and a click that began on no control has a count.
  if (!press) return !detail;
  begun = begun.filter((one) => one !== press);
  const refusal = isSame(press.control, control) ? whyRefused(press, view) : 'began on something else';
  notePress({ ...press, control }, !refusal);
  if (refusal && __DEV__) console.info(`[Press] "${control.name}" takes no press: ${refusal}`);
  return !refusal;
}

type Handler = ((event: GestureResponderEvent) => void) | null | undefined;

interface Pressed {
  ref: Ref<View> | undefined;
  label: string | undefined;
  takesBack: boolean | undefined;
  onPress: Handler;
  onLongPress: Handler;
}

/** A sum or a count that changes makes nothing another. */
export const withoutFigures = (text: string) => text.replace(/\d+/g, '');

/** Tells since when the component can be seen, or its subject. */
export function useFrame(subject?: unknown): RefObject<Frame> {
  const since = useRef<Frame>({ seenAt: Number.POSITIVE_INFINITY });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list gives its row to another product
  useLayoutEffect(() => {
    since.current = nextFrame();
  }, [subject]);
  return since;
}

/** Gives a control's properties with which only those presses count that the person can have meant. */
export function useMeantPress({ ref, label = '', takesBack, onPress, onLongPress }: Pressed) {
  const view = useRef<View>(null);
  useImperativeHandle(ref, () => view.current as View, []);
  const subject = use(Subject);
  const ground = use(PressGround);
  const all = use(PressedAsOne);
  const one = takesBack ? null : all;
  const own = useFrame(subject);
  const name = withoutFigures(label);
  // biome-ignore lint/correctness/useExhaustiveDependencies: "Start day" is gone when it has become "End day"
  useLayoutEffect(() => {
    const own = view.current;
    return () => noteGone(own);
  }, [name, subject]);

  const control = (): Control => ({ view: one ?? view.current, name: one ? 'tile' : name, subject, takesBack });
  const pressOf = (event: PlatformEvent): Press => {
    const { seenAt } = (one ?? own).current;
    // Whoever has tapped a tile wrongly knows where its minus comes.
    return { ...momentOf(event), control: control(), ground: one === all ? ground : 'byHeart', seenAt };
  };
  const ifMeant = (handler: Handler) =>
    handler &&
    ((event: GestureResponderEvent) => {
      if (end(event, control(), view.current)) handler(event);
    });
  return {
    ref: view,
    onPress: ifMeant(onPress),
    onLongPress: ifMeant(onLongPress),
    [DOWN]: (event: PlatformEvent) => begin(event, pressOf(event)),
    onKeyDownCapture(event: KeyboardEvent) {
      if (event.target === event.currentTarget && (event.key === 'Enter' || event.key === ' '))
        begin(event, pressOf(event));
    },
    // A press that doesn't count leaves the focus where it is.
    onMouseDown(event: MouseEvent) {
      if (whyRefused(pressOf(event), view.current)) event.preventDefault();
    },
  };
}
