/*
 * Opens the application's screens by link, one after the other, and prints a line for each with
 * the start of its text. The addresses come from the file names under `routes`, found relative to
 * the working directory. One phone serves the whole walk, and the application is started anew only
 * after a screen that failed.
 */
import { readdirSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { ADMINISTRATOR, CASHIER, MANAGER, OWNER, SALES_REP, STOREKEEPER } from '../../server/demo/people';
import { Phone } from './device';
import type { Running } from './engine';
import { Person } from './person';

export const PEOPLE = {
  cashier: CASHIER,
  rep: SALES_REP,
  storekeeper: STOREKEEPER,
  manager: MANAGER,
  owner: OWNER,
  administrator: ADMINISTRATOR,
};

interface Walk {
  start: (phone: Phone) => Promise<Running>;
  server: string;
  width: number;
  somebody: { phone: string; passcode: string };
  /** Of the addresses to open. */
  part: string;
}

/** Those that name no record. */
const addresses = () =>
  readdirSync('routes', { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.tsx') && !/_layout|\+not-found|\[/.test(file))
    .map((file) => `/${file.replace(/\.tsx$/, '').replace(/(^|\/)index$/, '')}`)
    .sort();

/** Signs in on a new phone and opens one address after the other. Gives how many failed. */
export async function walk({ start, server, width, somebody, part }: Walk): Promise<number> {
  // A set, so an error logged repeatedly on one screen is printed once.
  const errors = new Set<string>();
  const phone = new Phone(server, (kind, line) => {
    if (kind === 'crash' || kind === 'error') errors.add(line.split('\n').slice(0, 6).join('\n         '));
  });
  phone.screen.width = width;
  const person = new Person(phone, start);
  // Works for a first start and for a restart on the same phone, where an extra press on “Sign in”
  // may be needed. The outlet is chosen only if the application asks for one. What doesn't appear
  // in time throws and ends the walk.
  const enter = async () => {
    await person.open();
    // It remembers who signed in last, and asks for them at once.
    await person.see('/^(Sign in|Mobile number)$/');
    if (!person.hands.sees('Mobile number')) await person.tap('Sign in');
    await person.signIn(somebody);
    await person.see('/^(Open app drawer|Open outlet .*Makola)$/');
    if (person.hands.sees('/^Open outlet/')) await person.tap('/^Open outlet .*Makola/');
    await person.see('Open app drawer');
  };
  await enter();

  let failed = 0;
  for (const address of addresses().filter((one) => one.includes(part))) {
    // Drops what came up during sign-in or on the screen before, so that it isn't printed under
    // this address.
    errors.clear();
    person.follow(address);
    // Gives the link time to act. Otherwise `read` could find the old screen unchanged and take it
    // for the new one.
    await wait(300);
    await person.read();
    // Logged errors alone don't fail an address; they are only printed below its line.
    const isBroken = phone.crash !== null || person.hands.sees('This screen could not be opened');
    const texts = person.hands.read().filter((line) => !/^[<[]/.test(line));
    console.log(
      `${isBroken ? 'FAILED' : 'ok    '} ${address}: ${texts.join(' | ').replaceAll('\n', ' ').slice(0, 120)}`,
    );
    for (const error of errors) console.log(`         ${error}`);
    if (!isBroken) continue;
    failed += 1;
    person.kill();
    // Opening also clears `phone.crash`, without which each later address would count as broken.
    await enter();
  }
  person.kill();
  return failed;
}
