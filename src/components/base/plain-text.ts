import { Children, type ReactNode } from 'react';

/** The text of children that hold no element. `{count} sales wait` arrives in pieces, and a device can't draw it bare. */
export function plainText(children: ReactNode): string | undefined {
  const pieces = Children.toArray(children);
  const isText = pieces.every((piece) => typeof piece === 'string' || typeof piece === 'number');
  return (isText && pieces.join('')) || undefined;
}
