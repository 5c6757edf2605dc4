/*
 * Checks three rules for product images: which references count as files on this device, how the
 * device's images merge with the server's, and which image stands for the product.
 */
import { expect, test } from 'vitest';
import { isLocalFileImageRef, pickPrimaryImage, planProductImageMerge } from './product-images';

test.each([
  ['file:///a.jpg', null, true],
  [null, 'PH://1', true],
  ['', 'https://cdn/a.jpg', false],
  ['//cdn/a.jpg', null, false],
  ['s3://bucket/a.jpg', null, false],
  ['/data/product-images/a.jpg', null, true],
  [null, null, false],
])('%s and %s is a file here: %s', (path, url, expected) => {
  expect(isLocalFileImageRef(path, url)).toBe(expected);
});

test('images kept here come first, and each has a place of its own', () => {
  const image = (id: string, display_order: number) => ({ id, display_order, product_id: 'p' });
  // The server's "kept" gives way to the device's copy, whose place -2 is raised to 0. Then s1 and
  // s2, both at 0, go by id and move up past the taken places to 2 and 3.
  const { toWrite } = planProductImageMerge({
    serverImages: [image('s2', 0), image('s1', 0), image('kept', 5)],
    preservedImages: [image('kept', -2), image('also', 1)],
  });
  expect(toWrite.map(({ id, display_order }) => [id, display_order])).toEqual([
    ['kept', 0],
    ['also', 1],
    ['s1', 2],
    ['s2', 3],
  ]);
});

test('the first image in order stands for the product, of two the older one', () => {
  // Each row has only one of the two dates, so the tie at place 1 also needs created_at to stand
  // in for a lacking uploaded_at.
  const images = [
    { id: 'late', display_order: 1, created_at: '2026-02' },
    { id: 'early', display_order: 1, uploaded_at: '2026-01' },
  ];
  expect(pickPrimaryImage(images)?.id).toBe('early');
  expect(pickPrimaryImage([])).toBeNull();
});
