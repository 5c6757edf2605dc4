import type { Script } from 'node:vm';
import { chooseAct } from './acts';
import type { Cashier } from './cashier';
import { assertOwnWorkStays, findDifferences } from './comparison';
import { Crashed } from './device';
import type { Disks } from './disks';
import { disturb, doubtMoney, endDisturbances, payByPhone, payOut, workNextDoor } from './faults';
import { OUTLET_IDS } from './shop';
import { createWorld, type World } from './world';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const DAY = 24 * 60 * MINUTE;

export interface Verdict {
  /** What is wrong in the end; none when all is well. */
  faults: readonly string[];
  history: readonly string[];
}

/** One run, from its seed to the verdict. */
export async function simulate(seed: number, application: Script, disks: Disks): Promise<Verdict> {
  const world = createWorld(seed, application, disks);
  const { history } = world;
  try {
    await world.timeline.until(live(world));
    return { faults: await world.timeline.until(findDifferences(world.shop, world.cashiers)), history };
  } catch (error) {
    return { faults: [error instanceof Error ? (error.stack ?? error.message) : String(error)], history };
  }
}

async function live(world: World): Promise<void> {
  for (const cashier of world.cashiers) await cashier.begin();
  await workWithFaults(world, 15 * MINUTE);
  const copy = world.random.chance(0.1) ? world.shop.copy() : null;
  await workWithFaults(world, 10 * MINUTE);
  if (copy) {
    world.shop.putBack(copy);
    world.history.push(`${new Date(world.timeline.now).toISOString()} the server comes back from a copy`);
    await workWithFaults(world, 5 * MINUTE);
  }
  if (world.random.chance(0.2)) {
    await closeForDays(world);
    await workWithFaults(world, 10 * MINUTE);
  }
  await comeToRest(world);
}

/** Everybody sells at the same time, while lines fail, devices crash and clocks are set. */
async function workWithFaults({ random, timeline, shop, cashiers }: World, durationMs: number): Promise<void> {
  const end = timeline.now + durationMs;
  const work = async (cashier: Cashier) => {
    while (timeline.now < end) {
      await timeline.sleep(random.between(1, 240) * SECOND);
      disturb(cashier.device, random);
      doubtMoney(shop, random);
      workNextDoor(shop, random);
      payByPhone(shop, random);
      payOut(shop, random);
      await cashier.attempt(async () => {
        await cashier.begin();
        await assertOwnWorkStays(shop, cashier.device);
        if (random.chance(0.1)) await cashier.decide();
        await cashier.do(chooseAct(random, await cashier.look()));
      });
    }
  };
  await Promise.all(cashiers.map(work));
}

/** Long enough for devices to count as away, and at times for the server to forget what they have missed. */
async function closeForDays({ random, timeline, shop, cashiers, history }: World): Promise<void> {
  for (const cashier of cashiers) {
    // Off first: a device that is about to crash would do so in the middle of the look.
    cashier.device.crash();
    await cashier.leaveConflicts();
  }
  await timeline.sleep(random.between(1, 12) * DAY);
  if (random.chance(0.5)) shop.store.compact();
  history.push(`${new Date(timeline.now).toISOString()} the shop opens again`);
}

const MOST_ROUNDS = 30;

/** Nothing fails any more. Everybody syncs, and decides what only a person can, until nothing changes. */
async function comeToRest({ timeline, shop, cashiers, history }: World): Promise<void> {
  history.push(`${new Date(timeline.now).toISOString()} nothing fails from here on`);
  for (const { device } of cashiers) endDisturbances(device);
  shop.refusals.clear();
  await timeline.sleep(2 * MINUTE);
  let quietRounds = 0;
  for (let round = 0; quietRounds < 2; round += 1) {
    if (round === MOST_ROUNDS) throw new Error('The devices never come to rest.');
    const { head } = shop.store;
    let isBusy = false;
    for (const cashier of cashiers) {
      if (await workOn(cashier).catch(beganAnew)) isBusy = true;
    }
    // Some changes wait for a time, and longer each time.
    await timeline.sleep((round + 1) * MINUTE);
    const isQuiet = !isBusy && OUTLET_IDS.every((id) => shop.store.changesAfter(head, id, 1).length === 0);
    quietRounds = isQuiet ? quietRounds + 1 : 0;
  }
  // When somebody signs in, the browser's other tab loads anew.
  while (cashiers.some(({ device }) => !device.isOn)) {
    for (const cashier of cashiers) await cashier.begin().catch(beganAnew);
    await timeline.sleep(SECOND);
  }
}

/** A tab loads anew when somebody signs in at another one, also in the middle of something. */
function beganAnew(error: unknown): true {
  if (error instanceof Crashed) return true;
  throw error;
}

async function workOn(cashier: Cashier): Promise<boolean> {
  await cashier.begin();
  await cashier.sync();
  return attendTo(cashier);
}

/** Does the next thing that the till waits for. False when it waits for nothing. */
const attendTo = async (cashier: Cashier): Promise<boolean> =>
  (await cashier.decide()) ||
  (await cashier.callMissingAuthor()) ||
  (await cashier.outwaitPayment()) ||
  (await cashier.awaitsReload());
