import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { GLOBAL_NAMES } from './surroundings';

const bundle = async (entry: string, platform: 'browser' | 'node') => {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL(`./${entry}.ts`, import.meta.url))],
    bundle: true,
    write: false,
    platform,
    format: 'cjs',
    target: 'node20',
    alias: { 'react-native': 'react-native-web' },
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
  const application = `(function (module, exports, globals) {
    'use strict';
    const { ${GLOBAL_NAMES.join(', ')} } = globals;
    (() => {${till}\n})();
  })`;
  return { worker, application };
}
