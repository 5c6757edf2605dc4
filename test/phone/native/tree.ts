import { outside } from './outside';

/** What the stand-in itself reads of a view's properties; React hands over many more. */
export interface Props {
  accessibilityElementsHidden?: boolean;
  accessibilityLabel?: string | null;
  accessibilityRole?: string;
  accessibilityState?: { checked?: boolean; selected?: boolean };
  accessible?: boolean;
  activityState?: number;
  autoFocus?: boolean;
  display?: string;
  editable?: boolean;
  flex?: number;
  flexGrow?: number;
  focusable?: boolean;
  height?: unknown;
  maxLength?: number;
  mostRecentEventCount?: number;
  nativeID?: string;
  onClick?: boolean;
  onLayout?: boolean;
  placeholder?: string;
  role?: string;
  showSoftInputOnFocus?: boolean;
  submitBehavior?: string;
  testID?: string;
  text?: string;
  visible?: boolean;
  width?: unknown;
}

/** A node of React's shadow tree. Each change makes a new one with the same tag. */
export interface View {
  tag: number;
  name: string;
  props: Props;
  /** By this React knows whom an event concerns. */
  handle: unknown;
  children: View[];
}

const ROOT = 1;
const EMPTY: View = { tag: ROOT, name: 'Root', props: {}, handle: null, children: [] };

let surface = EMPTY;
const views = new Map<number, View>();
const parents = new Map<number, View>();

export const root = () => surface;
export const viewOf = (tag: number) => views.get(tag);
export const parentOf = ({ tag }: View) => parents.get(tag);
/** As it was last drawn: React may hold an older one. */
export const latest = (view: View) => views.get(view.tag) ?? view;

export function* ancestors(view: View): Generator<View> {
  for (let at = parentOf(view); at; at = parentOf(at)) yield at;
}

/** Puts up what React has drawn, and tells each view of it. */
export function draw(children: View[], tell: (view: View) => void): void {
  surface = { ...EMPTY, children };
  views.clear();
  parents.clear();
  const enter = (view: View) => {
    views.set(view.tag, view);
    for (const child of view.children) {
      parents.set(child.tag, view);
      enter(child);
    }
    tell(view);
  };
  enter(surface);
}

export const isTextView = ({ name }: View) => /Text$|Paragraph/.test(name) && name !== 'RCTRawText';
export const isField = ({ name }: View) => name.includes('TextInput');

export const textOf = (view: View): string =>
  view.name === 'RCTRawText' ? (view.props.text ?? '') : view.children.map(textOf).join('');

export const isHidden = ({ props }: View) =>
  props.display === 'none' || props.activityState === 0 || props.accessibilityElementsHidden === true;

/** Of a stack of screens only the one on top is seen. */
export const shownChildren = ({ name, children }: View): View[] =>
  name === 'RNSScreenStack' ? children.filter((child) => child.name === 'RNSScreen').slice(-1) : children;

export function* shownBelow(view: View): Generator<View> {
  if (isHidden(view)) return;
  yield view;
  for (const child of shownChildren(view)) yield* shownBelow(child);
}

/** There is no layout: each view has the size that it asks for, or a made-up one. */
export function frameOf(view: View): [x: number, y: number, width: number, height: number] {
  const { name, props } = latest(view);
  const { width, height } = outside.screen;
  const fills = /Scroll|RNSScreen|Safe/.test(name) || (props.flex ?? 0) > 0 || (props.flexGrow ?? 0) > 0;
  const size = (value: unknown, other: number) => (typeof value === 'number' ? value : other);
  return [0, 0, size(props.width, width), size(props.height, fills ? height : 48)];
}

// ---- Events

export type EventHandler = (handle: unknown, type: string, payload: object) => void;

export const DEFAULT_PRIORITY = 1;
export const DISCRETE_PRIORITY = 2;

let onEvent: EventHandler = () => {};
let priorityNow = DEFAULT_PRIORITY;

export const eventPriority = () => priorityNow;
export function registerEventHandler(handler: EventHandler): void {
  onEvent = handler;
}

export function fire(view: View, type: string, payload: object = {}, priority = DISCRETE_PRIORITY): void {
  priorityNow = priority;
  try {
    onEvent(view.handle, type, { target: view.tag, ...payload });
  } finally {
    priorityNow = DEFAULT_PRIORITY;
  }
}
