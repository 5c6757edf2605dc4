// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useEdits } from './use-edits';

it('lays what was typed over the newest reading, and forgets only what was saved', () => {
  const { result } = renderHook(() => useEdits<{ visits: string; sales: string }>());
  // Two readings of the same figures; in the later one both have moved on.
  const [read, later] = [
    { visits: '10', sales: '500' },
    { visits: '12', sales: '600' },
  ];
  act(() => result.current.change('ama', read, { visits: '20' }));
  act(() => result.current.change('kofi', read, { sales: '900' }));
  // The typed 20 covers the newer 12, while the untouched sales follow the reading to 600.
  expect(result.current.over('ama', later)).toEqual({ visits: '20', sales: '600' });
  expect(result.current.changes('ama')).toEqual({ visits: '20' });
  // Typed back to what stood there: a colleague's figure shows again.
  act(() => result.current.change('ama', later, { visits: '10' }));
  // The value first seen, 10, is kept although this change was given 12. Typing 10 is therefore no
  // change, and 12 shows.
  expect(result.current.over('ama', later)).toEqual(later);
  act(() => result.current.drop('ama'));
  expect([result.current.isUnsaved, result.current.changes('kofi')]).toEqual([true, { sales: '900' }]);
  act(() => result.current.drop('kofi'));
  expect(result.current.isUnsaved).toBe(false);
});

it('keeps what was typed while a save was under way', () => {
  const { result } = renderHook(() => useEdits<{ visits: string; sales: string }>());
  const read = { visits: '10', sales: '500' };
  act(() => result.current.change('ama', read, { visits: '20', sales: '600' }));
  // Holds the edits as they were when the save began; its drop compares them with what is typed by
  // then.
  const saving = result.current;
  act(() => result.current.change('ama', read, { visits: '10' }));
  act(() => saving.drop('ama'));
  // The sales still equal what was saved and are forgotten. The visits went from 20 to 10
  // meanwhile and stay; they now count against the saved 20, or 10 would look unchanged beside the
  // first reading.
  expect(result.current.changes('ama')).toEqual({ visits: '10' });
  expect(result.current.over('ama', { visits: '20', sales: '700' })).toEqual({ visits: '10', sales: '700' });
});
