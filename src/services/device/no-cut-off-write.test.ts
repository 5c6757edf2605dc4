/*
 * Keeps database transactions open with timers and looks, at the moment a stubbed reload runs,
 * whether one is still open. The tests share `overTheAir`, whose `reload` some of them replace, so
 * the real one is kept aside and put back after each test.
 */
import { afterEach, expect, it } from 'vitest';
import { isDbTransactionOpen, withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { overTheAir } from '@/platform/app/ota';
import { reloadOverTheAir } from './app-updates/reload';
import { untilWritten } from './headless-engine';

useTestDb();
const { reload } = overTheAir;
afterEach(() => {
  overTheAir.reload = reload;
});

const moment = () => new Promise<void>((resolve) => setTimeout(resolve));
/** On a phone each statement takes a moment. */
const write = (lasts = moment) => withDbTransaction(lasts);

it('a reload cuts off no write of a download, nor does it wait for one that hangs', async () => {
  let isDownloading = true;
  const download = async () => {
    while (isDownloading) await write().then(moment);
  };
  const cutsOff: boolean[] = [];
  overTheAir.reload = async () => {
    // One look could fall by chance into the gap between two writes. Twenty, each a timer turn
    // apart, run while the download keeps asking for new transactions.
    for (let times = 0; times < 20; times++) {
      cutsOff.push(isDbTransactionOpen());
      await moment();
    }
  };
  const downloaded = download();
  await moment();
  await reloadOverTheAir();
  expect(new Set(cutsOff)).toEqual(new Set([false]));
  isDownloading = false;
  await downloaded;

  let end = () => {};
  // This write stays open until `end` is called below, so the reload can only come if it gives up
  // waiting, and the last look then finds the transaction open.
  const hanging = write(() => new Promise((resolve) => (end = resolve)));
  await reloadOverTheAir(10);
  expect(cutsOff.at(-1)).toBe(true);
  end();
  await hanging;
});

it('a reload that doesn’t come keeps nobody from selling', async () => {
  overTheAir.reload = () => new Promise(() => {});
  void reloadOverTheAir(10);
  await write();
});

it('a task of the system ends after the writes that it has begun', async () => {
  let written: Promise<void> | undefined;
  await untilWritten(async () => {
    written = write();
    await moment();
  });
  expect(isDbTransactionOpen()).toBe(false);
  await written;
});
