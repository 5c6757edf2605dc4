/*
 * Keeps the values of animated nodes and the runs in progress, without computing any frames.
 * Starting a run sets a timer; the timer or a stop leads to `finish`, which forgets the run, moves
 * the value if the run was completed, and reports back.
 */
import { quiet } from './modules';
import { after, timers } from './turns';

interface Run {
  value: number;
  end: number;
  timer: number;
  done?: (result: object) => void;
}

interface Animation {
  toValue?: number;
  frames?: number[];
  iterations?: number;
}

const values = new Map<number, number>();
const runs = new Map<number, Run>();

function finish(id: number, isComplete: boolean): void {
  const run = runs.get(id);
  if (!run) return;
  // Forgotten before `done` is called, so a second end of the same run does nothing and `done` may
  // start another under this id.
  runs.delete(id);
  timers.clearTimeout(run.timer);
  if (isComplete) values.set(run.value, run.end);
  run.done?.({ finished: isComplete, value: values.get(run.value) ?? 0, offset: 0 });
}

/** A value jumps to where its animation ends, after its time. What it moves isn't drawn. */
export const animations = quiet({
  createAnimatedNode(id: number, { type, value }: { type: string; value?: number }) {
    if (type === 'value') values.set(id, value ?? 0);
  },
  setAnimatedNodeValue: (id: number, value: number) => void values.set(id, value),
  getValue: (id: number, done: (value: number) => void) => done(values.get(id) ?? 0),
  startAnimatingNode(id: number, value: number, animation: Animation, done?: Run['done']) {
    const { toValue = 0, frames = [], iterations = 1 } = animation;
    const isEndless = iterations < 0;
    // Each frame counts 16 ms: 30 frames played twice take 960 ms, and no frames take 300. An
    // endless run gets no timer and lasts until it is stopped.
    const timer = isEndless ? 0 : after(frames.length * 16 * iterations || 300, () => finish(id, true));
    runs.set(id, { value, end: toValue, timer, done });
  },
  stopAnimation: (id: number) => finish(id, false),
});
