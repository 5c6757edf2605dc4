import { expect, test } from 'vitest';
import { standAboveAll, watchTapsOn } from './top-layer';
import { followZoom } from './zoom-gestures';

/** React Native names its views as a browser does, but gives them no style and no listeners. */
class ReactNativeElement {}
Object.assign(globalThis, { HTMLElement: ReactNativeElement, Element: ReactNativeElement, window: globalThis });
const view = new ReactNativeElement();

test.each([
  ['a map or a picture that is cropped', () => followZoom(view, () => {})],
  ['a toast that is shown', () => standAboveAll(view)],
  ['a toast that watches for taps', () => watchTapsOn(view, () => {})],
])('on a phone, %s asks nothing of a browser', (_what, work) => expect(work).not.toThrow());
