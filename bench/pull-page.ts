/*
 * Puts the pull benchmark on the page as a global function, for a caller outside to run.
 */
import { sqliteDriver } from '@/db/driver/open-driver';
import { newId } from '@/lib/ids';
import { type PullTimes, timePull } from './pull-run';

declare global {
  var timePullInBrowser: () => Promise<PullTimes>;
}

console.log = () => undefined;

globalThis.timePullInBrowser = async () => {
  const fileName = `${newId()}.db`;
  // Opens the new file whatever name is asked for, so each round starts empty.
  const times = await timePull({ ...sqliteDriver, open: () => sqliteDriver.open(fileName) });
  await sqliteDriver.deleteFile(fileName);
  return times;
};
