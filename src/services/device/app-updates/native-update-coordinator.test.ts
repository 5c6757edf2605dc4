/*
 * Takes the native coordinator through whole updates with a fake phone, a package host and a test
 * server. The tests cover required updates that come and go, packages that are there or missing,
 * bundles over the air, and the clean-up at the start. Many of them also check that a refused or
 * cancelled update leaves the person signed in. Shared fakes are put back after each test, and
 * each test gets its own coordinator.
 */
import { writeFile } from 'node:fs/promises';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import * as installedApp from '@/platform/app/installed-app';
import { overTheAir } from '@/platform/app/ota';
import { links } from '@/platform/links';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { provideTill } from '@/stores/till';
import { androidPackages, phone, withPhone } from '../../../../test/android/package-device';
import { withPackageHost } from '../../../../test/android/package-host';
import { IDLE_TILL } from '../../../../test/till';
import { apkUpdateService } from './apk';
import { getApkPath, getCacheApkPath, STAGING_NAME } from './apk/package-files';
import { NativeUpdateCoordinator } from './native-update-coordinator';
import type { UpdateCheckResult } from './types';

vi.mock('@/platform/app/android-package', () => import('../../../../test/android/package-device'));
vi.mock('@/platform/app/app-state', () => import('../../../../test/android/package-device'));
/**
 * vi.mock is raised above ordinary constants, so what its factory uses must be hoisted as well.
 */
const build = vi.hoisted(() => ({ DOWNLOAD_PAGE_URL: '' }));
// The hoisted object itself becomes the mocked module, so a test can change the address later. Its
// own value is spread last and therefore wins over the real one.
vi.mock('@/constants/deployment', async (original) =>
  Object.assign(build, { ...(await original<object>()), ...build }),
);

withPhone();
const server = withSignedInCashier();
const host = withPackageHost();
/**
 * A copy taken before any test changes the shared object; afterEach writes it back.
 */
const WITHOUT_UPDATE_SERVER = { ...overTheAir };
let coordinator: NativeUpdateCoordinator;

beforeEach(() => {
  coordinator = new NativeUpdateCoordinator();
});
afterEach(() => {
  Object.assign(overTheAir, WITHOUT_UPDATE_SERVER);
  provideTill(null);
  build.DOWNLOAD_PAGE_URL = '';
});

/**
 * Without an argument the release names no package, though it is still newer and required.
 */
const publish = (apkUrl?: string) => Object.assign(server().release, { version: '99.0.0', forceUpdate: true, apkUrl });
/**
 * Passing onProgress matters: without it the coordinator would ask the person first instead of
 * downloading.
 */
const applyAtTheGate = () => coordinator.applyUpdate({ requiredUpdate: true, onProgress: () => {} });
/**
 * The server does reply, with status 200, but with something that can't be read as a policy, which
 * counts as no answer.
 */
const goOffline = () => server().faults.always('/version', { kind: 'not-json', status: 200 });

it('keeps a required update through a check without an answer, and drops it when it is withdrawn', async () => {
  publish();
  expect(await coordinator.checkForUpdate(true)).toMatchObject({ forceUpdate: true, latestVersion: '99.0.0' });
  const fetch = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new Error('No network'));
  expect(await coordinator.checkForUpdate(true)).toMatchObject({ forceUpdate: true });
  fetch.mockRestore();
  // Only the requirement is withdrawn. Version 99.0.0 is still the newer one, so the update stays
  // on offer.
  server().release.forceUpdate = false;
  expect(await coordinator.checkForUpdate(true)).toMatchObject({ forceUpdate: false, updateAvailable: true });
});

it('installs the package of a new version, and tells how far it is', async () => {
  publish(`${host().url}/latest`);
  vi.spyOn(installedApp, 'readInstalledApp').mockReturnValue({ nativeVersion: '99.0.0' });
  const told: UpdateCheckResult[] = [];
  coordinator.onUpdateAvailable((info) => told.push(info));
  // This subscribes the coordinator to the download's status; without it listeners would hear of
  // no phase or percentage.
  const stop = coordinator.startBackgroundChecks();
  await applyAtTheGate().finally(stop);
  expect(phone.activities).toHaveLength(1);
  expect(told.slice(-2)).toMatchObject([
    { phase: 'downloading', downloadPercent: 100, forceUpdate: true },
    { phase: 'idle', downloadPercent: undefined },
  ]);
});

