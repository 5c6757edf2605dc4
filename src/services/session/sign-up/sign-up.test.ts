/*
 * Drives a sign-up from the phone check to the downloaded outlet, against a test server whose
 * rows, sent messages and faults the tests can read and set. The steps pass most of their data
 * through the onboarding store instead of arguments, so their order matters: prove the phone,
 * register, complete the account, open the outlet, download it. The auth store then names the
 * signed-in user and the open outlet. Many tests repeat a step or take an answer away between two
 * steps, and check the server's rows for duplicates or the device for what it still holds.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { withLocalDb } from '@/db';
import type { AuthUser } from '@/lib/access/auth-user';
import { parseE164 } from '@/lib/countries/phone';
import { photoFiles } from '@/platform/files/photo-files';
import { authService } from '@/services/access/auth';
import { getIdentitySummary } from '@/services/access/auth/identity';
import { apiClient } from '@/services/api';
import { deleteBusinessDocument, registerBusinessDocument } from '@/services/catalog/business-api-service';
import { uploadKycDocument, uploadUserIdentityDocument } from '@/services/documents/kyc';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';
import { getInventoryStats } from '@/services/stock/inventory-list';
import { judgeOutlet } from '@/services/sync/anomalies/verdict';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { fetchAnomalyServerCounts } from '@/services/sync/server-counts';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { onboardingData, updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { TINY } from '../../../../server/testing';
import '..';
import * as runtime from '@/platform/app/runtime';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { enforceLoginAfterUncleanShutdown, forgetUncleanShutdownCheckForTests } from '../shutdown-marks';
import { loginAtSharedTill } from '../sign-in';
import { withSignedInCashier } from '../testing';
import {
  completeAccount,
  downloadNewStore,
  openNewStore,
  PasscodeForgottenError,
  PhoneUnverifiedError,
  provisionOwnerPasscode,
  registerAccount,
  startAnotherStore,
  startPhoneVerification,
  verifyCode,
} from './index';

const PHONE = '+233209876541';
const PASSCODE = '481526';
const DETAILS = { name: 'Esi’s Provisions', phone: PHONE };
const UNWATCHED = { onStep() {}, onProgress() {}, onWarning() {} };

const server = withSignedInCashier();
/**
 * Spreading a null selectedStore adds nothing, so the placeholder id stays and callers need no
 * null check.
 */
const openOutlet = () => ({ id: '', ...useAuthStore.getState().selectedStore });
/**
 * Reads the server's own rows, so an outlet that was created twice shows up as a second entry.
 */
const newOutlets = () =>
  server()
    .store.all('stores')
    .filter(({ name }) => name === DETAILS.name);

// The session is ended before the answers are filled in, so each test begins with nobody signed in
// and with a passcode already chosen.
beforeEach(async () => {
  await useAuthStore.getState().logout();
  useOnboardingStore.getState().reset();
  updateOnboardingData({
    countryCode: 'GH',
    currency: 'GHS',
    taxPercentage: 0.2,
    platformChannelId: 'food',
    storeTypeScope: 'mall',
    passcode: PASSCODE,
  });
});

/**
 * The code is taken from the newest message on the server, so the verification must have been
 * started, and awaited, before it is read.
 */
async function provePhone(): Promise<void> {
  await startPhoneVerification(parseE164(PHONE), false);
  await verifyCode(String(server().messages.at(-1)?.code));
}

/**
 * Stops short of an outlet: tests that need one call openNewStore themselves.
 */
async function signUp(): Promise<void> {
  await provePhone();
  await registerAccount('Esi');
  await completeAccount('create-now', 'business');
}

