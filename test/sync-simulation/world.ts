import type { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import { TINY } from '../../server/fixtures/tiny';
import { Cashier } from './cashier';
import { Device } from './device';
import { planPassage, setClock } from './faults';
import { createFetch } from './network';
import { Random } from './random';
import { openShop, type Shop } from './shop';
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
export function createWorld(seed: number, application: Script, disks: readonly MemoryDriver[]): World {
  const random = new Random(seed);
  const timeline = new Timeline(Date.parse('2026-03-02T08:00:00Z'));
  const shop = openShop(timeline, random);
  const history: string[] = [];
  const team = [TINY.owner, TINY.cashier, TINY.rep];
  const cashiers = disks.slice(0, random.between(2, 3)).map((disk, index) => {
    const name = `till ${index + 1}`;
    const log = (text: string) => void history.push(`${new Date(timeline.now).toISOString()} ${name} ${text}`);
    const own = random.fork();
    const fetch = createFetch(timeline, shop.site, (path) => {
      const passage = planPassage(device.line, own);
      log(`${path} ${JSON.stringify(passage)}`);
      return passage;
    });
    const device: Device = new Device({ name, application, disk, timeline, random: own, fetch, log });
    setClock(device, random);
    return new Cashier(device, team[index] ?? TINY.owner, team, own, log);
  });
  return { random, timeline, shop, cashiers, history };
}
