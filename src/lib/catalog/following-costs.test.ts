/*
 * Checks which units' costs move when others are typed, with followingCosts given the old and new
 * lists directly, and costsAfter building both from one list and the typed costs.
 */
import { expect, it } from 'vitest';
import { costsAfter, followingCosts } from './following-costs';

type Costs = Record<string, number | null>;
const SIZES: Record<string, number> = { bottle: 1, pack: 6, crate: 24 };
/**
 * A name not in SIZES gets factor 0, which counts as having no usable cost.
 */
const units = (costs: Costs) => Object.entries(costs).map(([id, cents]) => ({ id, factor: SIZES[id] ?? 0, cents }));

// In the rounding row 11,000 for 24 gives 458 for one and 2,750 for six. Each is worked out from
// the typed crate; going through the rounded 458 would give 2,748.
it.each<[string, Costs, Costs, Costs]>([
  ['what agreed with the bottle', { bottle: 400, crate: 9600 }, { bottle: 450 }, { crate: 10_800 }],
  [
    'what agreed to the rounding',
    { bottle: 417, pack: 2500, crate: 10_000 },
    { crate: 11_000 },
    { bottle: 458, pack: 2750 },
  ],
  ['what had none', { bottle: null, crate: null }, { crate: 9600 }, { bottle: 400 }],
  [
    'the bottle, where the crate’s was worked out from it',
    { bottle: 400, crate: null },
    { crate: 10_800 },
    { bottle: 450 },
  ],
  ['no crate at a price of its own', { bottle: 400, pack: 2400, crate: 9000 }, { bottle: 450 }, { pack: 2700 }],
  ['nothing that was typed too', { bottle: 400, crate: 9600 }, { bottle: 450, crate: 9600 }, {}],
  ['nobody whose cost was taken away', { bottle: 400, crate: 9600 }, { bottle: null }, {}],
])('a new cost takes along %s', (_, before, typed, follows) => {
  const now = units({ ...before, ...typed });
  expect(Object.fromEntries(followingCosts(units(before), now, new Set(Object.keys(typed))))).toEqual(follows);
});

it('a new cost takes along the one from which the old one was worked out', () => {
  // The pack's old cost is first worked out as 2,400 from the crate. The crate agrees with that,
  // so it follows to 10,800.
  const costs = costsAfter(units({ bottle: null, pack: null, crate: 9600 }), new Map([['pack', 2700]]));
  expect(Object.fromEntries(costs)).toEqual({ bottle: 450, pack: 2700, crate: 10_800 });
});

it.each([
  ['that its pieces cost', 4800, { crate: 9600 }],
  ['of its own', 4700, {}],
])('a crate whose size is corrected, and which was at a cost %s', (_, cents, follows) => {
  // Nothing is typed here, only the size goes from 12 to 24. 4,800 was twelve bottles at 400, so
  // it becomes 9,600; 4,700 was not, and stays.
  const sized = (factor: number) => [...units({ bottle: 400 }), { id: 'crate', factor, cents }];
  expect(Object.fromEntries(followingCosts(sized(12), sized(24), new Set()))).toEqual(follows);
});
