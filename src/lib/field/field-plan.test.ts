/*
 * Checks the way from stored goals to typed text and back, and what is sent after an edit. The
 * stress is on saving without changes: a goal must keep its value, and untouched forms must send
 * nothing.
 */
import { expect, it } from 'vitest';
import {
  draftFromServer,
  draftToPayload,
  EMPTY_GOALS_FORM,
  focusPayloads,
  newFocusDraft,
  teamTargetsRequest,
} from './field-plan';

const UNITS = [
  { uom_id: 'carton', conversion_factor: 12, name: 'Carton' },
  { uom_id: 'piece', conversion_factor: 1, name: 'Piece' },
];
const row = (target_value: number, more = {}) => ({
  ...{ product_id: 'p', metric_type: 'units', target_value, target_uom_id: 'carton' },
  ...more,
});

// With 12 pieces to a carton, 120 shows as 10 cartons, but 130 leaves a remainder of 10 and shows
// as 130 pieces. Revenue is stored in cents and has no unit.
it.each([
  ['whole cartons', row(120), '10', 120, 'carton'],
  ['no whole number of cartons', row(130), '130', 130, 'piece'],
  ['nothing', row(0), '0', 0, 'carton'],
  ['money', row(12_345, { metric_type: 'revenue', target_uom_id: null }), '123.45', 12_345, null],
])(
  'shows a goal of %s, and saved unchanged it stays the same',
  (_name, stored, target, target_value, target_uom_id) => {
    const draft = draftFromServer(stored, UNITS);
    expect(draft.target).toBe(target);
    expect(draftToPayload(draft, 1)).toMatchObject({ target_value, target_uom_id });
  },
);

it('sends the base unit of a product without packs as none, and no card without a goal', () => {
  const draft = newFocusDraft({ id: 'p', name: 'Soap' }, []);
  expect(draftToPayload({ ...draft, target: '7' }, 1)).toMatchObject({ target_value: 7, target_uom_id: null });
  expect(focusPayloads([draft])).toMatch(/^Enter a monthly target/);
});

it('sends only the goals that were changed, and an emptied override as six nulls', () => {
  const form = (more: object) => ({ ...EMPTY_GOALS_FORM, ...more });
  const loaded = { team: form({ visits: '10' }), agents: { esi: form({ visits: '20' }), kofi: form({}) } };
  expect(teamTargetsRequest('2025-03', loaded, loaded)).toBeNull();
  // Only esi's form differs from what was loaded, so kofi and the team are absent from the
  // request.
  const emptied = { ...loaded, agents: { ...loaded.agents, esi: form({}) } };
  expect(teamTargetsRequest('2025-03', emptied, loaded)).toEqual({
    month: '2025-03',
    agents: [
      {
        ...{ agent_user_id: 'esi', sales_cents: null, visits: null, new_customers: null },
        ...{ attendance_pct: null, visits_pct: null, productive_pct: null },
      },
    ],
  });
  expect(teamTargetsRequest('2025-03', { ...loaded, team: form({ visitsPct: '101' }) }, loaded)).toMatch(
    /^Team targets/,
  );
  // The comma is ignored and one decimal means tens of cents: 1,234.5 is 123,450 cents.
  expect(teamTargetsRequest('2025-03', { ...loaded, team: form({ sales: '1,234.5' }) }, loaded)).toMatchObject({
    team: { sales_cents: 123_450 },
  });
});
