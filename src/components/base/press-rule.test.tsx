// @vitest-environment jsdom
import { createEvent, fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { TenderTile } from '@/components/checkout/sheet/TenderTile';
import { renderOnDevice } from '@/components/testing';
import { Pressable } from './Pressable';
import { noteKey } from './press-rule';
import { Subject } from './use-meant-press';

const pressed = vi.fn();
const named = (name: string) => screen.getByRole('button', { name });
const shown = (ms = 60) => new Promise((resolve) => setTimeout(resolve, ms));

/** Between two tests it is long. */
let passed = 0;
const now = performance.now.bind(performance);
vi.spyOn(performance, 'now').mockImplementation(() => now() + passed);

/** Of the first press. */
let began = 0;
beforeEach(() => {
  pressed.mockClear();
  passed += 20_000;
  began = performance.now() + 10_000;
});

type Moment = [ms: number, x?: number];

function finger(type: 'pointerDown' | 'click', control: Element, [ms, x = 100]: Moment) {
  const event = createEvent[type](control, { detail: 1 });
  for (const [key, value] of Object.entries({ timeStamp: began + ms, pageX: x, pageY: 100 }))
    Object.defineProperty(event, key, { value });
  fireEvent(control, event);
}

function tap(name: string, ...at: Moment) {
  const control = named(name);
  finger('pointerDown', control, at);
  finger('click', control, at);
}

interface Shown {
  name: string;
  /** What keeps its key is the same button with another name. */
  key?: string;
  follows?: string;
  corrects?: string;
  product?: string;
}

let show: (controls: Shown[]) => void = () => {};

/** A press that counts brings up what follows it. */
function Screen({ first, then = {} }: { first: Shown[]; then?: Record<string, Shown[]> }) {
  const [controls, setControls] = useState(first);
  show = setControls;
  return controls.map(({ name, key = name, follows, corrects, product }) => (
    <Subject key={key} value={product}>
      <Pressable
        role="button"
        accessibilityLabel={name}
        follows={follows}
        corrects={corrects}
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
  await shown();
}

const names = () => pressed.mock.calls.flat();

it('takes each of many quick taps on one control, also while it counts them', async () => {
  const counting = (count: number): Shown[] => [{ key: 'add', name: `Add, ${count} in cart` }];
  await open(counting(1), { 'Add, 1 in cart': counting(2), 'Add, 2 in cart': counting(3) });
  tap('Add, 1 in cart', 0);
  tap('Add, 2 in cart', 120);
  tap('Add, 3 in cart', 240);
  expect(names()).toHaveLength(3);
});

it('takes two taps of which a busy phone tells in one go', async () => {
  await open([{ name: '1' }]);
  for (const ms of [0, 150]) finger('pointerDown', named('1'), [ms]);
  for (const ms of [0, 150]) finger('click', named('1'), [ms]);
  expect(names()).toEqual(['1', '1']);
});

it.each([
  ['has another name by then', [{ key: 'day', name: 'Start day' }], [{ key: 'day', name: 'End day' }]],
  ['lay below', [{ name: 'Start day' }, { name: 'End day' }], [{ name: 'End day' }]],
])('takes no second half of a double tap on a control that %s', async (_, first, then) => {
  await open(first, { 'Start day': then });
  tap('Start day', 0);
  await shown();
  tap('End day', 300);
  expect(names()).toEqual(['Start day']);
  tap('End day', 700);
  expect(names()).toEqual(['Start day', 'End day']);
});

it('takes a quick tap elsewhere, and on each of two that stand side by side', async () => {
  await open([{ name: '1' }, { name: '2' }, { name: 'Remove' }], { Remove: [{ name: '1' }, { name: '2' }] });
  tap('1', 0);
  tap('2', 100, 130);
  tap('Remove', 200, 300);
  tap('1', 300);
  expect(names()).toEqual(['1', '2', 'Remove', '1']);
});

it('takes a quick second tap on the plus that has come where a tile was tapped', async () => {
  const tile = { name: 'Add Sugar' };
  await open([tile], { 'Add Sugar': [tile, { name: 'Increase Sugar', follows: 'Add Sugar' }] });
  tap('Add Sugar', 0);
  tap('Increase Sugar', 150);
  expect(names()).toEqual(['Add Sugar', 'Increase Sugar']);
});

it('takes a minus as soon as it has come beside the tap that it takes back, but no second half of that', async () => {
  const tile = { name: 'Add Sugar' };
  await open([tile], { 'Add Sugar': [tile, { name: 'Decrease Sugar', corrects: 'Add Sugar' }] });
  await shown(200);
  began = performance.now();
  tap('Add Sugar', 0);
  await shown();
  tap('Decrease Sugar', 140);
  expect(names()).toEqual(['Add Sugar']);
  tap('Decrease Sugar', 150, 30);
  expect(names()).toEqual(['Add Sugar', 'Decrease Sugar']);
});

it('takes no press that began on another product, or on nothing that is still there', async () => {
  await open([{ key: 'tile', name: 'Add Milk 400 g', product: 'small' }]);
  finger('pointerDown', named('Add Milk 400 g'), [0]);
  show([{ key: 'tile', name: 'Add Milk 800 g', product: 'large' }]);
  await shown();
  finger('click', named('Add Milk 800 g'), [600]);
  finger('click', named('Add Milk 800 g'), [1200]);
  expect(names()).toEqual([]);
});

it('takes no press of what nobody has read, but any of assistive technology', async () => {
  began = performance.now();
  renderOnDevice(<Screen first={[{ name: 'Charge' }, { name: 'Sugar' }]} />);
  await shown();
  tap('Charge', 150);
  expect(names()).toEqual([]);
  // A finger that scrolled the list has pressed nothing.
  finger('pointerDown', named('Sugar'), [500]);
  fireEvent.click(named('Charge'));
  expect(names()).toEqual(['Charge']);
});

it.each([
  ['no tap that was made again because nothing had happened, on what then came there', 400, []],
  ['a tap on what came there soon', 100, ['Exact cash']],
])('takes %s', async (_, answeredAfter, taken) => {
  await open([{ name: 'Checkout' }], { Checkout: [] });
  await shown(200);
  began = performance.now();
  tap('Checkout', 0);
  await shown(answeredAfter);
  show([{ name: 'Exact cash' }]);
  await screen.findByRole('button', { name: 'Exact cash' });
  await new Promise(requestAnimationFrame);
  tap('Exact cash', performance.now() - began + 270);
  expect(names()).toEqual(['Checkout', ...taken]);
});

function enter(name: string, ms: number) {
  const event = createEvent.keyDown(named(name), { key: 'Enter' });
  Object.defineProperty(event, 'timeStamp', { value: began + ms });
  fireEvent(named(name), event);
  fireEvent.click(named(name));
}

it('takes no second Enter of two that were meant for a field', async () => {
  began = performance.now();
  renderOnDevice(<Screen first={[{ name: 'Next customer' }]} />);
  await shown();
  enter('Next customer', 320);
  expect(names()).toEqual([]);
  enter('Next customer', 900);
  expect(names()).toEqual(['Next customer']);
});

it('takes a tender by Enter at once, and by a tap only once somebody can have read it', async () => {
  began = performance.now();
  renderOnDevice(<TenderTile tender={{ id: 'on_account' }} onPress={() => pressed('On account')} />);
  await shown();
  tap('on_account', 150);
  expect(names()).toEqual([]);
  enter('on_account', 160);
  expect(names()).toEqual(['On account']);
});

it('takes no second Enter on what has got the focus meanwhile, unless another key has led there', async () => {
  await open([{ name: 'Next' }, { name: 'Save' }]);
  enter('Next', 0);
  enter('Save', 300);
  expect(names()).toEqual(['Next']);
  noteKey({ key: 'Tab', timeStamp: began + 320 });
  enter('Save', 340);
  expect(names()).toEqual(['Next', 'Save']);
});
