// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, it, vi } from 'vitest';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { Overlay } from '@/components/overlays/Overlay';
import { renderOnDevice } from '@/components/testing';
import { MasterDetailShell } from './MasterDetailShell';

const Padding = () => <Text>{String(useTabBarSafePadding(16))}</Text>;
const OWN = expect.stringContaining('16px');

it.each([
  ['leaves the tab bar to its card', 740, '0'],
  ['keeps the room of its card on a low window', 384, OWN],
])('a list alone %s, and a sheet that is opened from it keeps its own padding', (_, height, padding) => {
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(height);
  window.dispatchEvent(new Event('resize'));
  const master = (
    <>
      <Padding />
      <Overlay label="Sheet" onDismiss={() => {}}>
        <Padding />
      </Overlay>
    </>
  );
  renderOnDevice(<MasterDetailShell framed collapseWhenEmpty master={master} />);
  expect(screen.getAllByText(/./).map(({ textContent }) => textContent)).toEqual([padding, OWN]);
});
