/*
 * Checks the rectangle cut from a photo after heldInFrame has pulled the placement back within
 * bounds, the order that cropRectangle relies on to match what the frame shows.
 */
import { expect, it } from 'vitest';
import { cropRectangle, heldInFrame, WHOLE } from './crop';

const frame = { width: 300, height: 300 };
const photo = { width: 4000, height: 3000 };

// The photo fills the frame at a tenth of its size, 400 by 300. That leaves 50 to move on either
// side, which is 500 photo pixels.
it.each([
  ['the middle, as it opens', WHOLE, { originX: 500, originY: 0, width: 3000, height: 3000 }],
  ['the left edge', { scale: 1, x: 999, y: 50 }, { originX: 0, originY: 0, width: 3000, height: 3000 }],
  ['a corner, enlarged', { scale: 2, x: -999, y: -999 }, { originX: 2500, originY: 1500, width: 1500, height: 1500 }],
  ['no less than fills the frame', { scale: 0.2, x: 0, y: 0 }, { originX: 500, originY: 0, width: 3000, height: 3000 }],
])('cuts out %s', (_, place, rectangle) => {
  expect(cropRectangle(photo, frame, heldInFrame(photo, frame, place))).toEqual(rectangle);
});

it('never cuts beyond an edge, however the pixels round', () => {
  // Narrow and odd widths make start and size round separately, and -999 pushes the cut against
  // the far edges.
  for (const width of [1, 7, 101, 333]) {
    const picture = { width, height: 97 };
    for (const scale of [1, 1.37, 6]) {
      const place = heldInFrame(picture, frame, { scale, x: -999, y: -999 });
      const cut = cropRectangle(picture, frame, place);
      expect(cut.originX + cut.width).toBeLessThanOrEqual(picture.width);
      expect(cut.originY + cut.height).toBeLessThanOrEqual(picture.height);
      expect(Math.min(cut.width, cut.height)).toBeGreaterThan(0);
    }
  }
});
