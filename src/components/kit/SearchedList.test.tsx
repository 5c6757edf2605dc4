// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { SearchedList } from './SearchedList';

/**
 * Each row is its own key, and a button so that it can take the focus.
 */
const found = (search: string, ...rows: string[]) => (
  <SearchedList
    rows={rows}
    search={search}
    keyOf={(row) => row}
    renderRow={(row) => <button type="button">{row}</button>}
    initialNumToRender={2}
  />
);

it('leaves the focus on its row when a sync brings another before it', () => {
  const { rerender } = renderOnDevice(found('', 'Milk'));
  rerender(found('r', 'Rice'));
  screen.getByText('Rice').focus();
  // Rice came with the new search and got the key `place 0`. It keeps that key at index 1, while
  // Radish goes by its own name.
  rerender(found('r', 'Radish', 'Rice'));
  expect(document.activeElement?.textContent).toBe('Rice');
});
