// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, it } from 'vitest';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { Overlay } from '@/components/overlays/Overlay';
import { renderOnDevice } from '@/components/testing';
import { MasterDetailShell } from './MasterDetailShell';

const Padding = () => <Text>{String(useTabBarSafePadding(16))}</Text>;

it('a list alone leaves the tab bar to its card, and a sheet that is opened from it keeps its own padding', () => {
  const master = (
    <>
      <Padding />
      <Overlay label="Sheet" onDismiss={() => {}}>
        <Padding />
      </Overlay>
    </>
  );
  renderOnDevice(<MasterDetailShell framed collapseWhenEmpty master={master} />);
  expect(screen.getAllByText(/./).map(({ textContent }) => textContent)).toEqual([
    '0',
    expect.stringContaining('16px'),
  ]);
});
