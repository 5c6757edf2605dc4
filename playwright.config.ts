import { defineConfig } from '@playwright/test';
import { findChromium } from './scripts/chromium';

/** This switch replaces the test tool's own, so its list comes first. */
const WITHOUT = [
  'AimEnabled',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  // The address bar's suggestions: two pages in every window, which take as long to start as a till.
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
];

export default defineConfig({
  testDir: './e2e',
  outputDir: './test-results',
  fullyParallel: true,
  // Begun last, the longest test would run alone at the end.
  projects: [
    { name: 'longest', grep: /@longest/ },
    { name: 'others', grepInvert: /@longest/ },
  ],
  // A test keeps a page, a database worker and a server busy.
  workers: '75%',
  // Most need a few seconds. On a machine that is busy with other things they may take ten times as long.
  timeout: 90_000,
  expect: { timeout: 20_000 },
  reporter: 'list',
  use: {
    launchOptions: { executablePath: findChromium() ?? undefined, args: [`--disable-features=${WITHOUT}`] },
    // Each test would fetch the whole application a second time, to keep it.
    serviceWorkers: 'block',
    // Without a graphics card, what moves on the screen costs more than all the rest.
    contextOptions: { reducedMotion: 'reduce' },
  },
});
