const PAUSE_MS = 250;

/** What was typed and not handed on yet, in any field. */
const waiting = new Set<() => void>();

/** Hands on all that is typed, before something counts on it: an import, or a page that goes. */
export function settleTyping(): void {
  for (const settle of [...waiting]) settle();
}

/** Runs the last piece of work at a pause, or when it is told to. */
export function createLateWork() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let work: (() => void) | null = null;
  const settle = () => {
    clearTimeout(timer);
    waiting.delete(settle);
    const held = work;
    work = null;
    held?.();
  };
  return {
    settle,
    put(next: () => void) {
      work = next;
      waiting.add(settle);
      clearTimeout(timer);
      timer = setTimeout(settle, PAUSE_MS);
    },
  };
}