it.each([
  '/auth/verify-otp',
  '/auth/register',
  '/auth/complete-onboarding',
  '/settings/stores',
  /\/profile$/,
  /\/passcode$/,
])('makes one account and one outlet when the answer of %s is lost', async (path) => {
  await startPhoneVerification(parseE164(PHONE), false);
  server().faults.next(path, { kind: 'answer-lost' });
  const steps = [
    () => verifyCode(String(server().messages.at(-1)?.code)),
    () => registerAccount('Esi'),
    () => completeAccount('create-now', 'business'),
    () => {
      // As after "Regenerate Code".
      updateOnboardingData({ storeCode: undefined });
      return openNewStore(DETAILS);
    },
  ];
  // A step runs a second time only if its first run rejects, and a second rejection fails the
  // test. The last step clears storeCode inside itself, so its repeat goes out without the earlier
  // code as well, and must still end at the same outlet.
  for (const step of steps) await step().catch(step);

  expect(
    server()
      .store.all('users')
      .filter(({ phone }) => phone === PHONE),
  ).toHaveLength(1);
  // Exactly one row may match, and it must be the outlet that the device has open. The tax answer
  // is a fraction and the row holds a percentage: 0.2 becomes 20.
  expect(newOutlets()).toMatchObject([
    { id: openOutlet().id, platform_channel_id: 'food', store_type_scope: 'mall', tax_rate: 20 },
  ]);
  // Signing in with the passcode shows that it reached the server, even when the answer to setting
  // it was the one lost.
  expect((await authService.requestLogin({ phone: PHONE, passcode: PASSCODE })).store?.id).toBe(openOutlet().id);
});

it('asks again for a passcode that a reload took away, and still knows the country', async () => {
  updateOnboardingData({ countryCode: 'NG' });
  await provePhone();
  await registerAccount('Esi');
  useOnboardingStore.getState().reset();
  // The reset has cleared the answers, and beforeEach had chosen GH, so NG must have been kept
  // with the account at registration.
  expect(await authService.getCurrentUser()).toMatchObject({ country_code: 'NG' });
  // The refusal must leave the account able to go on: the same call succeeds once the passcode is
  // entered again.
  await expect(completeAccount('defer', 'business')).rejects.toThrow(PasscodeForgottenError);
  updateOnboardingData({ passcode: PASSCODE });
  await completeAccount('defer', 'business');
  expect(await authService.requestLogin({ phone: PHONE, passcode: PASSCODE })).toBeDefined();
});

it('keeps what was corrected before the second try', async () => {
  await signUp();
  // The first try carries the phone "024" and loses its answer. The second must then bring the
  // same outlet up to date, not add another or keep the old number.
  server().faults.next('/settings/stores', { kind: 'answer-lost' });
  await expect(openNewStore({ ...DETAILS, phone: '024' })).rejects.toThrow();
  await openNewStore(DETAILS);
  expect(newOutlets()).toMatchObject([{ id: openOutlet().id, phone: PHONE }]);
});

it('lets no second registration into an account: not with another password, and with none once it has a passcode', async () => {
  await provePhone();
  await registerAccount('Esi');
  const { password } = onboardingData();
  // With the kept password gone, the next registration brings a different one and gets a 409.
  // Further down the right password is put back, and is refused too, because completing the
  // account has given it a passcode by then.
  updateOnboardingData({ password: undefined });
  await expect(registerAccount('Kojo')).rejects.toMatchObject({ statusCode: 409 });
  await completeAccount('create-now', 'business');
  updateOnboardingData({ password });
  await expect(registerAccount('Esi')).rejects.toMatchObject({ statusCode: 409 });
});

// The flag is what both checks expect. With false, a reload leaves the screen unlocked and a
// native start keeps the session; with true, the reload locks and the native start signs out. The
// last row moves the clock 3,600,000 ms ahead.
it.each<[string, boolean, () => Promise<unknown>]>([
  ['nothing more', false, async () => {}],
  ['the passcode', true, () => completeAccount('defer', 'personal')],
  ['entering an outlet', true, () => rememberOpenStore(TINY.storeId)],
  ['somebody else’s sign-in', true, () => authService.login(TINY.owner)],
  ['an hour', true, async () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)],
])('after a registration and %s a reload locks, and a new start of a phone signs out: %s', async (_, ends, happen) => {
  // The clock and the runtime target are spied on below, and would stay replaced for the following
  // rows without this.
  onTestFinished(() => void vi.restoreAllMocks());
  await provePhone();
  await registerAccount('Esi');
  await happen();
  const startAgain = (target: runtime.RuntimeTarget) => {
    vi.spyOn(runtime, 'getRuntimeTarget').mockReturnValue(target);
    // Both starts happen in one test process, so the check has to be forgotten before each of them
    // to run again.
    forgetUncleanShutdownCheckForTests();
    return enforceLoginAfterUncleanShutdown();
  };
  // Unlocked first, so that a lock seen afterwards can only come from the start that follows.
  useSessionLockStore.getState().unlock();
  await startAgain('web-browser');
  expect(useSessionLockStore.getState().isLocked).toBe(ends);
  await startAgain('native');
  expect(useAuthStore.getState().isAuthenticated).toBe(!ends);
});

