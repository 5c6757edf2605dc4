/*
 * Builds the setting for one seeded run: a clock, a server, and cashiers at devices whose requests
 * reach that server through a planned passage. The cashiers share one history and one list of
 * requests. Shop, devices and choices draw from the same random stream, so another draw in between
 * changes all that follows for a seed.
 */
import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import { TINY } from '../../server/fixtures/tiny';
import { Browser } from './browser';
import { Cashier } from './cashier';
import { type Computer, newComputer } from './computer';
import { Device } from './device';
import type { Disks } from './disks';
import { planPassage, setClock } from './faults';
import type { Request } from './ledger/outcomes';
import { createFetch } from './network';
import { Random } from './random';
import { OTHER_OUTLET_ID, openShop, type Shop, storeId } from './shop';
import { Timeline } from './timeline';

export interface World {
  random: Random;
  timeline: Timeline;
  shop: Shop;
  cashiers: readonly Cashier[];
  /** All that happened, for whoever looks for the cause of a fault. */
  history: string[];
}

/** A shop with its server, and two or three people with a device each. */
export function createWorld(seed: number, application: Script, disks: Disks): World {
  const random = new Random(seed);
  const timeline = new Timeline(Date.parse('2026-03-02T08:00:00Z'));
  const shop = openShop(timeline, random);
  const history: string[] = [];
  const requests: Request[] = [];
  const team = [TINY.owner, TINY.cashier, TINY.rep];
  const open = (name: string, disk: MemoryDriver, computer: Computer, browser?: Browser) => {
    const log = (text: string) => void history.push(`${new Date(timeline.now).toISOString()} ${name} ${text}`);
    const own = random.fork();
    // The callback reads `device`, which is declared below, so no request may be made before its
    // constructor has returned.
    const fetch = createFetch(timeline, shop.site, (path) => {
      const passage = planPassage(device.computer.line, own);
      log(`${path} ${JSON.stringify(passage)}`);
      return passage;
    });
    const device: Device = new Device({
      name,
      computer,
      application,
      disk,
      timeline,
      random: own,
      fetch,
      log,
      browser,
    });
    setClock(device, random);
    return new Cashier(device, team, own, log, requests);
  };
  const cashiers = disks.phones.slice(0, random.between(2, 3)).flatMap((disk, index) => {
    // Only the third device can stand in the other outlet; with two devices all are in the same
    // one.
    const outletId = index === 2 && random.chance(0.5) ? OTHER_OUTLET_ID : storeId;
    const [name, computer] = [`till ${index + 1}`, newComputer(outletId, team[index] ?? TINY.owner)];
    // In three of ten runs the first till becomes two cashiers, who share computer, browser and
    // disk. So three devices can give four cashiers, and the first phone disk then stays unused.
    if (index > 0 || !random.chance(0.3)) return [open(name, disk, computer)];
    // One of them sells in a browser with two tabs.
    const browser = new Browser(computer, timeline, disks.browser);
    return [name, `${name}, tab 2`].map((tab) => open(tab, disks.browser, computer, browser));
  });
  return { random, timeline, shop, cashiers, history };
}
