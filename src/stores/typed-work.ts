import { createTabQuestion } from '@/db/driver/cross-tab';

/** How long after the last key or touch somebody still counts as typing. */
const TYPING_MS = 600_000;

/** A page that is drawn in another's place, from the outermost to itself. */
export type PagePath = readonly object[];

/** What is asked before typed work is left. */
export interface LeaveHold {
  ask: (message: string) => Promise<boolean>;
  /** What would be lost, as a sentence. */
  message: () => string;
  /** Takes back what would be lost. */
  drop: () => void;
  /** Where it was typed. */
  path: PagePath;
}

const holds: LeaveHold[] = [];

export function holdPage(hold: LeaveHold): () => void {
  holds.push(hold);
  return () => void holds.splice(holds.indexOf(hold), 1);
}

/** Nobody may keep a page whose session has ended. */
export function releasePages(): void {
  holds.length = 0;
}

/** As the application starts anew, which the person has agreed to: no browser asks again. */
export function dropTypedWork(): void {
  for (const { drop } of holds) drop();
  releasePages();
}

export const heldPages = (): readonly LeaveHold[] => holds;

export const hasTypedWork = (): boolean => holds.length > 0;

let lastInputMs = Number.NEGATIVE_INFINITY;

/** A key or a finger, anywhere in the application. */
export function noteInput(): void {
  lastInputMs = Date.now();
}

export const wasTouchedWithin = (ms: number, now = Date.now()): boolean => now - lastInputMs < ms;

/** Somebody is in the middle of what a sign-out would drop. */
export const isTypingWork = (now = Date.now()): boolean => hasTypedWork() && wasTouchedWithin(TYPING_MS, now);

/** Whether another tab of this browser has typed work, which the end of the session would take as well. */
export const isWorkTypedElsewhere = createTabQuestion(
  'typed-work',
  { ask: 'asked', yes: 'held', answerMs: 300 },
  hasTypedWork,
);
