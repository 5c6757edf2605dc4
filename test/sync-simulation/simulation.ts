import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import { TINY } from '../../server/fixtures/tiny';
import { chooseAct } from './acts';
import { Cashier } from './cashier';
import { assertOwnWorkStays, findDifferences } from './comparison';
import { Device } from './device';
import { createFetch } from './network';
import { Random } from './random';
import { openShop, type Shop, storeId } from './shop';
import { Timeline } from './timeline';
import { planPassage } from './weather';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export interface Verdict {
  /** What is wrong in the end; none when all is well. */
  faults: readonly string[];
  /** All that happened, for whoever looks for the cause. */
  history: readonly string[];
}

interface World {
  random: Random;
  timeline: Timeline;
  shop: Shop;
  cashiers: readonly Cashier[];
  log: (text: string) => void;
}

/** One run from its seed to the verdict. */
export async function simulate(seed: number, application: Script, disks: readonly MemoryDriver[]): Promise<Verdict> {
  const history: string[] = [];
  const world = createWorld(seed, application, disks, history);
  const { timeline, shop, cashiers } = world;
  try {
    await timeline.until(live(world));
    const faults = await findDifferences(shop, cashiers);
    for (const sql of (process.env.SQL ?? '').split(';').filter(Boolean))
      for (const { device } of cashiers)
        for (const row of await device.read(sql)) world.log(`SQL ${device.name} ${JSON.stringify(row)}`);
    return { faults, history };
  } catch (error) {
    return { faults: [error instanceof Error ? (error.stack ?? error.message) : String(error)], history };
  }
}

async function live(world: World): Promise<void> {
  const { random, cashiers } = world;
  for (const cashier of cashiers) await cashier.begin();
  await workInAnyWeather(world, 25 * MINUTE);
  if (random.chance(0.2)) {
    await closeForDays(world);
    await workInAnyWeather(world, 10 * MINUTE);
  }
  await comeToRest(world);
}

function createWorld(seed: number, application: Script, disks: readonly MemoryDriver[], history: string[]): World {
  const random = new Random(seed);
  const timeline = new Timeline(Date.parse('2026-03-02T08:00:00Z'));
  const shop = openShop(timeline, random);
  const log = (text: string) => void history.push(`${new Date(timeline.now).toISOString()} ${text}`);
  const people = [TINY.owner, TINY.cashier, TINY.rep].slice(0, random.between(2, 3));
  const cashiers = people.map((person, index) => {
    const name = `till ${index + 1}`;
    const disk = disks[index];
    if (!disk) throw new Error('there are more people than disks');
    const own = random.fork();
    const note = (text: string) => log(`${name} ${text}`);
    const fetch = createFetch(timeline, shop.site, (path) => {
      const passage = planPassage(cashier.weather, own);
      note(`${path} ${JSON.stringify(passage)}`);
      return passage;
    });
    const device = new Device({ name, application, disk, timeline, random: own, fetch, log: note });
    const cashier: Cashier = new Cashier(device, person, own, note);
    device.clockOffsetMs = chooseClockOffset(random);
    return cashier;
  });
  return { random, timeline, shop, cashiers, log };
}

/** Right, a little off, or on another day. */
const chooseClockOffset = (random: Random): number =>
  random.pick([0, 0, 3 * SECOND, -90 * SECOND, 40 * MINUTE, -5 * HOUR, -26 * HOUR, 30 * HOUR]);

/** Everybody sells at the same time, while lines fail, devices crash and clocks are set. */
async function workInAnyWeather({ random, timeline, shop, cashiers }: World, durationMs: number): Promise<void> {
  const end = timeline.now + durationMs;
  const work = async (cashier: Cashier) => {
    const { device } = cashier;
    while (timeline.now < end) {
      await timeline.sleep(random.between(1, 240) * SECOND);
      if (random.chance(0.25)) {
        cashier.setWeather(random.weighted({ fine: 3, rough: 4, 'no-internet': 1, 'no-network': 2 }));
      }
      if (random.chance(0.12)) device.crashAfter(random.between(1, 400));
      if (random.chance(0.03)) device.clockOffsetMs = chooseClockOffset(random);
      await cashier.attempt(async () => {
        await cashier.begin();
        await assertOwnWorkStays(device);
        if (random.chance(0.1)) await cashier.decide();
        await cashier.do(chooseAct(random, shop, await listCustomers(cashier)));
      });
    }
  };
  await Promise.all(cashiers.map(work));
}

async function listCustomers({ device }: Cashier): Promise<string[]> {
  const rows = await device.read(
    'SELECT id FROM customers WHERE deleted_at IS NULL AND is_default = 0 AND is_active = 1 ORDER BY id',
  );
  return rows.map(({ id }) => String(id));
}

/** Long enough that some devices, or the server, no longer know what the others did last. */
async function closeForDays({ random, timeline, shop, cashiers, log }: World): Promise<void> {
  for (const { device } of cashiers) device.crash();
  await timeline.sleep(random.between(1, 12) * DAY);
  if (random.chance(0.5)) {
    log('the server forgets its history');
    shop.store.compact();
  }
}

const MOST_ROUNDS = 30;

/** Nothing fails any more. Everybody syncs, and decides what only a person can, until nothing changes. */
async function comeToRest({ timeline, shop, cashiers, log }: World): Promise<void> {
  log('nothing fails from here on');
  for (const cashier of cashiers) {
    cashier.setWeather('fine');
    cashier.device.crashAfter(Number.POSITIVE_INFINITY);
  }
  await timeline.sleep(2 * MINUTE);
  let quietRounds = 0;
  for (let round = 0; quietRounds < 2; round += 1) {
    if (round === MOST_ROUNDS) throw new Error('The devices never come to rest.');
    const { head } = shop.store;
    let hasDecided = false;
    for (const cashier of cashiers) {
      await cashier.begin();
      const { status, errorMessage } = await cashier.device.run((till) => till.sync());
      log(`${cashier.device.name} has synced: ${status} ${errorMessage ?? ''}`);
      if (await cashier.decide()) hasDecided = true;
    }
    await timeline.sleep(10 * MINUTE);
    const isQuiet = !hasDecided && shop.store.changesAfter(head, storeId, 1).length === 0;
    quietRounds = isQuiet ? quietRounds + 1 : 0;
  }
}
