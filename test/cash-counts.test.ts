import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { runLocalMigrations } from '@/db/migrations';
import { onTurn } from '@/db/on-turn';
import { useTestDb } from '@/db/testing';
import '@/services/session';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { authService } from '@/services/access/auth';
import { recordCustomerSettlement } from '@/services/receivables';
import { createCashCounter } from '@/services/reports/cash-up/save';
import { loadCashUpSummary } from '@/services/reports/cash-up/summary';
import { cocoaFor, sell } from '@/services/sales/testing';
import { writeCashierDayStartedAt } from '@/services/sales/till/cashier-day';
import { voidTransaction } from '@/services/sales/void-sale';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow, readRows } from '@/services/sync/background-sync/pull/testing';
import { useAuthStore } from '@/stores/auth-store';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { goOffline, goOnline } from './offline';
import { Random } from './sync-simulation/random';
import { openTill, type Till } from './tills';
import { undo } from './undo';

/**
 * Made-up days of one cashier at one till, held against the notes in the drawer:
 *
 *   SEED=12 npx vitest run test/cash-counts.test.ts
 *
 * SEEDS=500 FROM=1000 runs so many that nobody has seen yet.
 */
const { SEED, SEEDS = '12', FROM = '1' } = process.env;
const seeds = SEED ? [Number(SEED)] : Array.from({ length: Number(SEEDS) }, (_, index) => Number(FROM) + index);

// How fast the till's clock is. It can't be measured by the dates of made-up answers.
const clock = vi.hoisted(() => ({ aheadMs: 0 }));
vi.mock('@/lib/api/server-clock', async (original) => ({
  ...(await original<typeof import('@/lib/api/server-clock')>()),
  serverClockOffsetMs: () => clock.aheadMs,
  onServerClock: (ms: number) => ms - clock.aheadMs,
}));
// Without a network it tries again at once: the pauses took a third of the days beside an owner.
vi.mock('@/lib/api/api-retry-policy', async (original) => ({
  ...(await original<typeof import('@/lib/api/api-retry-policy')>()),
  waitForRetry: async () => true,
}));

const HOUR = 3_600_000;
const { storeId, customerId, walkInId, cashier, owner } = TINY;
useTestDb();
let trueTime = 0;
let server: TestServer;
let till: Till;

function itIs(time: number | string) {
  trueTime = typeof time === 'number' ? time : Date.parse(`2026-03-10T${time}:00Z`);
  vi.useFakeTimers({ toFake: ['Date'], now: trueTime + clock.aheadMs });
}

async function begin(aheadMs: number) {
  clock.aheadMs = aheadMs;
  itIs('08:00');
  server = await startTestServer({ now: () => new Date(++trueTime) });
  const pack_rights = ['orders:refund', 'sales:void'];
  server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, pack_rights }));
  till = await openTill(server, 'till');
}

const count = (countedCents: number) => createCashCounter()({ storeId, countedCents });
const expected = async () => (await loadCashUpSummary(storeId, cashier.id)).cashExpectedCents;

