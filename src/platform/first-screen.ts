import { whenIdle } from './when-idle';

let tell = () => {};

/** Settles when the first screen stands. What nobody sees there starts after it: a slow phone has no time for both. */
export const firstScreen = new Promise<void>((resolve) => {
  tell = resolve;
});

export function noteFirstScreen(): void {
  whenIdle(tell);
}
