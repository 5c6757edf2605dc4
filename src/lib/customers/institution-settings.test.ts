/*
 * Pins the pure helpers behind the settings screen: splitting notices, filling and saving SMS
 * slots, and labelling gateway states.
 */
import { expect, it } from 'vitest';
import {
  countSlotsInUse,
  createDepartmentDraft,
  departmentFields,
  smsStatusBadge,
  splitNotices,
} from './institution-settings';

it('keeps the notice that is being typed apart from those before it', () => {
  expect(splitNotices('One :: Two', '')).toEqual({ committed: ['One'], draft: 'Two' });
  expect(splitNotices('One :: Two :: ', '')).toEqual({ committed: ['One', 'Two'], draft: '' });
  // Text equal to the saved one has no draft, so "Two" is committed as well.
  expect(splitNotices('One :: Two', 'One :: Two')).toEqual({ committed: ['One', 'Two'], draft: '' });
});

it('saves an emptied slot as none, and counts only texts that somebody wrote', () => {
  const draft = createDepartmentDraft(
    { assigned_dates: '[15,1,1,40]', sms_slot_1: 'Hello', sms_slot_2: null },
    'Usual',
  );
  expect(draft).toEqual({ assigned_dates: [1, 15], sms_slot_1: 'Hello', sms_slot_2: 'Usual', sms_slot_3: 'Usual' });
  // Slots 2 and 3 hold the default "Usual", so only "Hello" counts.
  expect(countSlotsInUse(draft, 'Usual')).toBe(1);
  // Spaces trim to nothing and are saved as null, while the default text in slot 2 is sent like
  // any other.
  expect(departmentFields({ ...draft, sms_slot_1: '  ' })).toMatchObject({ sms_slot_1: null, sms_slot_2: 'Usual' });
});

// Label and tone are worked out apart: the tone lookup ignores case, but the label keeps capitals
// as they came.
it.each([
  ['DELIVERED', 'DELIVERED', 'success'],
  ['partially_delivered', 'Partially Delivered', 'neutral'],
  ['partial-_failure', 'Partial Failure', 'neutral'],
  [' sent ', 'Sent', 'primary'],
  ['undeliverable', 'Undeliverable', 'danger'],
  [null, 'Unknown', 'neutral'],
])('shows the gateway’s %j as %s', (status, label, tone) => {
  expect(smsStatusBadge(status)).toEqual({ label, tone });
});
