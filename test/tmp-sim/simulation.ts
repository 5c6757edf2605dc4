/*
 * Plays one seeded run from opening to verdict. Two or three tills, each with a person, a disk and
 * weather of its own, work side by side for 30 simulated minutes while networks fail and devices
 * crash. Then the weather turns fine, the tills sync in turn until nothing changes any more, and
 * server and devices are compared. `records` collects what must have survived, while `inDoubt`
 * holds a write whose end nobody saw until the device can be asked about it.
 */
import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import { TINY } from '../../server/fixtures/tiny';
import { type Act, chooseAct, type NewRecord } from './acts';
import { findDifferences } from './comparison';
import { Crashed, Device, type Till } from './device';
import { createFetch } from './network';
import { Random } from './random';
import { openShop, type Shop, storeId } from './shop';
import { Timeline } from './timeline';
import { planPassage, type Weather } from './weather';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

export interface Run {
  /** What is wrong in the end; empty when all is well. */
  faults: string[];
  history: string[];
}

interface Staffed {
  device: Device;
  person: typeof TINY.owner | typeof TINY.cashier | typeof TINY.rep;
  weather: Weather;
  /** What was being written when the device crashed. */
  inDoubt: NewRecord | null;
}

export async function simulate(seed: number, application: Script, disks: readonly MemoryDriver[]): Promise<Run> {
  const random = new Random(seed);
  const timeline = new Timeline(Date.parse('2026-03-02T08:00:00Z'));
  const history: string[] = [];
  // Keeps day and time only: `02T08:00:00.000`.
  const log = (text: string) => void history.push(`${new Date(timeline.now).toISOString().slice(8, 23)} ${text}`);
  const shop = openShop(timeline, random);
  const records: NewRecord[] = [];
  const people = [TINY.owner, TINY.cashier, TINY.rep];

  const tills = disks.slice(0, random.between(2, 3)).map((disk, index): Staffed => {
    const name = `till ${index + 1}`;
    const own = random.fork();
    const till: Staffed = {
      person: people[index] ?? TINY.owner,
      weather: 'fine',
      inDoubt: null,
      device: new Device({
        name,
        application,
        disk,
        timeline,
        random: own,
        log: (text) => log(`${name} ${text}`),
        fetch: createFetch(timeline, shop.site, (path) => {
          // The weather is read at each request, so a change already counts for the next one.
          const passage = planPassage(till.weather, own);
          log(`${name} ${path} ${JSON.stringify(passage)}`);
          return passage;
        }),
      }),
    };
    // Two in seven clocks are right; the others are wrong by anything from 3 seconds to 30 hours,
    // so devices can disagree even about the day.
    till.device.clockOffsetMs = random.pick([0, 0, 3000, -90_000, 40 * MINUTE, -26 * HOUR, 30 * HOUR]);
    return till;
  });

  async function open({ device, person }: Staffed): Promise<void> {
    if (!device.isOn) await device.start();
    await device.run((till) => till.signIn(person, storeId));
  }

  async function doAct(till: Staffed, act: Act): Promise<void> {
    log(`${till.device.name} ${act.title}`);
    // Set before the write and cleared after it. If the act throws, the record stays here for
    // `settleDoubt`, which must run before the next act overwrites it.
    till.inDoubt = act.record ?? null;
    await till.device.run(act.run);
    till.inDoubt = null;
    if (act.record) records.push(act.record);
  }

  async function settleDoubt(till: Staffed): Promise<void> {
    const { inDoubt } = till;
    if (!inDoubt) return;
    // Only the device can tell whether the write was completed. If it has the row, the server must
    // get it too; if not, nothing is expected. The doubt is cleared after the answer, so a crash
    // during the question leaves it open.
    if (await till.device.run((app) => app.has(inDoubt.table, inDoubt.id))) records.push(inDoubt);
    till.inDoubt = null;
  }

  async function work(till: Staffed, until: number): Promise<void> {
    const { device } = till;
    // The time is checked only between acts, so the last one may end later than `until`.
    while (timeline.now < until) {
      await timeline.sleep(random.between(2, 300) * 1000);
      if (random.chance(0.25)) {
        till.weather = random.weighted({ fine: 3, rough: 4, 'no-internet': 1, 'no-network': 2 });
        // Without internet the device still believes it is connected, and learns otherwise only
        // from its lost requests.
        device.hasNetwork = till.weather !== 'no-network';
      }
      // Set before the device is opened, so the crash can fall into the sign-in as well as into
      // the act.
      if (random.chance(0.1)) device.crashAfter(random.between(1, 400));
      try {
        await open(till);
        await settleDoubt(till);
        const customers = await device.read(
          'SELECT id FROM customers WHERE deleted_at IS NULL AND is_default = 0 ORDER BY id',
        );
        const ids = customers.map((customer) => String(customer.id));
        await doAct(till, chooseAct(shop, ids, random));
      } catch (error) {
        // A crash is part of the plan and passes in silence. Other errors go to the history but
        // are no faults in themselves; what counts is the state at the end.
        if (!(error instanceof Crashed)) log(`${device.name} can't: ${error instanceof Error ? error.stack : error}`);
      }
    }
  }

  /** Somebody looks at what the device shows as stopped, and decides one thing after the other. */
  async function decide({ device }: Staffed): Promise<boolean> {
    // Takes only the first; the list is read anew in the next round, as a decision may change what
    // else is stopped.
    const [stopped] = await device.run((app) => app.listStopped());
    if (!stopped) return false;
    if (!stopped.why || stopped.choices.length === 0) throw new Error(`Nobody learns why ${stopped.id} stopped.`);
    const choice = random.pick(stopped.choices);
    log(`${device.name} decides ${choice} for ${stopped.id}: ${stopped.why}`);
    await device.run((app) => app.decide(stopped.id, choice));
    return true;
  }

  async function settle(): Promise<void> {
    for (const till of tills) {
      till.weather = 'fine';
      till.device.hasNetwork = true;
      // Takes back a crash that was planned during the work and hasn't come yet.
      till.device.crashAfter(Number.POSITIVE_INFINITY);
    }
    await timeline.sleep(5 * MINUTE);
    for (let round = 0; round < 20; round += 1) {
      const before = shop.store.head;
      let hasDecided = false;
      for (const till of tills) {
        await open(till);
        await settleDoubt(till);
        const result = await till.device.run((app) => app.sync());
        log(`${till.device.name} synced: ${JSON.stringify(result)}`);
        // `decide` stands first on purpose: the other way round, one till's decision would keep
        // the later tills from deciding in this round.
        if (result.status === 'success' || result.status === 'partial') hasDecided = (await decide(till)) || hasDecided;
      }
      await timeline.sleep(10 * MINUTE);
      // At rest means a round without a decision and without a new change on the server. The first
      // two rounds never count, so there are at least three.
      if (round > 1 && !hasDecided && shop.store.changesAfter(before, storeId, 1).length === 0) return;
    }
    throw new Error('The devices never come to rest.');
  }

  try {
    // Only `until` moves the clock; without it the first `sleep` inside would never end.
    await timeline.until(
      (async () => {
        for (const till of tills) await open(till);
        // The end is worked out before any time passes, so all tills stop at the same moment.
        await Promise.all(tills.map((till) => work(till, timeline.now + 30 * MINUTE)));
        log('--- all is well from here on');
        await settle();
      })(),
    );
    // The clock stands still by now, so reading a device here must not depend on planned time.
    const faults = await findDifferences(shop, tills.map(({ device }) => device), records);
    // For a closer look: statements from the environment, divided by semicolons, run on every
    // device, and their rows join the history.
    for (const sql of (process.env.SQL ?? '').split(';').filter(Boolean)) for (const till of tills) for (const row of await till.device.read(sql)) log(`SQL ${till.device.name} ${JSON.stringify(row)}`);
    return { faults, history };
  } catch (error) {
    // A run that breaks off reports its error as the only fault, and keeps the history that led
    // there.
    return { faults: [String(error instanceof Error ? error.stack : error)], history };
  } finally {
    // Also after a failure, every device is switched off, because the next seed uses the same
    // disks.
    for (const { device } of tills) device.crash();
  }
}
