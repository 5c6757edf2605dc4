import type { CropRectangle, Size } from '@/platform/files/photo-files';

// A picture behind a frame, moved and enlarged until the frame shows what is to stay.

/** How the picture lies: its middle's distance from the frame's, and its size, 1 being the least that fills the frame. */
export interface CropPlace {
  scale: number;
  x: number;
  y: number;
}

export const WHOLE: CropPlace = { scale: 1, x: 0, y: 0 };
const LARGEST = 6;

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** The picture as it is drawn. */
export function shownSize(picture: Size, frame: Size, scale: number): Size {
  const each = scale * Math.max(frame.width / picture.width, frame.height / picture.height);
  return { width: picture.width * each, height: picture.height * each };
}

/** The nearest place at which the picture still fills the frame. */
export function heldInFrame(picture: Size, frame: Size, place: CropPlace): CropPlace {
  const scale = clamp(place.scale, 1, LARGEST);
  const shown = shownSize(picture, frame, scale);
  const room = { x: Math.max(0, shown.width - frame.width) / 2, y: Math.max(0, shown.height - frame.height) / 2 };
  return { scale, x: clamp(place.x, -room.x, room.x), y: clamp(place.y, -room.y, room.y) };
}

/** What the frame shows, in whole pixels and never beyond the picture's edge. */
export function cropRectangle(picture: Size, frame: Size, place: CropPlace): CropRectangle {
  const shown = shownSize(picture, frame, place.scale);
  const perPixel = shown.width / picture.width;
  const cut = (length: number, shownLength: number, frameLength: number, offset: number) => {
    const start = Math.round(clamp(((shownLength - frameLength) / 2 - offset) / perPixel, 0, length - 1));
    return { start, size: clamp(Math.round(frameLength / perPixel), 1, length - start) };
  };
  const across = cut(picture.width, shown.width, frame.width, place.x);
  const down = cut(picture.height, shown.height, frame.height, place.y);
  return { originX: across.start, originY: down.start, width: across.size, height: down.size };
}
