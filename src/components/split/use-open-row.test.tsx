// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useOpenRow } from './use-open-row';

it('leaves the earlier customer once a search has another or nobody, and keeps one who has paid during it', () => {
  const listed = (text: string, ...ids: string[]) => ({
    first: ids[0],
    isSplit: true,
    search: { text, finds: (id: string) => ids.includes(id) },
  });
  const { result, rerender } = renderHook(useOpenRow, { initialProps: listed('', 'ama', 'kofi', 'kojo') });
  // Renders with the new search and reads the row after the hook has settled its state.
  const shown = (...props: Parameters<typeof listed>) => {
    rerender(listed(...props));
    return result.current.id;
  };
  expect(shown('ko', 'kofi', 'kojo')).toBe('kofi');
  // The text is the same as before, so a row that has left the list stays open.
  expect(shown('ko', 'kojo')).toBe('kofi');
  expect(shown('kof')).toBe(null);
  expect(shown('', 'ama', 'kojo')).toBe('ama');
  act(() => result.current.open('kojo'));
  // A new text closes even a row that was pressed, and there is no first row to replace it.
  expect(shown('kojo')).toBe(null);
});
