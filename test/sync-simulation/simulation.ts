import { Script } from 'node:vm';
import type { MemoryDriver } from '@/db/driver/node';
import { TINY } from '../../server/fixtures/tiny';
import { Device } from './device';
import { createFetch } from './network';
import { Random } from './random';
import { openShop, products, storeId } from './shop';
import { Timeline } from './timeline';

export async function simulate(seed: number, application: Script, disks: readonly MemoryDriver[]): Promise<string> {
  const random = new Random(seed);
  const timeline = new Timeline(Date.parse('2026-03-02T08:00:00Z'));
  const shop = openShop(timeline, random);
  const lines: string[] = [];
  const log = (text: string) => void lines.push(`${new Date(timeline.now).toISOString().slice(11, 23)} ${text}`);
  const device = new Device({ name: 'till 1', application, disk: disks[0] as MemoryDriver, timeline, random: random.fork(), log: t=>log('till 1 '+t),
    fetch: createFetch(timeline, shop.site, (path) => { log(path); return { delayMs: 50 }; }) });
  await timeline.until((async () => {
    await device.start();
    log('started');
    await device.run((till) => till.signIn(TINY.owner, storeId));
    log('signed in');
    const id = random.uuid();
    await device.run((till) => till.sell({ id, lines: [{ productId: products[0].id, quantity: 2 }], customerId: TINY.customerId, isOnAccount: true }));
    log('sold');
    await timeline.sleep(60_000);
    log(JSON.stringify(await device.run((till) => till.sync())));
  })()).catch((e) => log(String(e.stack)));
  log(String(shop.store.all('sales').length));
  return lines.join('\n');
}
