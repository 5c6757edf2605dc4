/** What a browser fetches before the first screen: the code that index.html names, compressed as servers send it. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { buildWeb, WEB_FOLDER } from '../scripts/build-web';

const MOST_KB = 500;

buildWeb();
const page = readFileSync(join(WEB_FOLDER, 'index.html'), 'utf8');
const scripts = [...page.matchAll(/<script[^>]+src="([^"]+)"/g)].flatMap(([, source]) => source ?? []);
const bytes = scripts.reduce((sum, source) => sum + gzipSync(readFileSync(join(WEB_FOLDER, source))).length, 0);
const kilobytes = Math.round(bytes / 1024);
console.log(`code of the first screen: ${kilobytes} KB compressed in ${scripts.length} files (at most ${MOST_KB})`);
if (scripts.length === 0 || kilobytes > MOST_KB) process.exitCode = 1;
