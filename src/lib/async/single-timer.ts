import { letProcessEnd } from '@/platform/app/let-process-end';

/** One piece of work that waits at most once: arming it anew replaces what was armed before. */
export interface SingleTimer {
  /**
   * The work is told whether it still counts, for work that first has to load something. The returned function
   * disarms the timer, unless somebody else has armed it since.
   */
  arm(delayMs: number, work: (isCurrent: () => boolean) => void): () => void;
  disarm(): void;
}

export function createSingleTimer(): SingleTimer {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let generation = 0;

  function disarm(): void {
    generation += 1;
    clearTimeout(timer);
  }

  return {
    disarm,
    arm(delayMs, work) {
      disarm();
      const armed = generation;
      const isCurrent = () => generation === armed;
      timer = setTimeout(() => work(isCurrent), Math.max(0, delayMs));
      letProcessEnd(timer);
      return () => {
        if (isCurrent()) disarm();
      };
    },
  };
}
