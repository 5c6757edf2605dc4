import type { Outcome } from './operation';

/** Answers that a test has planned for pushed rows, for refusals whose cause is hard to stage. */
export class Refusals {
  private planned: { entityType: string; outcome: Outcome; left: number }[] = [];

  /** The next `times` rows of the kind are not saved and get this answer. */
  next(entityType: string, outcome: Omit<Outcome, 'success'>, times = 1): void {
    this.planned.push({ entityType, outcome: { success: false, ...outcome }, left: times });
  }

  clear(): void {
    this.planned = [];
  }

  take(entityType: string): Outcome | undefined {
    const found = this.planned.find((plan) => plan.entityType === entityType);
    if (!found) return undefined;
    found.left -= 1;
    if (found.left <= 0) this.planned = this.planned.filter((plan) => plan !== found);
    return found.outcome;
  }
}
