// A discount as somebody types it.

/** Null when nothing is there; not a number for what doesn't begin with one. */
export const wholeNumberAtStart = (text: string): number | null =>
  text.trim() === '' ? null : Number.parseInt(text, 10);

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

export interface StepperBounds {
  min: number;
  max: number;
  step?: number;
}

/** Which way the buttons may go from here, and where to. */
export function discountSteps(text: string, { min, max, step = 1 }: StepperBounds) {
  const value = wholeNumberAtStart(text);
  return {
    isInvalid: value !== null && !(value >= min && value <= max),
    canDecrease: value !== null && value > min,
    canIncrease: value === null || value < max,
    decreased: clamp((value ?? min) - step, min, max),
    increased: clamp((value ?? min - step) + step, min, max),
  };
}

/** What stays when the field is left. */
export function committedDiscount(draft: string, { min, max }: StepperBounds): number | null {
  const value = wholeNumberAtStart(draft);
  return value === null || Number.isNaN(value) ? null : clamp(value, min, max);
}
