import { randomInt } from 'node:crypto';
import { badRequest } from '../http/errors';
import type { AttemptLimit } from './attempt-limit';
import { dropOldest } from './drop-oldest';
import { sameText } from './passcodes';
import { phoneKey, samePhone } from './phone';

/** A text that a real server would send by SMS or email. */
export interface SentMessage {
  to: string;
  text: string;
  code?: string;
}

const CODE_MINUTES = 10;
/** Numbers of one repeated digit belong to nobody; they may register as demo accounts with a code that is known. */
const DEMO_CODE = '807392';

const isDemoNumber = (phone: string): boolean => {
  const last = phoneKey(phone).slice(-6);
  return last.length === 6 && [...last].some((digit) => last.split(digit).length - 1 >= 5);
};

/** However a number is spelt, all guesses at it count together. */
const subjectOf = (purpose: string, to: string) => `${purpose}/${to.includes('@') ? to : phoneKey(to)}`;

/** Codes that prove a phone number or an email address. There is no SMS here: whoever runs the server reads them. */
export class OneTimeCodes {
  private readonly codes = new Map<string, { to: string; code: string; until: number }>();

  constructor(
    private readonly now: () => Date,
    private readonly attempts: AttemptLimit,
    private readonly deliver: (message: SentMessage) => void,
  ) {}

  send(purpose: string, to: string, options: { isDemo?: boolean } = {}): void {
    const code = options.isDemo && isDemoNumber(to) ? DEMO_CODE : String(randomInt(0, 1_000_000)).padStart(6, '0');
    const subject = subjectOf(purpose, to);
    const now = this.now().getTime();
    this.codes.delete(subject);
    this.codes.set(subject, { to, code, until: now + CODE_MINUTES * 60_000 });
    dropOldest(this.codes, ({ until }) => until < now);
    this.deliver({ to, code, text: `${code} is your Vesk code. It is valid for ${CODE_MINUTES} minutes.` });
  }

  /** Accepts a code once. One that serves again, as its answer may be lost, is ended by what it was for. */
  confirm(purpose: string, to: string, given: string, { servesAgain = false } = {}): void {
    const subject = subjectOf(purpose, to);
    this.attempts.check(subject);
    const sent = this.codes.get(subject);
    // The last nine digits can be another person's too, who must not get in with the code that was sent to them.
    const isTheirs = sent && (sent.to === to || samePhone(sent.to, to));
    if (!isTheirs || sent.until < this.now().getTime() || !sameText(sent.code, given)) {
      this.attempts.failed(subject);
      throw badRequest('That code is wrong or has expired.', { code: 'invalid_code' });
    }
    this.attempts.succeeded(subject);
    if (!servesAgain) this.end(purpose, to);
  }

  end(purpose: string, to: string): void {
    this.codes.delete(subjectOf(purpose, to));
  }
}
