// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { FilterChip } from '@/components/kit/FilterChip';
import { renderOnDevice } from '@/components/testing';
import { TeamOpsScreenLayout } from './TeamOpsScreenLayout';

vi.mock('expo-router', () => ({ router: {} }));

/**
 * Holds the query as a screen would, since the layout gets it through props: what was typed has to
 * outlive the search box being folded away.
 */
function Page() {
  const [query, setQuery] = useState('');
  return (
    <TeamOpsScreenLayout
      title="Devices"
      subtitle="Own line"
      searchQuery={query}
      onSearchChange={setQuery}
      filters={<FilterChip label="Issues" />}
    />
  );
}

/**
 * Sets both widths before the event goes out, because listeners read them when it arrives.
 * `configurable` lets the next call define the property again.
 */
const resizeTo = (width: number) => {
  vi.stubGlobal('innerWidth', width);
  Object.defineProperty(document.documentElement, 'clientWidth', { value: width, configurable: true });
  window.dispatchEvent(new Event('resize'));
};

// Each test starts at phone width, so the wide one leaves nothing behind for another.
beforeEach(() => resizeTo(360));

it('folds search and filters away on a phone, and says what is still set', () => {
  renderOnDevice(<Page />);
  expect(screen.queryByRole('searchbox')).toBeNull();
  expect(screen.queryByText('Issues')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Search' }));
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'Ama' } });
  fireEvent.click(screen.getByRole('button', { name: 'Hide search' }));
  expect(screen.queryByRole('searchbox')).toBeNull();
  // The folded button carries the query, which shows that hiding the box did not empty it.
  screen.getByRole('button', { name: 'Search: Ama' });
  fireEvent.click(screen.getByRole('button', { name: 'Show filters' }));
  screen.getByText('Issues');
});

it('has room for all of it on a wide window', () => {
  resizeTo(1440);
  renderOnDevice(<Page />);
  screen.getByRole('searchbox');
  screen.getByText('Issues');
  screen.getByText('Phones that checked in during the last 7 days.');
  // The pattern covers "Search", "Hide search" and "Show filters", the buttons that fold things on
  // a phone.
  expect(screen.queryByRole('button', { name: /search$|filters/i })).toBeNull();
});
