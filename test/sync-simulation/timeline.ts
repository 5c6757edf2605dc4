interface Planned {
  at: number;
  run: () => void;
}

/** Nobody has work for so many steps: something asks itself again and again. */
const MOST_STEPS = 50_000;

/**
 * Time that passes without waiting. Everything that would take time plans its end here; when all that can run has run,
 * the clock jumps to what comes next. So a run is quick, and the same each time.
 */
export class Timeline {
  private readonly planned: Planned[] = [];
  private answersUnderWay = 0;

  constructor(public now: number) {}

  /** The returned function calls it off. */
  after(delayMs: number, run: () => void): () => void {
    const next = { at: this.now + Math.max(0, Number(delayMs) || 0), run };
    // Behind all that is due at the same time.
    let index = this.planned.length;
    while (index > 0 && (this.planned[index - 1]?.at ?? 0) > next.at) index -= 1;
    this.planned.splice(index, 0, next);
    return () => {
      const place = this.planned.indexOf(next);
      if (place >= 0) this.planned.splice(place, 1);
    };
  }

  sleep = (delayMs: number): Promise<void> => new Promise((wake) => this.after(delayMs, wake));

  /** The server lets others have their turn while it answers. How often depends on this machine, so no time passes. */
  async standStill<T>(answer: Promise<T>): Promise<T> {
    this.answersUnderWay += 1;
    try {
      return await answer;
    } finally {
      this.answersUnderWay -= 1;
    }
  }

  /** Lets time pass until the work is done. */
  async until<T>(work: Promise<T>): Promise<T> {
    let isDone = false;
    const done = () => {
      isDone = true;
    };
    work.then(done, done);
    for (let step = 0; step < MOST_STEPS; step += 1) {
      await allThatCanRun();
      if (isDone) return work;
      if (this.answersUnderWay > 0) continue;
      const next = this.planned.shift();
      if (!next) throw new Error('Everybody waits for somebody else.');
      this.now = next.at;
      next.run();
    }
    throw new Error(`There is no end after ${MOST_STEPS} steps.`);
  }
}

/** Promises that lead to promises all settle before the next task of the event loop. */
const allThatCanRun = () => new Promise<void>((resume) => setImmediate(resume));
