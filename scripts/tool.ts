import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const require = createRequire(import.meta.url);

/** How to start an installed tool, for `spawn`. Windows starts no "npx" without a shell, and everywhere it takes half a second. */
export function tool(name: string, ...options: string[]): [node: string, options: string[]] {
  const description = require.resolve(`${name}/package.json`);
  const { bin }: { bin: string | Record<string, string> } = JSON.parse(readFileSync(description, 'utf8'));
  // Where there are several, the first is the tool itself.
  const [file = ''] = typeof bin === 'string' ? [bin] : Object.values(bin);
  return [process.execPath, [join(dirname(description), file), ...options]];
}
