/*
 * Checks both ways of shrinking a photo against a fake encoder whose output size can be worked out
 * by hand.
 */
import { expect, it, vi } from 'vitest';
import { merchandisingCompressionPlan } from '@/lib/catalog/photo-compression';
import { photoFiles } from '@/platform/files/photo-files';
import { compressImageUnderCap, optimiseImageAsset } from './prepare';

const photoOf = (kilobytes: number) => URL.createObjectURL(new Blob([new Uint8Array(kilobytes * 1024)]));

/** Node has no encoder. This one gives a kilobyte for each pixel of width, at full quality. */
const withEncoder = () =>
  vi.spyOn(photoFiles, 'saveAsJpeg').mockImplementation(async (_, { width, quality }) => {
    // A step without a width fails, which lets the tests see a failing step being passed over.
    if (!width) throw new Error('Out of memory');
    return photoOf(Math.round(width * quality));
  });

it('takes the first step that fits, past those that fail, and leaves a small photo alone', async () => {
  withEncoder();
  const small = photoOf(300);
  expect((await compressImageUnderCap(small)).uri).toBe(small);
  expect((await compressImageUnderCap(photoOf(900))).size).toBe(325 * 1024);
  // The first try gives 1200 × 0.6 = 720 KB, so a fallback step must have brought it to 320.
  expect((await optimiseImageAsset(photoOf(900))).size).toBe(320 * 1024);
  expect(merchandisingCompressionPlan().slice(17)).toEqual([
    { width: 318, quality: 0.48 },
    { width: 270, quality: 0.48 },
  ]);
});

it('falls back to a photo that fits as it is, and says so when nothing does', async () => {
  withEncoder();
  const small = photoOf(50);
  expect((await optimiseImageAsset(small, { targetSizeKB: 60 })).uri).toBe(small);
  // The message names the 900 KB of the original, not the size of the last encoding.
  await expect(optimiseImageAsset(photoOf(900), { targetSizeKB: 60 })).rejects.toThrow(
    'Image is too large (900KB). Maximum allowed is 60KB.',
  );
  // Even the plan's last step gives round(270 × 0.48) = 130 KB here, so the plan runs out.
  await expect(compressImageUnderCap(photoOf(900), { maxSizeKB: 60 })).rejects.toThrow('Try another photo.');
});
