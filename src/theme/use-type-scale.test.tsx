// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { Dimensions } from 'react-native';
import { expect, it, vi } from 'vitest';
import { useTextEnlargement } from './use-type-scale';

it.each([
  [1, 1],
  [1.3, 1.3],
  [2, 1.35],
])('makes room for texts that the system enlarges by %d', (fontScale, enlarged) => {
  // Only fontScale varies. At the standard text size the application's own factor is 16 / 16 = 1,
  // which leaves the system's factor, capped at 1.35.
  vi.spyOn(Dimensions, 'get').mockReturnValue({ width: 360, height: 760, scale: 2, fontScale });
  expect(renderHook(() => useTextEnlargement()).result.current).toBe(enlarged);
});