it('leaves no download behind a gate that has gone', async () => {
  publish(`${host().url}/latest`);
  // Holds the package back partway, so the download is still running when the requirement is
  // withdrawn.
  host().stallAt = 1000;
  const applying = applyAtTheGate().catch((error: Error) => error.message);
  await vi.waitFor(() => expect(host().offsets).toEqual([0]));
  server().release.forceUpdate = false;
  // The coordinator sees forceUpdate go from true to false and cancels the download. The host may
  // then finish, but the caller has its rejection.
  await coordinator.checkForUpdate(true);
  host().finish();
  expect(await applying).toBe('Download cancelled');

  // The tap itself may be what brings the news.
  await applyAtTheGate();
  // Still the single request from before: the second call learned from its own answer that the
  // gate is gone, and returned without downloading.
  expect(host().offsets).toEqual([0]);
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
});

it('asks first where the caller shows no progress', async () => {
  publish(`${host().url}/latest`);
  const applying = coordinator.applyUpdate();
  await vi.waitFor(() => expect(useNoticeStore.getState().notices).toHaveLength(1));
  // The notice is answered without choosing an action, which counts as a no: the host gets no
  // request.
  for (const notice of useNoticeStore.getState().notices) answerNotice(notice);
  await applying;
  expect(host().offsets).toEqual([]);
});

it.each([
  ['names no package', () => undefined],
  ['names one that is gone', () => `${host().url}/gone.apk`],
])('leads to no page that isn’t there, and signs nobody out, when the release %s', async (_what, apkUrl) => {
  // The address is built here because the host exists only once a test runs, not when the table is
  // read.
  publish(apkUrl());
  const open = vi.spyOn(links, 'open').mockResolvedValue();
  await expect(applyAtTheGate()).rejects.toThrow('can’t be downloaded yet');
  expect(open).not.toHaveBeenCalled();
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
});

it('opens the download page of a build that names one, when the package is missing', async () => {
  publish();
  build.DOWNLOAD_PAGE_URL = 'https://till.example/get';
  const open = vi.spyOn(links, 'open').mockResolvedValue();
  await expect(applyAtTheGate()).rejects.toThrow('Opened the download page in your browser.');
  // The page still ends in a rejection, because the new version isn't installed yet and the person
  // needs to be told what to do.
  expect(open).toHaveBeenCalledWith('https://till.example/get?reinstall=true');
});

it('reloads with a bundle where the package can stay', async () => {
  const reload = vi.fn();
  // The server's release is left as it was, so no new package is called for and the coordinator
  // goes on to look for a bundle.
  const bundle = { check: async () => ({ isAvailable: true }), fetch: async () => ({ isNew: true }) };
  Object.assign(overTheAir, { isEnabled: true, ...bundle, reload });
  await coordinator.applyUpdate();
  expect(reload).toHaveBeenCalledOnce();
});

it.each([
  ['there is no update', () => {}, 'No update is available right now.'],
  ['the server is out of reach', goOffline, 'Check your connection'],
  ['a sale is open', () => provideTill({ ...IDLE_TILL, hasLines: () => true }), 'Finish the sale first'],
])('says so and signs nobody out when %s', async (_what, prepare, words) => {
  // A bundle service that has nothing to offer, so each row's refusal comes from what it prepares.
  // "Check your connection" occurs in both messages for a missing answer, so either one satisfies
  // the second row.
  Object.assign(overTheAir, { isEnabled: true, check: async () => ({ isAvailable: false }) });
  prepare();
  await expect(coordinator.applyUpdate()).rejects.toThrow(words);
  expect(useAuthStore.getState().isAuthenticated).toBe(true);
});

it.each([
  ['removes the packages of an update that is done', () => {}, 0],
  ['keeps those of one that is due', () => publish(), 2],
  ['keeps them while nobody can tell', goOffline, 2],
])('%s at the start', async (_what, prepare, filesLeft) => {
  // One file in the package's own place and one in the cache make the two that are kept or
  // removed.
  for (const path of [getApkPath(androidPackages, 'preview'), getCacheApkPath(androidPackages, STAGING_NAME)]) {
    await writeFile(path ?? '', 'PK');
  }
  prepare();
  const cleanup = vi.spyOn(apkUpdateService, 'cleanupCache');
  // Started and stopped in one go: the removal of old packages is already under way and isn't
  // ended by the stop.
  coordinator.startBackgroundChecks()();
  // Joins the question the removal is waiting for. Once it returns, the clean-up has either been
  // called or been ruled out.
  await coordinator.checkForUpdate(true);
  // Where the packages are kept there was no call, hence no result to wait for.
  await cleanup.mock.results[0]?.value;
  expect(await phone.files()).toHaveLength(filesLeft);
});