beforeEach(() => {
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

it('finds nothing missing in a count made without a network, whatever was sold after it', async () => {
  await begin(HOUR);
  await till(async () => {
    goOffline();
    itIs('09:00');
    await sell(cocoaFor(10_000, 'cash'));
    itIs('12:00');
    await count(10_000);
    // The server may still be one that holds all that it is sent against the till's own clock.
    const sent = await readRow('sync_queue', "entity_type = 'cash_ups'");
    expect(JSON.parse(String(sent?.payload))).toMatchObject({ period_end: new Date().toISOString() });
    itIs('12:10');
    await sell(cocoaFor(2000, 'cash'));
    itIs('12:20');
    goOnline(server.url);
    await runSyncCycle('manual');
    await runSyncCycle('manual');
  });
  expect(server.store.all('cash_ups')).toMatchObject([{ cash_counted_cents: 10_000, cash_variance_cents: 0 }]);
});

/** Earlier servers left the money of a sale on the till's clock. */
const updateFromEarlierRelease = () =>
  onTurn('update', async (db) => {
    await db.execAsync(`DELETE FROM applied_repairs WHERE id = 'sales.paid_at_checkout';
      UPDATE sales SET store_funds_received_at = (SELECT created_at FROM transactions WHERE id = sales.id)`);
    await runLocalMigrations(db, { force: true });
  });

it.each([
  ['', async () => {}],
  [', also when the application was updated since', updateFromEarlierRelease],
])('asks once for the cash of a sale just before the last count%s', async (_, update) => {
  await begin(HOUR);
  await till(async () => {
    itIs('11:50');
    await sell(cocoaFor(3000, 'cash'));
    await runSyncCycle('manual');
    itIs('12:00');
    await count(3000);
    await runSyncCycle('manual');
    await update();
    goOffline();
    itIs('16:00');
    await sell(cocoaFor(5000, 'cash'));
    itIs('17:00');
    expect(await expected()).toBe(5000);
  });
});

const takeBack = (saleId: string) => undo('return_everything', saleId, 'cash');

interface Sale {
  id: string;
  cents: number;
}

async function workDays(seed: number, history: string[]) {
  const random = new Random(seed);
  await begin(random.pick([0, 0, HOUR, 10 * 60_000, -HOUR]));
  const note = (what: string) => history.push(`${new Date(trueTime).toISOString().slice(5, 16)} ${what}`);
  // A payment on an account keeps its till's time there, and a wrong clock may put it on the other side of a count.
  const isClockRight = clock.aheadMs === 0;
  let inDrawer = 0;
  const sales: (Sale & { isNamed: boolean })[] = [];
  const pay = async (cents: number) => {
    const money = { amountCents: cents, type: 'payment' } as const;
    await recordCustomerSettlement({ storeId, customerId, recordedBy: cashier.id, money, idempotencyKey: newId() });
    note(`is paid ${cents} on account`);
    inDrawer += cents;
  };
  const countNotes = async () => {
    const asked = await expected();
    note(`counts ${inDrawer}, asked for ${asked}`);
    expect(asked).toBe(inDrawer);
    await count(inDrawer);
    inDrawer = 0;
  };
  const giveBack = async (isVoid: boolean) => {
    const at = sales.findIndex((sale) => sale.cents <= inDrawer && (isVoid || !sale.isNamed) && random.chance(0.6));
    const [sale] = at < 0 ? [] : sales.splice(at, 1);
    if (!sale) return;
    note(`${isVoid ? 'voids' : 'takes back'} ${sale.cents}`);
    await (isVoid ? voidTransaction : takeBack)(sale.id);
    inDrawer -= sale.cents;
  };
  const acts = {
    sell: async () => {
      const [price, isNamed] = [random.between(1, 200) * 100, isClockRight && random.chance(0.3)];
      // Whoever is known leaves their change as credit.
      const cents = isNamed ? price + 700 : price;
      const buyer = isNamed ? { changeToCredit: true, newCredit: 700 } : { customer_id: walkInId };
      note(`sells for ${price}, and takes ${cents}`);
      sales.push({ id: await sell(cocoaFor(price, 'cash', cents, buyer)), cents, isNamed });
      inDrawer += cents;
    },
    pay: async () => (isClockRight ? pay(random.between(1, 50) * 100) : undefined),
    wallet: async () => void (await sell(cocoaFor(900, 'on_account', 0))),
    void: () => giveBack(true),
    return: () => giveBack(false),
    count: countNotes,
    offline: async () => {
      note('is offline');
      goOffline();
    },
    online: async () => {
      note('is online');
      goOnline(server.url);
      server.faults.clear();
      if (random.chance(0.3)) server.faults.next(/push$/, { kind: 'answer-lost' });
      await runSyncCycle('manual').catch(() => {});
    },
  };
  await till(async () => {
    for (let day = 0; day < 3; day += 1) {
      itIs(Date.parse('2026-03-10T08:00:00Z') + day * 24 * HOUR);
      for (let act = random.between(4, 12); act > 0; act -= 1) {
        itIs(trueTime + random.between(5, 50) * 60_000);
        await random.pick([acts.sell, acts.sell, acts.sell, acts.pay, ...Object.values(acts)])();
      }
      itIs(trueTime + 10 * 60_000);
      await countNotes();
    }
    server.faults.clear();
    goOnline(server.url);
    for (let cycle = 0; cycle < 3; cycle += 1) await runSyncCycle('manual');
    expect(await expected()).toBe(0);
  });
  const found = server.store.all('cash_ups').map(({ cash_variance_cents: cents }) => cents);
  expect(
    found.every((cents) => cents === 0),
    `on the server: ${found}`,
  ).toBe(true);
}

/** Each device is counted for itself, before it has heard of the other one's count. */
async function workOnTwoDevices(seed: number, history: string[]) {
  const random = new Random(seed);
  await begin(0);
  const devices = [
    { name: 'till', at: till, notes: 0, sales: [] as Sale[] },
    { name: 'tablet', at: await openTill(server, 'tablet'), notes: 0, sales: [] as Sale[] },
  ];
  const note = (what: string) => history.push(`${new Date(trueTime).toISOString().slice(5, 16)} ${what}`);
  for (let day = 0; day < 2; day += 1) {
    itIs(Date.parse('2026-03-10T08:00:00Z') + day * 24 * HOUR);
    for (const device of [...devices, ...devices, ...devices]) {
      await device.at(async () => {
        if (random.chance(0.7)) await runSyncCycle('manual');
        goOffline();
        for (let act = random.between(0, 3); act > 0; act -= 1) {
          itIs(trueTime + 600_000);
          const sale = random.chance(0.3) ? device.sales.find(({ cents }) => cents <= device.notes) : undefined;
          const cents = random.between(1, 200) * 100;
          note(`${device.name} ${sale ? `voids ${sale.cents}` : `sells for ${cents}`}`);
          if (sale) {
            device.sales.splice(device.sales.indexOf(sale), 1);
            await voidTransaction(sale.id);
          } else device.sales.push({ id: await sell(cocoaFor(cents, 'cash')), cents });
          device.notes += sale ? -sale.cents : cents;
        }
      });
    }
    for (const device of devices) {
      await device.at(async () => {
        goOffline();
        itIs(trueTime + 600_000);
        note(`${device.name} counts ${device.notes}, asked for ${await expected()}`);
        await count(device.notes);
        device.notes = 0;
      });
    }
    for (const { at } of [...devices, ...devices]) await at(() => runSyncCycle('manual'));
  }
  const found = server.store.all('cash_ups').map(({ cash_variance_cents: cents }) => cents);
  expect(found).toEqual(found.map(() => 0));
}

/** What lies in the drawer in the morning, and is no part of any count. */
const CHANGE = 20_000;

/**
 * The owner ends no shift. On a phone of their own they take back what the cashier sold, with notes out of the drawer that
 * the phone names; the till may count before it has heard of that.
 */
async function workBesideOwner(seed: number, history: string[]) {
  const random = new Random(seed);
  await begin(0);
  const phone = await openTill(server, 'phone', owner);
  const signedIn =
    (user: typeof cashier | typeof owner, device: Till): Till =>
    (work) =>
      device(() => {
        useAuthStore.setState({ user });
        return work();
      });
  const [asCashier, asOwner] = [signedIn(cashier, till), signedIn(owner, phone)];
  const note = (what: string) => history.push(`${new Date(trueTime).toISOString().slice(5, 16)} ${what}`);
  let inDrawer = 0;
  const sales: (Sale & { isOrder: boolean; by: string })[] = [];
  const sellOne = async (cashier_id: string) => {
    const [cents, isOrder] = [random.between(1, 200) * 100, random.chance(0.4)];
    note(
      `${cashier_id === owner.id ? 'the owner' : 'the cashier'} ${isOrder ? 'takes an order' : 'sells'} for ${cents}`,
    );
    const way = isOrder ? { fulfillmentMode: 'deliver_later' } : { customer_id: walkInId };
    const id = await sell(cocoaFor(cents, 'cash', cents, { cashier_id, ...way }));
    sales.push({ id, cents, isOrder, by: cashier_id });
    if (cashier_id === cashier.id) inDrawer += cents;
  };
  const takeBackAsOwner = async (notes = inDrawer) => {
    const known = (await readRows('SELECT id FROM transactions')).map(({ id }) => id);
    const sale = sales.find(({ id, cents }) => known.includes(id) && cents <= notes && random.chance(0.6));
    if (!sale) return {};
    sales.splice(sales.indexOf(sale), 1);
    const way = sale.isOrder ? 'cancel_whole_order' : 'return_everything';
    const { drawers = [], drawerCashCents } = await undo(way, sale.id, 'cash', 2, owner.id);
    const [drawerOf] = drawers;
    // What the phone doesn't know to be in the drawers, the owner brings.
    const cents = Math.min(sale.cents, drawerCashCents ?? 0);
    note(`the owner takes back ${cents}, out of the drawer of ${drawerOf?.userId ?? 'nobody'}`);
    if (drawerOf?.userId === cashier.id) inDrawer -= cents;
    return { soldBy: sale.by, paidBy: drawerOf?.userId };
  };
  /** The cashier has begun the day at the till, and it is the owner who makes its first sale there. */
  const openShop = async () => {
    await writeCashierDayStartedAt(storeId, cashier.id, nowIso());
    await authService.login({ ...owner, storeId });
    useAuthStore.setState({ user: owner });
    await sell(cocoaFor(CHANGE, 'cash', CHANGE, { cashier_id: owner.id, customer_id: walkInId }));
    itIs(trueTime + 600_000);
    const { soldBy, paidBy } = await takeBackAsOwner(CHANGE);
    expect(paidBy).toBe(soldBy);
    await runSyncCycle('manual');
  };
  for (let day = 0; day < 3; day += 1) {
    itIs(Date.parse('2026-03-10T08:00:00Z') + day * 24 * HOUR);
    if (random.chance(0.5)) await till(openShop);
    for (let round = 0; round < 3; round += 1) {
      await asCashier(async () => {
        if (random.chance(0.7)) await runSyncCycle('manual');
        if (random.chance(0.3)) goOffline();
        for (let act = random.between(1, 4); act > 0; act -= 1) {
          itIs(trueTime + 600_000);
          await sellOne(cashier.id);
        }
        if (random.chance(0.8)) await runSyncCycle('manual').catch(() => {});
      });
      await asOwner(async () => {
        await runSyncCycle('manual');
        itIs(trueTime + 600_000);
        if (random.chance(0.3)) await sellOne(owner.id);
        await takeBackAsOwner();
        if (random.chance(0.7)) await runSyncCycle('manual');
      });
    }
    await asCashier(async () => {
      const hasHeard = random.chance(0.5);
      if (hasHeard) await runSyncCycle('manual');
      else goOffline();
      itIs(trueTime + 600_000);
      note(`the cashier counts ${inDrawer}, asked for ${await expected()}`);
      await count(inDrawer);
      inDrawer = 0;
    });
    for (const at of [asCashier, asOwner, asCashier]) await at(() => runSyncCycle('manual'));
  }
  const found = server.store.all('cash_ups').map(({ cash_variance_cents: cents }) => cents);
  expect(found).toEqual([0, 0, 0]);
}

it.each(seeds)(
  'finds no cashier short whose drawer the owner paid customers back from, in the days of seed %i',
  async (seed) => {
    const history: string[] = [];
    await workBesideOwner(seed, history).catch((error) => {
      throw new Error([`SEED=${seed}: ${error.message}`, ...history].join('\n'));
    });
  },
  60_000,
);

it.each(seeds)(
  'finds no drawer of two devices short, in the days of seed %i',
  async (seed) => {
    const history: string[] = [];
    await workOnTwoDevices(seed, history).catch((error) => {
      throw new Error([`SEED=${seed}: ${error.message}`, ...history].join('\n'));
    });
  },
  60_000,
);

it.each(seeds)(
  'asks for the notes that are in the drawer, in the days of seed %i',
  async (seed) => {
    const history: string[] = [];
    await workDays(seed, history).catch((error) => {
      throw new Error([`SEED=${seed}, ${clock.aheadMs} ms fast: ${error.message}`, ...history].join('\n'));
    });
  },
  60_000,
);