it('hands no passcode of a sign-up to whoever signs in at the till next', async () => {
  // The passcode that must vanish is the one that beforeEach put into the answers.
  await loginAtSharedTill(TINY.cashier.memberId, TINY.cashier.passcode);
  expect(onboardingData().passcode).toBeUndefined();
});

it('doesn’t count the same passcode again as the change that is due', async () => {
  await signUp();
  const user_id = String(useAuthStore.getState().user?.id);
  // Marks the passcode as due for a change directly on the server. Completing the account then
  // sends the same passcode again, which must not clear the mark.
  server().store.change({}, (write) => write.put('user_passcodes', { user_id, requires_rotation: true }));
  await completeAccount('create-now', 'business');
  expect(server().store.get('user_passcodes', user_id)?.requires_rotation).toBe(true);
});

it('leaves the answers alone for a taken number, and forgets a proof that is refused', async () => {
  expect(await startPhoneVerification(parseE164(TINY.owner.phone), false)).toBe('taken');
  expect(onboardingData().phoneNumber).toBeUndefined();
  await provePhone();
  updateOnboardingData({ phoneVerificationToken: '1.forged' });
  await expect(registerAccount('Esi')).rejects.toThrow(PhoneUnverifiedError);
  // Only the proof is dropped. The name stays, so the person has to prove the phone again but not
  // retype the rest.
  expect(onboardingData()).toMatchObject({ firstName: 'Esi', phoneVerificationToken: undefined });
});

it('knows the number of an owner abroad, which the device keeps without its plus sign', () => {
  const user = { id: 'ngozi', phone: '08035550101', country_code: 'NG' } as AuthUser;
  // All three spellings must give +2348035550101: the national one swaps its leading 0 for 234,
  // the second lacks only the plus, and the third is complete. The country has to come from the
  // user, since beforeEach set GH.
  for (const phone of ['08035550101', '2348035550101', '+2348035550101']) {
    useAuthStore.setState({ user: { ...user, phone }, selectedStore: null });
    startAnotherStore();
    expect(onboardingData()).toMatchObject({ phoneNumber: '+2348035550101', countryCode: 'NG' });
  }
});

it('never puts the passcode on another owner’s membership', async () => {
  await signUp();
  const { store } = server();
  const userId = String(useAuthStore.getState().user?.id);
  // Gives the new user an owner's membership in a store that has an owner already, so picking a
  // member by role alone could hit the wrong person.
  const own = {
    id: 'second-owner',
    store_id: TINY.storeId,
    user_id: userId,
    role: 'owner',
    status: 'active' as const,
    is_active: true,
  };
  store.change({}, (write) => write.put('store_members', own));
  updateOnboardingData({ passcode: '902817' });
  await provisionOwnerPasscode(TINY.storeId);
  expect((await authService.requestLogin({ phone: PHONE, passcode: '902817' })).user.id).toBe(userId);
});

it('downloads an outlet that has its sample and doesn’t differ from the server', async () => {
  await signUp();
  await openNewStore(DETAILS);
  const { id } = openOutlet();
  expect(await downloadNewStore(id, UNWATCHED)).toBe(
    'All set! Your store is ready to use offline. No media assets to cache.',
  );
  // The download itself brings the sample. It counts as one product in stock, yet adds nothing to
  // the stock's value or to the products that wait for a category.
  const samples = await withLocalDb((db) => db.getAllAsync('SELECT id FROM products WHERE is_demo = 1'));
  expect(samples).toHaveLength(1);
  expect(await getInventoryStats(id)).toMatchObject({ inStock: 1, lowStock: 0, outOfStock: 0, totalValue: 0 });
  // Nobody needs to sort it.
  expect(await categoryOnboardingService.getProductCounts(id)).toEqual({ total: 0, classified: 0, unclassified: 0 });
  await runSyncCycle('manual');
  const counts = await fetchAnomalyServerCounts();
  // If no counts came back, the expression is falsy and the comparison fails, so a missing answer
  // can't pass as healthy.
  expect(counts && (await judgeOutlet(id, counts, {}))).toEqual({ kind: 'healthy' });
});

