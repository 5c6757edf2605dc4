import { setTimeout as wait } from 'node:timers/promises';
import appConfig from '../../app.config';
import type { Phone } from './device';
import type { Running } from './engine';

/** Somebody with a phone: reads what stands there, waits for it as people do, and touches it. */
export class Person {
  #running: Running | null = null;

  constructor(
    readonly phone: Phone,
    private readonly start: (phone: Phone) => Promise<Running>,
  ) {}

  get hands() {
    if (!this.#running) throw new Error('The application is not running.');
    return this.#running.hands;
  }

  async open(): Promise<void> {
    this.phone.crash = null;
    this.#running = await this.start(this.phone);
  }
  kill(): void {
    this.#running?.kill();
    this.#running = null;
  }
  /** Kills it after another look: what crashes it may come a moment after the last thing that was waited for. */
  async end(): Promise<void> {
    await this.read();
    if (this.phone.crash) throw new Error(`The application crashed: ${this.phone.crash}`);
    this.kill();
  }

  screen = () => this.hands.read().join(' | ');

  see = (text: string, seconds?: number) => this.until(`“${text}” is there`, () => this.hands.sees(text), seconds);
  seeNoMore = (text: string) => this.until(`“${text}” is gone`, () => !this.hands.sees(text));

  /** What is there instead is the failure. */
  async until(what: string, isTrue: () => boolean, seconds = 60): Promise<void> {
    for (const end = Date.now() + seconds * 1000; !isTrue(); await wait(50)) {
      if (this.phone.crash) throw new Error(`Waited until ${what}. The application crashed: ${this.phone.crash}`);
      if (Date.now() > end) throw new Error(`Waited until ${what}. On the screen stood: ${this.screen()}`);
    }
  }

  /** The application refuses presses on what has only just come, and people read first. */
  async read(): Promise<string> {
    let before = this.screen();
    for (let tries = 0; tries < 10; tries += 1) {
      await wait(400);
      const now = this.screen();
      if (now === before) break;
      before = now;
    }
    return before;
  }

  async tap(text: string, seconds?: number): Promise<void> {
    await this.see(text, seconds);
    await this.read();
    await this.#touch(text);
  }

  async #touch(text: string): Promise<void> {
    const touched = this.hands.press(text);
    await wait(60);
    this.hands.letGo(touched);
    await wait(100);
  }

  async back(): Promise<void> {
    await this.read();
    this.hands.back();
  }

  scan(code: string): void {
    const outcome = this.hands.scan(code);
    if (!outcome.startsWith('typed')) throw new Error(`Scanned ${code}: ${outcome}. On the screen: ${this.screen()}`);
  }

  /** A link into the application, as from a message. */
  follow = (address: string) => this.hands.openLink(`${appConfig.scheme}://${address}`);

  async type(label: string, text: string): Promise<void> {
    await this.see(label);
    this.hands.type(label, text);
    await wait(100);
  }

  async signIn({ phone, passcode }: { phone: string; passcode: string }): Promise<void> {
    await this.type('Mobile number', phone);
    await this.tap('Continue');
    // Its digits are pressed without a look.
    for (const digit of passcode) {
      await this.see(digit);
      await this.#touch(digit);
    }
  }
}
