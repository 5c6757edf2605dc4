import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { createContext, Script } from 'node:vm';
import { buildSync } from 'esbuild';
import { openDevice, type Phone } from './device';
import type { Hands } from './native/hands';

/** What native code gives to the bundle, as one script. */
const native = () => {
  const { outputFiles } = buildSync({
    entryPoints: [fileURLToPath(new URL('native/index.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: '$native',
    target: 'es2022',
  });
  return new Script(`${outputFiles[0]?.text}\n$native.hands`, { filename: 'native.js' });
};

export interface Running {
  hands: Hands;
  /** As the system does it when it needs the memory. */
  kill(): void;
}

const running = new Set<Hands>();
process.on('unhandledRejection', (reason) => {
  // Errors of an application belong to its engine's realm; this one is ours.
  if (reason instanceof Error) throw reason;
  for (const hands of running) hands.tellRejection(reason);
});

/** An application that can be started on a phone again and again. */
export function installApplication(bundle: string): (phone: Phone) => Promise<Running> {
  const scripts = {
    native: native(),
    application: new Script(readFileSync(bundle, 'utf8'), { filename: 'application.js' }),
  };
  return async (phone) => {
    const { outside, end } = await openDevice(phone);
    const engine = createContext({ $outside: outside });
    const hands: Hands = scripts.native.runInContext(engine);
    scripts.application.runInContext(engine);
    running.add(hands);
    hands.open();
    return {
      hands,
      kill() {
        end();
        running.delete(hands);
      },
    };
  };
}
