// @vitest-environment jsdom
import { screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { imageFiles } from '../../../test/image-folder';
import { ProductImage } from './ProductImage';

// Puts the test's folder in place of the device's, so the component writes to the same imageFiles
// that the last check reads.
vi.mock('@/platform/files/image-folder', () => import('../../../test/image-folder'));
afterEach(() => void vi.unstubAllGlobals());

/**
 * Gives undefined until an img stands under the label, which fails the check inside waitFor and
 * makes it try again.
 */
const drawnFrom = () => screen.queryByLabelText('Milk')?.querySelector('img')?.getAttribute('src');

it('draws a picture on a device from its own copy, later also without a network', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const sources = { thumbnailUrl: 'https://pictures.test/small', imageUrl: 'https://pictures.test/full' };
  vi.stubGlobal('fetch', async () => new Response('picture'));
  const inList = renderOnDevice(<ProductImage {...sources} productName="Milk" size="thumbnail" />);
  await waitFor(() => expect(drawnFrom()).toMatch(/^file:/));
  inList.unmount();

  // From here on each request fails, so the second picture can only come from what the first one
  // kept.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Network request failed')));
  renderOnDevice(<ProductImage {...sources} productName="Milk" size="large" />);
  // Compares with the paths of all kept files, so a second file would fail the test too.
  await waitFor(() => expect([drawnFrom()]).toEqual([...imageFiles.values()].map(({ path }) => path)));
});
