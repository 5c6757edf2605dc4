/** `npm run phone`: the Android application on a stand-in for a phone. */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { parseArgs } from 'node:util';
import { startTestServer } from '../server/testing';
import { obey } from '../test/phone/commands';
import { workOneDay } from '../test/phone/day';
import { Phone } from '../test/phone/device';
import { installApplication } from '../test/phone/engine';
import { PRINTER_PORT } from '../test/phone/network';
import { Person } from '../test/phone/person';
import { PEOPLE, walk } from '../test/phone/walk';
import { startLoopbackPrinter } from '../test/printers/loopback-printer';
import { androidBundle, buildAndroid } from './build-android';

const HELP = `The Android application on a stand-in for a phone.

  npm run phone                        keeps one open, which does what it is told
  npm run phone -- walk [who] [part]   opens every address, or those with that part, as each of the demo's people
  npm run phone -- day                 works through a day, as npm test does

  --bundle <folder>   an export of scripts/build-android.ts, in the place of a new one
  --port <number>     where it hears commands (3002)
  --width <number>    of its window (360); a till's is 1280`;

/**
 * An unknown flag throws here, before anything is built or started.
 */
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    bundle: { type: 'string' },
    port: { type: 'string', default: '3002' },
    width: { type: 'string', default: '360' },
    help: { type: 'boolean', default: false },
  },
});
/**
 * The first word is the task, and the rest goes to `walkAround` as who and which part.
 */
const [task = 'hold', ...details] = positionals;
const width = Number(values.width);

/**
 * Gives the bundle in the folder that was named, or builds one in a temporary folder. That folder
 * stays until the process ends, since the callers go on to use the bundle, and its removal is
 * synchronous because an exit handler can't wait.
 */
function findBundle(): string {
  if (values.bundle) return androidBundle(values.bundle);
  const folder = mkdtempSync(join(tmpdir(), 'vesk-android-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  return buildAndroid(folder);
}

/**
 * Returns as soon as the phone is open. The servers it leaves listening keep the process alive,
 * and each command then acts on the same person and phone, so one request goes on from where the
 * last one ended.
 */
async function hold(): Promise<void> {
  const start = installApplication(findBundle());
  const server = await startTestServer({ merchant: 'demo' });
  const printer = await startLoopbackPrinter();
  const phone = new Phone(server.url, (kind, line) => console.log(`${kind}: ${line}`));
  // The width and the printer's port are set before `open`, so that the application starts with
  // them.
  phone.screen.width = width;
  phone.ports.set(PRINTER_PORT, printer.port);
  const person = new Person(phone, start);
  await person.open();
  const commands = createServer(async (request, response) => {
    // Lines are obeyed one after another, each with its own line of answer, and empty ones are
    // skipped. A command that fails answers with `!` and its message, and the next is still tried.
    for (const line of (await text(request)).split('\n').filter(Boolean))
      response.write(`${await obey(person, line).catch((error) => `! ${error.message}`)}\n`);
    response.end();
  });
  // Listens on this machine's own address only, so other devices can't send commands.
  commands.listen(Number(values.port), '127.0.0.1', () =>
    console.log(`A phone is open: curl localhost:${values.port} -d 'tap Sign in'. What else it does says -d help.`),
  );
}

/**
 * Walks as each person in turn, or only as the one whose key in `PEOPLE` is exactly `who`. All of
 * them use one server, and the failures are added up, so a failed walk doesn't keep the next from
 * starting.
 */
async function walkAround([who, part = '']: string[]): Promise<boolean> {
  const start = installApplication(findBundle());
  const server = await startTestServer({ merchant: 'demo' });
  let failed = 0;
  for (const [name, somebody] of Object.entries(PEOPLE)) {
    if (who && who !== name) continue;
    console.log(`\n${name}`);
    failed += await walk({ start, server: server.url, width, somebody, part });
  }
  return failed === 0;
}

/**
 * Tells by its result whether the day was worked through to the end, and prints what was heard on
 * the way only if it wasn't.
 */
async function work(): Promise<boolean> {
  const bundle = findBundle();
  // Taken after the bundle is there, so the seconds printed leave out the build.
  const began = Date.now();
  /** Of the part that is being worked on. */
  let errors: string[] = [];
  const missing: string[] = [];
  // Keeps the first 12 lines of an error, enough for the message and the top of its stack. Other
  // kinds than these two are dropped.
  const hear = (kind: string, line: string) => {
    if (kind === 'error') errors.push(line.split('\n').slice(0, 12).join('\n'));
    if (kind === 'missing') missing.push(line);
  };
  try {
    // Each new part empties the errors, so those left after a failure belong to the part that
    // failed. What is missing is gathered over the whole day.
    await workOneDay(bundle, hear, (part) => {
      errors = [];
      console.log(`${Math.round((Date.now() - began) / 1000)} s: ${part}`);
    });
    return true;
  } catch (error) {
    console.error(`\n${error instanceof Error ? error.message : error}`);
    if (errors.length > 0) console.error(`\nThe application's last errors:\n${errors.slice(-5).join('\n')}`);
    if (missing.length > 0) console.error(`\nThe stand-in lacks what it asked for: ${missing.join(', ')}`);
    return false;
  }
}

// `hold` must not reach `process.exit`, which would close the phone at once. The other tasks need
// it, both for the exit code and because the server that `walkAround` leaves open would keep the
// process running.
if (values.help) console.log(HELP);
else if (task === 'hold') await hold();
else process.exit((task === 'walk' ? await walkAround(details) : await work()) ? 0 : 1);
