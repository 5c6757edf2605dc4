/*
 * Pins down the rules for changing a member's job and for taking on a new person. The first group
 * builds real choices of places from three warehouses and settles a chosen place against them. The
 * later tests compare drafts with the saved member, list the jobs on offer and tick packs. The
 * last table puts each faulty person through both the outlet's and the organisation's check, which
 * differ on purpose-made rows.
 */
import { describe, expect, it } from 'vitest';
import { buildSellsFromChoices, type SellsFromWarehouse } from '@/lib/stock/sells-from';
import { isJobChanged, jobChoices, packDetail, type SellsFromPlaces, settleSellsFrom, togglePack } from './job-form';
import { newHireProblem, newMemberProblem } from './new-person';

/**
 * Seen from "shop", these are a warehouse of its own, one shared with another outlet, and one that
 * doesn't serve it.
 */
const warehouses: SellsFromWarehouse[] = [
  { id: 'own', name: 'Depot', assignedStoreIds: ['shop'] },
  { id: 'shared', name: 'Tema', assignedStoreIds: ['shop', 'corner'] },
  { id: 'other', name: 'Corner store', assignedStoreIds: ['corner'] },
];
/**
 * The floor is passed in for every role; the storekeeper's case below relies on the builder
 * leaving it out of the choices.
 */
const placesOf = (roleKey: string): SellsFromPlaces => ({
  choices: buildSellsFromChoices({ roleKey, outletId: 'shop', floor: { id: 'floor' }, warehouses }),
  floorId: 'floor',
  warehouses,
});

describe('where somebody sells from when their job changes', () => {
  it.each([
    ['a manager at a warehouse becomes a cashier', 'manager', 'cashier', 'own', true, [null, false]],
    ['a manager keeps a warehouse that serves the outlet', 'manager', 'manager', 'own', false, ['own', false]],
    [
      'a manager whose warehouse is gone goes back to the floor',
      'manager',
      'manager',
      'other',
      false,
      ['floor', false],
    ],
    ['a manager without a place sells from the floor', 'cashier', 'manager', null, false, ['floor', false]],
    ['a storekeeper can not be on the floor', 'manager', 'storekeeper', 'floor', true, [null, false]],
    ['a storekeeper sells from a warehouse of one outlet', 'storekeeper', 'storekeeper', 'own', true, ['own', true]],
    ['but not from a shared one', 'storekeeper', 'storekeeper', 'shared', true, ['shared', false]],
  ])('%s', (_case, wasRole, roleKey, locationId, canSell, expected) => {
    // For the manager at "other" the place isn't among the choices, so floorId takes over. A
    // storekeeper in the same position gets null, and a cashier loses place and switch whatever
    // was chosen.
    const settled = settleSellsFrom({ roleKey, wasRole }, { locationId, canSell }, placesOf(roleKey));
    expect([settled.locationId, settled.canSell]).toEqual(expected);
  });

  it('a saved place stays while the places could not be read', () => {
    const chosen = { locationId: 'own', canSell: true };
    // Null means that the places are unknown, not that there are none, so both place and switch
    // come back unchanged.
    expect(settleSellsFrom({ roleKey: 'storekeeper', wasRole: 'storekeeper' }, chosen, null)).toEqual(chosen);
  });
});

it('a job counts as changed by its packs, its place, and for a storekeeper by the switch', () => {
  const packs = [
    { id: 'a', name: 'A' },
    { id: 'b', name: 'B' },
  ];
  const cashier = { role: 'cashier', packs, locationId: null, canSell: false };
  const place = { locationId: null, canSell: false };
  // Packs are compared as a set, so another order is no change.
  expect(isJobChanged(cashier, { roleKey: 'cashier', packIds: ['b', 'a'] }, place)).toBe(false);
  expect(isJobChanged(cashier, { roleKey: 'cashier', packIds: ['b'] }, place)).toBe(true);
  // The switch has no meaning for a cashier and must not count as a change.
  expect(isJobChanged(cashier, { roleKey: 'cashier', packIds: ['a', 'b'] }, { ...place, canSell: true })).toBe(false);
  const keeper = { ...cashier, role: 'storekeeper', locationId: 'own' };
  const job = { roleKey: 'storekeeper' as const, packIds: ['a', 'b'] };
  // Job, packs and place are the same here; the switch alone makes the difference.
  expect(isJobChanged(keeper, job, { locationId: 'own', canSell: true })).toBe(true);
});

it('offers the jobs of the organisation, and the known ones when it names none', () => {
  const micro = { role_key: 'till', display_name: 'Till', role_kind: 'micro' };
  const job = (role_key: string, sort_order?: number) => ({
    role_key,
    display_name: null,
    role_kind: 'job',
    sort_order,
  });
  // The micro role and "owner" are left out. The cashier has no sort order, which counts as 0 and
  // comes before the agent's 2. The names are null, so the labels are the built-in ones.
  expect(jobChoices([micro, job('agent', 2), job('owner'), job('cashier')]).map(({ label }) => label)).toEqual([
    'Cashier',
    'Sales Rep',
  ]);
  // With the micro role filtered out no job remains, and the built-in list steps in.
  expect(jobChoices([micro])).toHaveLength(6);
});

it('ticks packs in the order of the presses', () => {
  // A new pack goes to the end; pressing it again removes it and leaves the order of the others.
  const first = togglePack(togglePack({ roleKey: 'cashier', packIds: [] }, 'b'), 'a');
  expect(first.packIds).toEqual(['b', 'a']);
  expect(togglePack(first, 'b').packIds).toEqual(['a']);
  // An item without a name or key gives no title, and with no description either the fixed text is
  // left.
  expect(packDetail({ items: [{}], description: null })).toBe('Custom pack');
});

it.each([
  [{ firstName: ' ' }, null, 'Name required'],
  [{ repeated: '135791' }, 'Passcode mismatch', null],
  [{ passcode: '13579', repeated: '13579' }, 'Invalid passcode', 'Passcode'],
  [{ passcode: '111111', repeated: '111111' }, 'Invalid passcode', 'Passcode'],
  [{ passcode: '' }, 'Missing fields', 'Passcode'],
])('%o is refused', (change, atOutlet, atOrganisation) => {
  // The person is valid until the row's change is applied, so each refusal comes from that change
  // alone.
  const person = { firstName: 'Nii', lastName: 'Tagoe', passcode: '135790', repeated: '135790', ...change };
  expect(newMemberProblem(person)?.title ?? null).toBe(atOutlet);
  // The organisation trims names, so a blank one is refused here, and it ignores the repeated
  // passcode, so the mismatch passes.
  expect(newHireProblem(person)?.title ?? null).toBe(atOrganisation);
});
