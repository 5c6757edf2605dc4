import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement, ReactNode } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach } from 'vitest';

afterEach(cleanup);

const METRICS = { frame: { x: 0, y: 0, width: 360, height: 740 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };

const Device = ({ children }: { children?: ReactNode }) => (
  <SafeAreaProvider initialMetrics={METRICS}>{children}</SafeAreaProvider>
);

/** Draws a part of the kit as on a device, for tests. */
export const renderOnDevice = (element: ReactElement) => render(element, { wrapper: Device });

/** Until what was drawn has been seen for long enough to be pressed, however busy the machine is. */
export async function untilRead(): Promise<void> {
  await new Promise(requestAnimationFrame);
  await new Promise((read) => setTimeout(read, 360));
}

/** As a person does it. */
export async function press(name: RegExp): Promise<void> {
  const button = await screen.findByRole('button', { name });
  await untilRead();
  fireEvent.click(button);
}

/** One end of a tap, at a moment of its own. */
export function finger(type: 'pointerDown' | 'click', control: Element, at: number, x = 100, pointerId?: number): void {
  const event = createEvent[type](control, { detail: 1 });
  for (const [key, value] of Object.entries({ timeStamp: at, pageX: x, pageY: 100, pointerId }))
    Object.defineProperty(event, key, { value });
  fireEvent(control, event);
}

export function tapAt(control: Element, at: number, x?: number): void {
  finger('pointerDown', control, at, x);
  finger('click', control, at, x);
}
