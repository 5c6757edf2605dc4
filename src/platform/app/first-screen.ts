import { whenIdle } from '../when-idle';
import { letProcessEnd } from './let-process-end';

/** Whatever holds the first screen up, the rest of the run is not held up with it. */
const LONGEST_WAIT_MS = 15_000;

let tell = () => {};

/** Settles when the first screen stands. What nobody sees there starts after it: a slow phone has no time for both. */
export const firstScreen = new Promise<void>((resolve) => {
  tell = resolve;
  letProcessEnd(setTimeout(resolve, LONGEST_WAIT_MS));
});

export function noteFirstScreen(): void {
  whenIdle(() => {
    // For those who measure the start.
    globalThis.performance?.mark?.('first-screen');
    tell();
  });
}
