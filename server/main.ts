/*
 * Turns the command line into a running server with demo data, prints where it runs and how to
 * sign in, and stops it when the process is told to end. A port that is no valid number and a
 * start that fails both end in `giveUp`, so the caller of `main` gets null and the shell gets a
 * failing exit code.
 */
import { networkInterfaces } from 'node:os';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { DEMO_SIGN_INS, seedDemo } from './demo';
import { printable } from './http/print';
import { startServer } from './start-server';

const HELP = `The local server.

  --port <number>   the port to listen on (3001)
  --data <folder>   where the merchant's data is kept (.data)
  --lan             also answer other machines, such as a phone on the same network
  --fresh           forget that data and begin with a new demo merchant
  --web <folder>    also serve the exported web application from this folder`;

/** Starts the server as its command line says, and tells how to sign in. Gives its address, or null where none runs. */
export async function main(args: string[]): Promise<string | null> {
  const { values } = parseArgs({
    args,
    options: {
      port: { type: 'string', default: '3001' },
      data: { type: 'string', default: '.data' },
      lan: { type: 'boolean', default: false },
      fresh: { type: 'boolean', default: false },
      web: { type: 'string' },
      help: { type: 'boolean', default: false },
    },
  });
  if (values.help) {
    console.log(HELP);
    return null;
  }
  const port = Number(values.port);
  // 0 passes: the system then picks a free port. The address printed below is therefore taken from
  // `server.url` and not from this number.
  if (!Number.isInteger(port) || port < 0 || port > 65535) return giveUp(`"${values.port}" is no port number.`);

  try {
    const server = await startServer({
      port,
      lan: values.lan,
      dataFolder: values.data,
      fresh: values.fresh,
      webFolder: values.web,
      seed: seedDemo,
      onMessage: ({ to, text }) => console.log(printable(`Message to ${to}: ${text}`)),
    });
    const address = server.url.replace('127.0.0.1', 'localhost');
    console.log(`\nVesk is running at ${address}`);
    if (values.lan) tellOthers(new URL(address).port);
    console.log('\nSign in with one of these phones and passcodes:');
    for (const { who, phone, passcode } of DEMO_SIGN_INS)
      console.log(`  ${who.padEnd(14)} ${spoken(phone)}   ${passcode}`);
    console.log('');
    // The process exits after the server has stopped. As each handler runs once, a second Ctrl+C
    // falls back to Node's default and ends the process at once.
    const stop = () => void server.stop().then(() => process.exit(0));
    process.once('SIGINT', stop);
    process.once('SIGTERM', stop);
    return address;
  } catch (error) {
    // Node sets `code` on system errors, but the type `Error` doesn't declare it, hence the check
    // with `in` before it is read.
    const isTaken = error instanceof Error && 'code' in error && error.code === 'EADDRINUSE';
    if (isTaken) return giveUp(`Port ${port} is in use. Stop the other program, or choose another: --port ${port + 1}`);
    return giveUp(error instanceof Error ? error.message : String(error));
  }
}

/** A browser keeps a shop's data only for a page that came encrypted, from this very machine, or from an address it trusts. */
function tellOthers(port: string): void {
  const found = Object.values(networkInterfaces()).flatMap((addresses = []) => addresses);
  // Internal addresses are left out because on a phone they would mean the phone itself.
  const own = found.filter(({ family, internal }) => family === 'IPv4' && !internal);
  const addresses = own.map(({ address }) => `http://${address}:${port}`);
  if (addresses.length === 0) {
    console.log('This machine is in no network: only it can open the application.');
    return;
  }
  console.log(`On a phone in the same network, open ${addresses.join(' or ')} in Chrome.`);
  console.log(
    'Chrome can sell there once that address is entered and enabled under chrome://flags/#unsafely-treat-insecure-origin-as-secure.',
  );
}

/** "+233240000001" as people in Ghana write it: "024 000 0001". */
const spoken = (phone: string) => phone.replace(/^\+233(\d\d)(\d{3})(\d{4})$/, '0$1 $2 $3');

/**
 * Sets the exit code instead of calling `process.exit`, so that output still gets written and
 * `main` can return normally.
 */
function giveUp(message: string): null {
  console.error(message);
  process.exitCode = 1;
  return null;
}

// Holds when this module is the program that was started; importing `main` elsewhere starts
// nothing. The first two arguments are Node and the script.
if (process.argv[1] === fileURLToPath(import.meta.url)) await main(process.argv.slice(2));
