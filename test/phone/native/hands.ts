import { callApplication, emitToDevice } from './calls';
import { tellRejection } from './engine';
import { closeKeyboard, openDialog, scan, submit, typeInto } from './keyboard';
import { tellConnection } from './libraries';
import {
  ancestors,
  fire,
  isField,
  isHidden,
  isTextView,
  root,
  shownBelow,
  shownChildren,
  textOf,
  type View,
  viewOf,
} from './tree';
import { now } from './turns';

/** An icon is a letter of a font of its own. */
const ICON = /^[\p{Co}\s]*$/u;

function describeControl({ props }: View): string {
  const { accessibilityLabel, accessibilityRole, role = accessibilityRole, accessibilityState = {} } = props;
  const { checked, selected } = accessibilityState;
  const state = [selected && 'chosen', checked && 'on', checked === false && 'off'].filter(Boolean);
  return `<${[role, accessibilityLabel, ...state.map((word) => `(${word})`)].filter(Boolean).join(' ')}>`;
}

/** What somebody reads, from top to bottom: texts, <controls> and [fields: with what stands in them]. */
function read(view: View): string[] {
  if (isHidden(view)) return [];
  if (isTextView(view)) return ICON.test(textOf(view)) ? [] : [textOf(view)];
  const { accessibilityLabel: label, accessibilityRole, accessible, placeholder, role, text = '' } = view.props;
  const name = label ?? placeholder;
  if (isField(view)) return name ? [`[${name}: ${text}]`] : [];
  const inside = shownChildren(view).flatMap(read);
  if (!label || !(accessible || role || accessibilityRole)) return inside;
  return [describeControl(view), ...inside.filter((line) => line !== label)];
}

/** By its name or text, in full or as "/a pattern/". A digit is a key of a pad, never a text that happens to be one. */
function isCalled(view: View, wanted: string): boolean {
  const { accessibilityLabel: label, placeholder, testID } = view.props;
  const names = /^\d$/.test(wanted)
    ? [label]
    : [label, label ? null : placeholder, testID, isTextView(view) ? textOf(view) : null];
  const pattern = wanted.startsWith('/') ? new RegExp(wanted.slice(1, -1), 'i') : null;
  return names.some((name) => typeof name === 'string' && (pattern ? pattern.test(name) : name === wanted));
}

/** What was drawn last lies on top. */
const search = (wanted: string, accept = (_view: View) => true) =>
  [...shownBelow(root())].findLast((view) => isCalled(view, wanted) && accept(view));

/** A heading may say the same as the tab that leads there. */
function canBePressed(view: View): boolean {
  const [parent, grandparent] = ancestors(view);
  return [view, parent, grandparent].some((one) => one?.props.onClick);
}

function find(wanted: string, accept?: (view: View) => boolean): View {
  const found = search(wanted, accept);
  if (!found) throw new Error(`“${wanted}” isn't on the screen`);
  return found;
}

/** Each view has a place of its own, or two taps would look like one on the same spot. */
const touchOn = ({ tag }: View) => ({
  identifier: 0,
  target: tag,
  pageX: 10 + ((tag * 97) % 320),
  pageY: 10 + ((tag * 61) % 700),
  locationX: 5,
  locationY: 5,
  timestamp: now(),
  force: 1,
});

/** What a person and the system do to the application. */
export const hands = {
  open: () => callApplication('AppRegistry', 'runApplication', 'main', { rootTag: 1, initialProps: {}, fabric: true }),
  read: () => read(root()),
  sees: (wanted: string) => search(wanted) !== undefined,
  press(wanted: string): number {
    const view = search(wanted, canBePressed) ?? find(wanted);
    const touch = touchOn(view);
    fire(view, 'topTouchStart', { ...touch, touches: [touch], changedTouches: [touch], targetTouches: [touch] });
    return view.tag;
  },
  letGo(tag: number): void {
    const view = viewOf(tag);
    if (!view) return;
    const touch = touchOn(view);
    fire(view, 'topTouchEnd', { ...touch, touches: [], changedTouches: [touch], targetTouches: [] });
  },
  type: (label: string, text: string) => typeInto(find(label, isField), text),
  submit: (label: string) => submit(find(label, isField)),
  scan,
  back(): void {
    if (closeKeyboard()) return;
    const dialog = openDialog();
    if (dialog) fire(dialog, 'topRequestClose');
    else emitToDevice('hardwareBackPress');
  },
  leave: () => emitToDevice('appStateDidChange', { app_state: 'background' }),
  comeBack: () => emitToDevice('appStateDidChange', { app_state: 'active' }),
  openLink: (url: string) => emitToDevice('url', { url }),
  tellConnection,
  tellRejection,
  tree: () =>
    [...shownBelow(root())].map(
      (view) => `${'  '.repeat([...ancestors(view)].length)}${view.name} ${JSON.stringify(view.props)}`,
    ),
  showToCamera(barcode: string): void {
    const camera = [...shownBelow(root())].findLast(({ name }) => name.includes('ExpoCamera'));
    if (!camera) throw new Error('No camera is open');
    fire(camera, 'topBarcodeScanned', { data: barcode, type: 'ean13', bounds: {}, cornerPoints: [] });
  },
};

export type Hands = typeof hands;
