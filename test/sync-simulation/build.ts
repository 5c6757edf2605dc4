import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build, type Plugin } from 'esbuild';
import { GLOBAL_NAMES } from './surroundings';

/** A simulated day is short: only with these sizes does it see a second page, batch, round and transaction. */
const SMALL_SIZES: Record<string, [constant: string, size: number]> = {
  'server/sync/pull.ts': ['PAGE_SIZE', 25],
  'src/lib/sync/push/push-order.ts': ['PUSH_CHUNK_MAX_ROWS', 4],
  'push/select-round.ts': ['PUSH_ROUND_LIMIT', 10],
  'outbox/selection.ts': ['PAGE_SIZE', 4],
  'pull/apply-page.ts': ['CHANGES_A_TRANSACTION', 10],
  // Packing takes true time, in which a run's own goes on.
  'server/http/api.ts': ['WORTH_PACKING', 1_000_000_000],
};

const shrunk = new Set<string>();

const smallSizes: Plugin = {
  name: 'small-sizes',
  setup({ onLoad }) {
    for (const [file, [constant, size]] of Object.entries(SMALL_SIZES)) {
      onLoad({ filter: new RegExp(`${file.replaceAll('/', '.')}$`) }, async ({ path }) => {
        const code = await readFile(path, 'utf8');
        const definition = new RegExp(`(const ${constant} = )[\\d_]+;`);
        if (!definition.test(code)) throw new Error(`${file} has no ${constant} any more.`);
        shrunk.add(file);
        return { contents: code.replace(definition, `$1${size};`), loader: 'ts' };
      });
    }
  },
};

/** As in `vitest.config.ts`. */
const phoneSqlite: Plugin = {
  name: 'phone-sqlite',
  setup({ onResolve }) {
    const at = (path: string) => () => ({ path: fileURLToPath(new URL(path, import.meta.url)) });
    onResolve({ filter: /^expo-sqlite$/ }, at('../../node_modules/expo-sqlite/build/SQLiteDatabase.js'));
    onResolve({ filter: /^\.\/ExpoSQLite$/ }, at('../phone/expo-sqlite.ts'));
  },
};

const bundle = async (entry: string, platform: 'browser' | 'node') => {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL(`./${entry}.ts`, import.meta.url))],
    bundle: true,
    write: false,
    plugins: [smallSizes, phoneSqlite],
    platform,
    format: 'cjs',
    target: 'node20',
    alias: { 'react-native': 'react-native-web' },
    // Loaded only where somebody reads a position; the reps of a run bring theirs.
    external: ['expo-location'],
    define: {
      __DEV__: 'true',
      'process.env.NODE_ENV': '"production"',
      'process.env.EXPO_PUBLIC_API_URL': '"http://server"',
      'import.meta.url': JSON.stringify(import.meta.url),
    },
  });
  return outputFiles[0]?.text ?? '';
};

/** The code that a worker runs, and in it the application as each device loads it: a function of its surroundings. */
export async function buildSimulation(): Promise<{ worker: string; application: string }> {
  const [worker, till] = await Promise.all([bundle('worker', 'node'), bundle('till', 'browser')]);
  const moved = Object.keys(SMALL_SIZES).filter((file) => !shrunk.has(file));
  if (moved.length > 0) throw new Error(`Nothing is loaded from ${moved.join(', ')} any more.`);
  const application = `(function (module, exports, globals) {
    'use strict';
    const { ${GLOBAL_NAMES.join(', ')} } = globals;
    (() => {${till}\n})();
  })`;
  return { worker, application };
}
