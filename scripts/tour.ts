/** `npm run tour`: the tour of the browser tests, light and dark, with its pictures kept in `tour/`. */
import { spawnSync } from 'node:child_process';
import { rmSync } from 'node:fs';
import { buildWeb } from './build-web';
import { hasChromium } from './chromium';
import { tool } from './tool';

const TOUR_FOLDER = 'tour';

if (!hasChromium()) process.exit(1);
await buildWeb();
rmSync(TOUR_FOLDER, { recursive: true, force: true });
const runs = ['light', 'dark'].map((TOUR_THEME) =>
  spawnSync(...tool('@playwright/test', 'test', 'e2e/tour.spec.ts', ...process.argv.slice(2)), {
    stdio: 'inherit',
    env: { ...process.env, TOUR_FOLDER, TOUR_THEME },
  }),
);
console.log(`The sheets are in ${TOUR_FOLDER}/.`);
process.exit(runs.every(({ status }) => status === 0) ? 0 : 1);
