// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { Dimensions } from 'react-native';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { ListRow } from './ListRow';

it('puts the quantity under the name when the phone’s own letters are large', () => {
  // Has to be in place before the render, which reads the letter size from here.
  vi.spyOn(Dimensions, 'get').mockReturnValue({ width: 360, height: 740, scale: 2, fontScale: 1.3 });
  renderOnDevice(<ListRow title="Aburi spring water 500 ml" details={[]} figure="2 packs" />);
  // The title's parent is the column of texts. A quantity at the end of the line would lie outside
  // it.
  expect(screen.getByText('Aburi spring water 500 ml').parentElement?.textContent).toContain('2 packs');
});
