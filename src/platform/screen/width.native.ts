/*
 * Hands on the width from each `onLayout` event as it comes, unrounded.
 */
import type { WidthWatch } from './width';

export type { WidthWatch } from './width';

export const watchWidth = (onWidth: (width: number) => void): WidthWatch => ({
  onLayout: ({ nativeEvent }) => onWidth(nativeEvent.layout.width),
});
