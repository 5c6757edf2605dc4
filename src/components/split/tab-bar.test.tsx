// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, it, vi } from 'vitest';
import { LongList } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { Overlay } from '@/components/overlays/Overlay';
import { renderOnDevice } from '@/components/testing';
import { MasterDetailShell } from './MasterDetailShell';

/**
 * Prints the padding that the hook gives at this place in the tree, so that a test can read it as
 * text.
 */
const Padding = () => <Text>{String(useTabBarSafePadding(16))}</Text>;
const OWN = expect.stringContaining('16px');

/**
 * Both heights are replaced before the event goes out, so that a listener that reads either of
 * them gets the new one.
 */
function setWindowHeight(height: number) {
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(height);
  vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(height);
  window.dispatchEvent(new Event('resize'));
}

it.each([
  ['leaves the tab bar to its card', 740, '0'],
  ['keeps the room of its card on a low window', 384, OWN],
])('a list alone %s, and a sheet that is opened from it keeps its own padding', (_, height, padding) => {
  setWindowHeight(height);
  const master = (
    <>
      <Padding />
      <Overlay label="Sheet" onDismiss={() => {}}>
        <Padding />
      </Overlay>
    </>
  );
  renderOnDevice(<MasterDetailShell framed collapseWhenEmpty master={master} />);
  // Texts come in document order: the list's padding first, then the sheet's. Comparing the whole
  // array also fails the test when any other text turns up.
  expect(screen.getAllByText(/./).map(({ textContent }) => textContent)).toEqual([padding, OWN]);
});

// The one row is its own key, as `String` returns it unchanged.
it('lets the rows of a long list pass behind the tab bar on a low window, which has no room above it', () => {
  setWindowHeight(384);
  renderOnDevice(<LongList rows={['Rice']} keyOf={String} renderRow={(row) => <Text>{row}</Text>} />);
  expect(screen.getByTestId('long-list').style.marginBottom).toBe('12px');
});
