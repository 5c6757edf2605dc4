// @vitest-environment jsdom
import { act, createEvent, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { finger, renderOnDevice, tapAt, untilRead } from '@/components/testing';
import { noteKey } from './last-press';
import { Pressable } from './Pressable';
import { type Control, type Press, type PressBefore, refusalOf } from './press-rule';
import { PressedAsOne, Subject, useFrame } from './use-meant-press';

const pressed = vi.fn();
const named = (name: string) => screen.getByRole('button', { name });
/**
 * Waits in real time, so that the animation frame of `nextFrame` can run. Until then `seenAt` is
 * infinite, and what has just come refuses a finger as not seen yet.
 */
const shown = (ms = 60) => new Promise((resolve) => setTimeout(resolve, ms));

/** Between two tests it is long. */
let passed = 0;
/**
 * Bound before the spy takes its place, or the mock would call itself.
 */
const now = performance.now.bind(performance);
vi.spyOn(performance, 'now').mockImplementation(() => now() + passed);

/** Of the first press. */
let began = 0;
beforeEach(() => {
  pressed.mockClear();
  // `last` and `begun` live in their modules and outlast a test. Twenty seconds on, a press left
  // in `last` is far beyond the 350 ms of a second tap.
  passed += 20_000;
  began = performance.now() + 10_000;
});

/**
 * The time goes into the event and isn't waited for, while `seenAt` comes from the clock. Where a
 * press brings something new, `shown()` has to stand between the two.
 */
const tap = (name: string, ms: number, x?: number) => tapAt(named(name), began + ms, x);

interface Shown {
  name: string;
  /** What keeps its key is the same button with another name. */
  key?: string;
  takesBack?: boolean;
  product?: string;
}

interface ScreenProps {
  first: Shown[];
  then?: Record<string, Shown[]>;
}

/**
 * Lets a test change the controls without a press, as when a list gives its row to another
 * product.
 */
let show: (controls: Shown[]) => void = () => {};

/** A press that counts brings up what follows it. */
function Screen({ first, then = {} }: ScreenProps) {
  const [controls, setControls] = useState(first);
  show = setControls;
  // With the same `key` React keeps the button and its `view`, and just the name changes. With
  // another one the button is taken away and a new one comes. Both ways lead to `noteGone`.
  return controls.map(({ name, key = name, takesBack, product }) => (
    <Subject key={key} value={product}>
      <Pressable
        role="button"
        accessibilityLabel={name}
        takesBack={takesBack}
        onPress={() => {
          pressed(name);
          setControls(then[name] ?? controls);
        }}
      />
    </Subject>
  ));
}

async function open(first: Shown[], then?: Record<string, Shown[]>) {
  renderOnDevice(<Screen first={first} then={then} />);
  await untilRead();
  // Set after the wait, as a first press at 0 counts only if its control was seen at least 200 ms
  // before.
  began = performance.now();
}

/**
 * The frame is made outside `Screen`, so buttons that come later are as old as the tile. Those
 * without `takesBack` also share its view and the name "tile".
 */
const Tile = (props: ScreenProps) => (
  <PressedAsOne value={useFrame()}>
    <Screen {...props} />
  </PressedAsOne>
);

const names = () => pressed.mock.calls.flat();

it('takes each of many quick taps on one control, also while it counts them', async () => {
  // Without figures the three names are one, and the key keeps the view. So `isSame` holds, and
  // taps 120 ms apart are no second taps on something new.
  const counting = (count: number): Shown[] => [{ key: 'add', name: `Add, ${count} in cart` }];
  await open(counting(1), { 'Add, 1 in cart': counting(2), 'Add, 2 in cart': counting(3) });
  tap('Add, 1 in cart', 0);
  tap('Add, 2 in cart', 120);
  tap('Add, 3 in cart', 240);
  expect(names()).toHaveLength(3);
});

it('takes two taps of which a busy phone tells in one go', async () => {
  await open([{ name: '1' }]);
  // Both touches are in `begun` before the first click, and each click takes one of them out.
  for (const ms of [0, 150]) finger('pointerDown', named('1'), began + ms);
  for (const ms of [0, 150]) finger('click', named('1'), began + ms);
  expect(names()).toEqual(['1', '1']);
});

it('takes all taps of a busy phone, also those whose clicks have lost their fingers’ ids', async () => {
  await open([{ name: '1' }]);
  // A finger that has slid off leaves its press behind.
  finger('pointerDown', named('1'), began, 100, 99);
  const taps = Array.from({ length: 24 }, (_, tap) => began + 1000 + tap * 150);
  for (const [id, at] of taps.entries()) finger('pointerDown', named('1'), at, 100, id);
  // The first 14 clicks get ids from 24 to 37, which no touch has. They find the newest touch that
  // began at most a second before, in the same place: the click at 1040 takes the touch at 1000,
  // not the one at 0, which is 1040 ms old.
  for (const [id, at] of taps.entries()) finger('click', named('1'), at + 40, 100, id < 14 ? id + 24 : id);
  expect(names()).toHaveLength(24);
  // This one began on nothing.
  finger('click', named('1'), began + 6000, 100, 200);
  // And this one elsewhere than the finger that slid off shortly before.
  finger('pointerDown', named('1'), began + 7000, 100, 201);
  // The touch at 7000 is recent enough, but 100 px away, where less than 40 is asked for.
  finger('click', named('1'), began + 7500, 200, 202);
  expect(names()).toHaveLength(24);
});

it.each([
  ['has another name by then', [{ key: 'day', name: 'Start day' }], [{ key: 'day', name: 'End day' }]],
  ['lay below', [{ name: 'Start day' }, { name: 'End day' }], [{ name: 'End day' }]],
])('takes no second half of a double tap on a control that %s', async (_, first, then) => {
  await open(first, { 'Start day': then });
  tap('Start day', 0);
  await shown();
  // At 300 ms this is within the 350 of a second tap. The lower button was there before the press,
  // so without `gone` its age would let the tap through.
  tap('End day', 300);
  expect(names()).toEqual(['Start day']);
  // The refused tap didn't move the start of the count, which is still 0, so 600 is past the 350.
  tap('End day', 600);
  expect(names()).toEqual(['Start day', 'End day']);
});

it('takes a quick tap elsewhere, and on each of two that stand side by side', async () => {
  await open([{ name: '1' }, { name: '2' }, { name: 'Remove' }], { Remove: [{ name: '1' }, { name: '2' }] });
  tap('1', 0);
  // The distance doesn't matter here: "2" was seen before "1" was pressed, and that alone lets it
  // through.
  tap('2', 100, 130);
  tap('Remove', 200, 300);
  tap('1', 300);
  expect(names()).toEqual(['1', '2', 'Remove', '1']);
});

it('takes each quick tap on a tile, whatever has come under the finger, but its minus only beside the tap', async () => {
  const tile = { name: 'Add Sugar' };
  const counted = [tile, { name: 'Increase Sugar' }, { name: 'Decrease Sugar', takesBack: true }];
  renderOnDevice(<Tile first={[tile]} then={{ 'Add Sugar': counted }} />);
  await untilRead();
  began = performance.now();
  tap('Add Sugar', 0);
  await shown();
  // A minus isn't one with its tile, so here it is new under the finger and takes no second tap.
  tap('Decrease Sugar', 140);
  tap('Increase Sugar', 150);
  // Away from the last tap, it needs no 200 ms of reading either: a minus on a tile has the ground
  // `byHeart`.
  tap('Decrease Sugar', 160, 30);
  expect(names()).toEqual(['Add Sugar', 'Increase Sugar', 'Decrease Sugar']);
});

it('takes nothing back with the taps of a series that began on the tile', async () => {
  const tile = { name: 'Add Sugar' };
  renderOnDevice(<Tile first={[tile]} then={{ 'Add Sugar': [tile, { name: 'Decrease Sugar', takesBack: true }] }} />);
  await untilRead();
  began = performance.now();
  tap('Add Sugar', 0);
  await shown();
  // Each refused tap sets `goesOnAt`. The one at 400 is 400 ms after the press that counted, but
  // 200 after the tap before it, so the series goes on.
  for (const ms of [200, 400, 600]) tap('Decrease Sugar', ms);
  expect(names()).toEqual(['Add Sugar']);
  // 400 ms after the tap at 600, the series is over.
  tap('Decrease Sugar', 1000);
  expect(names()).toEqual(['Add Sugar', 'Decrease Sugar']);
});

it('takes the last piece of one line with many quick taps, and none of the line that moves up', async () => {
  const cocoa = { name: 'Decrease Cocoa', takesBack: true };
  // Cocoa is as old as Sugar and keeps its key. It is `gone`, noted when Sugar's line goes, that
  // makes it count as new.
  await open([{ name: 'Decrease Sugar', takesBack: true }, cocoa], { 'Decrease Sugar': [cocoa] });
  tap('Decrease Sugar', 0);
  await shown();
  for (const ms of [200, 400, 600]) tap('Decrease Cocoa', ms);
  expect(names()).toEqual(['Decrease Sugar']);
  tap('Decrease Cocoa', 1000);
  expect(names()).toEqual(['Decrease Sugar', 'Decrease Cocoa']);
});

it('takes no press that began on another product, or on nothing that is still there', async () => {
  // Without figures both sizes have the same name, and the key keeps the view, so the product
  // given to `Subject` is all that tells them apart.
  await open([{ key: 'tile', name: 'Add Milk 400 g', product: 'small' }]);
  finger('pointerDown', named('Add Milk 400 g'), began + 0);
  act(() => show([{ key: 'tile', name: 'Add Milk 800 g', product: 'large' }]));
  finger('click', named('Add Milk 800 g'), began + 600);
  // The click before has used up the touch, so this one finds none.
  finger('click', named('Add Milk 800 g'), began + 1200);
  expect(names()).toEqual([]);
});

it('takes no press of what has just appeared, but any of assistive technology', async () => {
  began = performance.now();
  renderOnDevice(<Screen first={[{ name: 'Charge' }, { name: 'Sugar' }]} />);
  await shown();
  // 150 ms is less than the 200 that a finger has to wait.
  tap('Charge', 150);
  expect(names()).toEqual([]);
  // A finger that scrolled the list has pressed nothing.
  finger('pointerDown', named('Sugar'), began + 500);
  // A bare click has a `detail` of 0, so the touch left on Sugar isn't taken for its beginning,
  // and with no press found it counts.
  fireEvent.click(named('Charge'));
  expect(names()).toEqual(['Charge']);
});

it('takes the minus that has just appeared from whoever was too early, without a rest', async () => {
  began = performance.now();
  renderOnDevice(<Screen first={[{ name: 'Decrease Sugar', takesBack: true }]} />);
  await shown();
  // The tap at 100 is too early and is noted without a control. The one at 300 is its second half,
  // but doesn't set `goesOnAt`, so the one at 500 is 400 ms after the first and counts.
  for (const ms of [100, 300, 500]) tap('Decrease Sugar', ms);
  expect(names()).toEqual(['Decrease Sugar']);
});

it('takes no tap that a screen answers after more than a second, on what it has become then', async () => {
  await open([{ key: 'day', name: 'Start day' }], {});
  tap('Start day', 0);
  await shown(1100);
  act(() => show([{ key: 'day', name: 'End day' }]));
  // Both were made because nothing had happened, the first of them before it did.
  tap('End day', 900);
  // 360 ms after the tap at 900, this is no second tap. `notePress` has kept `gone` from before,
  // and its frame hasn't come yet; the button's own `seenAt` is older than its new name and would
  // let it through.
  tap('End day', 1260);
  expect(names()).toEqual(['Start day']);
});

function keyDown(name: string, key: string, ms: number) {
  const event = createEvent.keyDown(named(name), { key });
  // An event's `timeStamp` can't be assigned, so a property of the event's own covers it.
  Object.defineProperty(event, 'timeStamp', { value: began + ms });
  fireEvent(named(name), event);
}

function enter(name: string, ms: number) {
  // Comes before the press, as `whyRefused` reads `led`, which this sets from the key before
  // Enter.
  noteKey({ key: 'Enter', target: null, repeat: false });
  keyDown(name, 'Enter', ms);
  fireEvent.click(named(name));
}

it('takes what assistive technology presses after a key that was held', async () => {
  await open([{ name: 'Sugar' }, { name: 'Cocoa' }]);
  // Each repeat replaces the one before in `begun`. If all three stayed, the first click on Cocoa
  // would meet a press that began on Sugar.
  for (const ms of [500, 530, 560]) keyDown('Sugar', ' ', ms);
  for (const name of ['Sugar', 'Cocoa', 'Cocoa']) fireEvent.click(named(name));
  expect(names()).toEqual(['Sugar', 'Cocoa', 'Cocoa']);
});

it('takes no second Enter of two that were meant for a field', async () => {
  began = performance.now();
  renderOnDevice(<Screen first={[{ name: 'Next customer' }]} />);
  await shown();
  // A finger could press by now, but Enter has no place and has to wait 350 ms.
  enter('Next customer', 320);
  expect(names()).toEqual([]);
  enter('Next customer', 900);
  expect(names()).toEqual(['Next customer']);
});

it('takes no second Enter on what has got the focus meanwhile, unless another key has led there', async () => {
  await open([{ name: 'Next' }, { name: 'Save' }]);
  enter('Next', 200);
  // Two presses without a place are near each other, and "Save" having stood there before helps a
  // finger only. So 300 ms after the first, this is a second tap.
  enter('Save', 500);
  expect(names()).toEqual(['Next']);
  // Tab sets `leads`, and the next Enter moves it to `led`, which lets that press through however
  // soon it comes.
  noteKey({ key: 'Tab', target: null, repeat: false });
  enter('Save', 520);
  expect(names()).toEqual(['Next', 'Save']);
});

const control = (name: string): Control => ({ view: name, name, subject: undefined });
const [HERE, ELSEWHERE] = [
  { x: 100, y: 100 },
  { x: 300, y: 100 },
];

/** "Checkout" was pressed at 0, here. */
it.each<[press: string, at: number, what: Partial<Press>, refusal: ReturnType<typeof refusalOf>]>([
  ['the same again', 100, { control: control('Checkout') }, null],
  ['what stood beside it', 100, { seenAt: -1 }, null],
  ['what has come there', 340, { seenAt: 100 }, 'second tap'],
  ['what has come there, once the thumb is past it', 360, { seenAt: 100 }, null],
  ['what has come there as the thumb came again', 360, { seenAt: 340 }, 'not seen yet'],
  ['what a search has brought under the thumb', 290, { seenAt: 100, place: ELSEWHERE }, 'not seen yet'],
  ['a harmless step, a quarter of a second after it has come late', 750, { seenAt: 500, ground: 'harmless' }, null],
  ['money, a quarter of a second after it has come', 550, { seenAt: 300 }, null],
  ['money, a quarter of a second after it has come late', 750, { seenAt: 500 }, 'not seen yet'],
  ['the digit of a passcode', 90, { seenAt: 100, place: ELSEWHERE, ground: 'byHeart' }, null],
])('a press of %s', (_, at, what, refusal) => {
  // "Cash" is seen from 0 on unless a row says otherwise, and 0 isn't before the press at 0, so it
  // counts as new. Seen at 500, it came more than 350 ms after that press and needs 350 itself: at
  // 750 it has had 250, enough only for a harmless step, which needs 200.
  const before: PressBefore = { at: 0, place: HERE, control: control('Checkout') };
  const press: Press = { at, place: HERE, control: control('Cash'), ground: null, seenAt: 0, ...what };
  expect(refusalOf(press, before)).toBe(refusal);
});
