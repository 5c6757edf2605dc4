/*
 * Takes the tree that React builds by plain calls and puts it up as the screen. Nodes are made and
 * cloned as plain objects, gathered in a set, and reach the shared maps of ./tree only when that
 * set is completed. The commit then logs stray texts, picks the views that have something to tell
 * for the first time and, by way of soon, fires their events back into React. Nothing is laid out,
 * so measuring answers with the frames of frameOf.
 */
import { dispatchCommand, focusSoon, leaveCoveredField, openWindow } from './keyboard';
import { outside } from './outside';
import {
  ancestors,
  DEFAULT_PRIORITY,
  DISCRETE_PRIORITY,
  draw,
  eventPriority,
  fire,
  frameOf,
  latest,
  type Props,
  registerEventHandler,
  type View,
  viewOf,
} from './tree';
import { soon } from './turns';

const { width, height, insets } = outside.screen;
export const SAFE_AREA = { insets, frame: { x: 0, y: 0, width, height } };

/** What native views tell once they are on the screen. */
const TOLD_WHEN_SHOWN: Record<string, [event: string, payload: object][]> = {
  RNCSafeAreaProvider: [['topInsetsChange', SAFE_AREA]],
  RNSScreen: [
    ['topWillAppear', {}],
    ['topAppear', {}],
  ],
  RCTModalHostView: [['topShow', {}]],
  RCTImageView: [
    ['topLoadStart', {}],
    ['topLoad', { source: { width: 100, height: 100, uri: '' } }],
    ['topLoadEnd', {}],
  ],
  ViewManagerAdapter_ExpoCamera: [['topCameraReady', {}]],
};

/**
 * Tags that have had their first events. A clone keeps its tag, so a redraw doesn't tell them
 * again; a view that gains onLayout only later isn't in here yet and is told then.
 */
const laidOut = new Set<number>();

function appear(view: View): void {
  const [x, y, width, height] = frameOf(view);
  if (view.props.onLayout) fire(view, 'topLayout', { layout: { x, y, width, height } }, DEFAULT_PRIORITY);
  for (const [event, payload] of TOLD_WHEN_SHOWN[view.name] ?? []) fire(view, event, payload, DEFAULT_PRIORITY);
  // A field inside comes before its dialog in the list, but its focus waits by soon, so the dialog
  // should already count as opening when setFocus looks.
  if (view.name === 'RCTModalHostView') openWindow(view);
  if (view.props.autoFocus) focusSoon(view);
}

/** Android's views refuse a text of their own, and the application ends. */
function refuseStrayText(view: View): void {
  const [parent, ...others] = ancestors(view);
  if (view.name !== 'RCTRawText' || !parent || /Text$|TextInput|Paragraph/.test(parent.name)) return;
  const around = [parent, ...others.slice(0, 10)].map(({ name }) => name).join(' < ');
  outside.log('crash', `Text strings must be rendered within a <Text> component: "${view.props.text}" in ${around}`);
}

function commit(children: View[]): void {
  const fresh: View[] = [];
  draw(children, (view) => {
    refuseStrayText(view);
    const isToldOf = view.props.onLayout || view.props.autoFocus || view.name in TOLD_WHEN_SHOWN;
    if (!isToldOf || laidOut.has(view.tag)) return;
    laidOut.add(view.tag);
    fresh.push(view);
  });
  // Must follow draw, which has just filled the maps where the focused field and its ancestors are
  // looked up.
  leaveCoveredField();
  soon(() => {
    // A newer commit may have taken the view away meanwhile; one that is gone tells nothing.
    for (const view of fresh) if (viewOf(view.tag)) appear(view);
  });
}

/**
 * Shallow: tag and handle stay, and what isn't changed is shared with the older node. So a text
 * typed into the shared props outlives a redraw.
 */
const clone = (view: View, changes: Partial<View> = {}): View => ({ ...view, ...changes });
type Measured = (...frame: number[]) => void;

/** React draws by these calls (UIManagerBinding.cpp). */
export const nativeFabricUIManager = {
  createNode: (tag: number, name: string, _root: number, props: Props | null, handle: unknown): View => ({
    tag,
    name,
    props: props ?? {},
    handle,
    children: [],
  }),
  cloneNode: (view: View) => clone(view),
  cloneNodeWithNewChildren: (view: View, children: View[] = []) => clone(view, { children: [...children] }),
  cloneNodeWithNewProps: (view: View, props: Props) => clone(view, { props: { ...view.props, ...props } }),
  /** The children may be left out. */
  cloneNodeWithNewChildrenAndProps: (view: View, ...given: [Props] | [View[], Props]) => {
    // A single argument is the props, and the clone starts without children: (view, props) gives
    // [], (view, [a], props) gives [a].
    const [children, props] = given.length === 1 ? [[], given[0]] : given;
    return clone(view, { children: [...children], props: { ...view.props, ...props } });
  },
  createChildSet: (): View[] => [],
  appendChild(parent: View, child: View) {
    parent.children.push(child);
    return parent;
  },
  appendChildToSet: (set: View[], child: View) => void set.push(child),
  completeRoot: (_root: number, children: View[]) => commit([...children]),
  registerEventHandler,
  unstable_getCurrentEventPriority: eventPriority,
  unstable_DefaultEventPriority: DEFAULT_PRIORITY,
  unstable_DiscreteEventPriority: DISCRETE_PRIORITY,
  unstable_ContinuousEventPriority: 3,
  unstable_IdleEventPriority: 4,
  dispatchCommand,
  // Writes into the props of the node drawn last, without a commit, so no view is told of it.
  setNativeProps: (view: View, props: Props) => void Object.assign(latest(view).props, props),
  measure: (view: View, done: Measured) => done(...frameOf(view), 0, 0),
  measureInWindow: (view: View, done: Measured) => done(...frameOf(view)),
  measureLayout: (view: View, _other: View, _failed: () => void, done: Measured) => done(...frameOf(view)),
  getBoundingClientRect: frameOf,
  getRelativeLayoutMetrics: frameOf,
  findNodeAtPoint: (_view: View, _x: number, _y: number, done: (found: null) => void) => done(null),
  findShadowNodeByTag_DEPRECATED: (tag: number) => viewOf(tag) ?? null,
  compareDocumentPosition: () => 0,
  configureNextLayoutAnimation() {},
  sendAccessibilityEvent() {},
  setIsJSResponder() {},
};
