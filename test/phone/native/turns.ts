/*
 * Runs work from timers and from React's scheduler in turns started by the clock in `outside`.
 * Each turn catches what its work throws and reports it as fatal, so the error doesn't reach that
 * clock. The scheduler's queue and current priority are shared by the whole module, and each
 * queued task asks the clock for one run.
 */
import { outside } from './outside';

const started = Date.now();
export const now = () => Date.now() - started;

/** What nobody catches ends a release build. */
function reportFatal(error: unknown): void {
  // Looked up at each failure, so a handler put on the global after this module loaded still
  // counts.
  const { ErrorUtils } = globalThis as { ErrorUtils?: { reportFatalError(error: unknown): void } };
  if (ErrorUtils) ErrorUtils.reportFatalError(error);
  else outside.log('crash', error instanceof Error ? `${error.stack}` : String(error));
}

/** Runs what the native side calls. */
export function turn<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch (error) {
    reportFatal(error);
    return undefined;
  }
}

export const soon = (work: () => void) => outside.clock.soon(() => turn(work));
export const after = (ms: number, work: () => void): number => outside.clock.after(ms, () => turn(work));

type Work = (...values: unknown[]) => void;

export const timers = {
  setTimeout: (work: Work, ms = 0, ...values: unknown[]) => after(ms, () => work(...values)),
  setInterval: (work: Work, ms = 0, ...values: unknown[]) => outside.clock.every(ms, () => turn(() => work(...values))),
  clearTimeout: outside.clock.stop,
  clearInterval: outside.clock.stop,
  requestAnimationFrame: (work: (time: number) => void) => after(16, () => work(now())),
  cancelAnimationFrame: outside.clock.stop,
  nativePerformanceNow: now,
};

// ---- React's scheduler (RuntimeScheduler_Modern.cpp)

interface Task {
  priority: number;
  due: number;
  work: ((isLate: boolean) => unknown) | null;
}

const NORMAL = 3;
/** By priority, from immediate to idle: how long a task may wait. */
const PATIENCE = [0, -1, 250, 5000, 10_000, 1e9];
const tasks: Task[] = [];
let currentPriority = NORMAL;

/**
 * Takes the task that is due first, not the one that asked for this run. A normal task from 0 ms
 * is due at 5000 and goes before a user-blocking one from 4900, due at 5150. A cancelled task
 * stays queued without work and uses up one run.
 */
function runNextTask(): void {
  tasks.sort((a, b) => a.due - b.due);
  const task = tasks.shift();
  if (!task?.work) return;
  const { work } = task;
  const before = currentPriority;
  currentPriority = task.priority;
  task.work = null;
  try {
    const rest = work(task.due <= now());
    if (typeof rest !== 'function') return;
    // A returned function is the rest of the work. It keeps the old due time but needs a new run,
    // since this one is spent.
    task.work = () => rest();
    tasks.push(task);
    soon(runNextTask);
  } finally {
    currentPriority = before;
  }
}

export const nativeRuntimeScheduler = {
  unstable_ImmediatePriority: 1,
  unstable_UserBlockingPriority: 2,
  unstable_NormalPriority: NORMAL,
  unstable_LowPriority: 4,
  unstable_IdlePriority: 5,
  unstable_scheduleCallback(priority: number, work: Task['work']): Task {
    const task = { priority, work, due: now() + (PATIENCE[priority] ?? 0) };
    tasks.push(task);
    soon(runNextTask);
    return task;
  },
  unstable_cancelCallback(task: Task) {
    task.work = null;
  },
  unstable_getCurrentPriorityLevel: () => currentPriority,
  unstable_shouldYield: () => false,
  unstable_requestPaint() {},
  unstable_now: now,
};
