/** `tsx scripts/build-android.ts <folder>`: exports the Android bundle, and lets the engine of phones read it. */
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { platform } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { SERVER_NAME } from '../test/phone/network';
import { tool } from './tool';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const SCRIPTS = '_expo/static/js/android';
const COMPILERS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'osx-bin', win32: 'win64-bin' };

export function androidBundle(folder: string): string {
  const name = readdirSync(join(folder, SCRIPTS)).find((file) => file.endsWith('.js'));
  if (!name) throw new Error(`There is no bundle in ${join(folder, SCRIPTS)}.`);
  return join(folder, SCRIPTS, name);
}

/** Gives the bundle as plain JavaScript, which knows its server by a name that the stand-in for a phone resolves. */
export function buildAndroid(folder: string): string {
  const options = ['--platform', 'android', '--no-bytecode', '--no-minify', '--output-dir', folder];
  const env = { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1', EXPO_PUBLIC_API_URL: SERVER_NAME };
  execFileSync(...tool('expo', 'export', ...options), { cwd: ROOT, env, stdio: 'inherit' });
  return androidBundle(folder);
}

/** By the compiler that makes the bytecode of a package, without its slow optimisations. */
function readAsPhonesDo(bundle: string): void {
  const fromReactNative = createRequire(createRequire(import.meta.url).resolve('react-native/package.json'));
  const compilers = join(dirname(fromReactNative.resolve('hermes-compiler/package.json')), 'hermesc');
  const compiler = join(compilers, COMPILERS[platform()] ?? 'linux64-bin', 'hermesc');
  const bytecode = `${bundle}.hbc`;
  execFileSync(compiler, ['-O0', '-w', '-emit-binary', '-out', bytecode, bundle], { stdio: 'inherit' });
  rmSync(bytecode);
}

const [, script, folder] = process.argv;
if (script === fileURLToPath(import.meta.url) && folder) readAsPhonesDo(buildAndroid(folder));