it('puts no sample into a store that is trading', async () => {
  await useAuthStore.getState().login(TINY.owner.phone, TINY.owner.passcode);
  await storeService.downloadAndBootstrapStore(TINY.storeId, { force: true });
  await downloadNewStore(TINY.storeId, UNWATCHED);
  // Looks at the products of all outlets on the server, so a sample put into the wrong one would
  // be noticed too.
  expect(
    server()
      .store.all('products')
      .filter(({ is_demo }) => is_demo),
  ).toEqual([]);
});

it('fails a download that is answered without the outlet', async () => {
  await signUp();
  await openNewStore(DETAILS);
  // The fault stays on instead of hitting one request, so a retry within the download would meet
  // it as well.
  server().faults.always(/\/bootstrap$/, { kind: 'status', status: 404 });
  const onStep = vi.fn();
  await expect(downloadNewStore(openOutlet().id, { ...UNWATCHED, onStep })).rejects.toThrow('no data');
  expect(onStep).toHaveBeenLastCalledWith('download', 'error');
});

it('takes papers up to the cap, and only for the organisation that the grant is for', async () => {
  await signUp();
  await openNewStore(DETAILS);
  const merchantId = String(openOutlet().merchant_id);
  // Sizes are in KB, rounded to whole bytes. 1024.4 gives 1,048,986 bytes, which is accepted
  // although it is 410 over 1024 KB, while 1025 gives 1,049,600 and is refused.
  const pdf = (kb: number) => URL.createObjectURL(new Blob([Buffer.alloc(Math.round(kb * 1024), '%PDF')]));
  const send = (to: string, kb: number) => uploadKycDocument(to, pdf(kb), 'photo_id', { fileName: 'id.pdf' });
  const register = ({ path }: { path: string }) =>
    registerBusinessDocument(merchantId, { doc_type: 'photo_id', file_key: path });

  const { id, status } = (await register(await send(merchantId, 1024.4))).document;
  expect(await getIdentitySummary()).toMatchObject({ has_photo_id: true, can_add_unlimited_products: true });
  expect(status).toBe('pending');
  // Once approved, a paper can be neither deleted nor followed by another of its kind. The second
  // upload itself still goes through; it is the registration that answers 409.
  server().store.change({}, (write) => write.put('merchant_documents', { id, status: 'approved' }));
  await expect(deleteBusinessDocument(merchantId, id)).rejects.toMatchObject({ statusCode: 409 });
  await expect(register(await send(merchantId, 1))).rejects.toMatchObject({ statusCode: 409 });
  await expect(send(merchantId, 1025)).rejects.toMatchObject({ code: 'FILE_TOO_LARGE' });
  await expect(send(TINY.merchantId, 1)).rejects.toMatchObject({ code: 'KYC_AUTH_FAILED', statusCode: 403 });
  // This file was uploaded as the user's own paper, not the organisation's, so its path can't be
  // registered there.
  await expect(register(await uploadUserIdentityDocument(pdf(1), { fileName: 'id.pdf' }))).rejects.toMatchObject({
    statusCode: 404,
  });

  const grant = await apiClient.get<{ uploadFolder: string }>(`/merchants/${merchantId}/imagekit-auth`);
  const file = await photoFiles.base64(pdf(1));
  const post = (folder: string) => apiClient.post('/image-host/upload', { ...grant, folder, file, fileName: 'id.pdf' });
  // Posting straight to the image host shows that the grant itself is bound to its folder. The
  // refused attempt doesn't use it up: the next post succeeds, and only the one after that is
  // refused, as the grant works once.
  await expect(post(`kyc/${TINY.merchantId}`)).rejects.toMatchObject({ statusCode: 403 });
  await post(grant.uploadFolder);
  await expect(post(grant.uploadFolder)).rejects.toMatchObject({ statusCode: 403 });
});
