/** What may go wrong with an answer. */
export type Fault =
  /** The connection ends without an answer, and nothing was done. */
  | { kind: 'no-answer' }
  /** The call is carried out, and then the connection ends without an answer. */
  | { kind: 'answer-lost' }
  | { kind: 'rate-limited'; waitSeconds: number }
  | { kind: 'status'; status: number; body?: object }
  /** The call is carried out and answered after a while. */
  | { kind: 'slow'; ms: number }
  /** A page in the place of JSON, as a captive portal or a proxy sends it. */
  | { kind: 'not-json'; status?: number };

interface Planned {
  path: string | RegExp;
  fault: Fault;
  left: number;
}

/** Faults that a test has planned, by path and number of calls. */
export class Faults {
  private planned: Planned[] = [];

  /** The next `times` calls of the path go wrong. A text matches the whole path without its query. */
  next(path: string | RegExp, fault: Fault, times = 1): void {
    this.planned.push({ path, fault, left: times });
  }

  /** Every call of the path goes wrong until `clear`. */
  always(path: string | RegExp, fault: Fault): void {
    this.next(path, fault, Number.POSITIVE_INFINITY);
  }

  clear(): void {
    this.planned = [];
  }

  take(path: string): Fault | undefined {
    const found = this.planned.find((plan) =>
      typeof plan.path === 'string' ? plan.path === path : plan.path.test(path),
    );
    if (!found) return undefined;
    found.left -= 1;
    if (found.left <= 0) this.planned = this.planned.filter((plan) => plan !== found);
    return found.fault;
  }
}
