import type { Act, Entry } from './acts';
import { Crashed, type Device, type Till } from './device';
import type { Random } from './random';
import { storeId } from './shop';
import type { Person, StoppedChange } from './till';
import type { Weather } from './weather';

/** What a person is told in plain words, and tries again later. */
const TOLD = ['ApiError', 'OfflinePasscodeError', 'OfflineReadOnlyError'];

/** Somebody who works at a device, and goes by what it reported as recorded. */
export class Cashier {
  weather: Weather = 'fine';
  readonly entries: Entry[] = [];
  /** What was being written when the device crashed. */
  private inDoubt: Entry | null = null;

  constructor(
    readonly device: Device,
    private readonly person: Person,
    private readonly random: Random,
    private readonly log: (text: string) => void,
  ) {}

  setWeather(weather: Weather): void {
    this.weather = weather;
    this.device.hasNetwork = weather !== 'no-network';
  }

  /** Gets the device to where somebody can sell, whatever state it was in. */
  async begin(): Promise<void> {
    const { device, person, inDoubt } = this;
    if (!device.isOn) await device.start();
    await device.run((till) => till.signIn(person, storeId));
    if (inDoubt && (await device.run((till) => till.has(inDoubt)))) this.entries.push(inDoubt);
    this.inDoubt = null;
  }

  async do({ title, entry, run }: Act): Promise<void> {
    this.log(title);
    this.inDoubt = entry ?? null;
    await this.device.run(run);
    this.inDoubt = null;
    if (entry) this.entries.push(entry);
  }

  /** False when the device crashed or had to say no; anything else that goes wrong is a fault of the application. */
  async attempt(work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      if (!(error instanceof Crashed) && !(error instanceof Error && TOLD.includes(error.name))) throw error;
      this.log(`can't go on: ${error.message}`);
      return false;
    }
  }

  /** Looks at what the device shows as stopped, and decides about the first. False when there is nothing. */
  async decide(): Promise<boolean> {
    const [stopped] = await this.device.run((till) => till.listStopped());
    if (!stopped) return false;
    const choice = this.choose(stopped);
    this.log(`decides ${choice} for ${stopped.id}: ${stopped.why}`);
    await this.device.run((till: Till) => till.decide(stopped.id, choice));
    return true;
  }

  private choose({ id, why, choices }: StoppedChange) {
    if (!why || choices.length === 0) throw new Error(`${this.device.name}: nobody learns why ${id} stopped`);
    return this.random.pick(choices);
  }
}
