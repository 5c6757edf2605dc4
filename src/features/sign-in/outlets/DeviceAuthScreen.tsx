import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { BLOCKED_DEVICE_MESSAGE, isDeviceBlockedAt } from '@/lib/access/device-access';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { closeForbiddenOutlet } from '@/services/session';
import { navigateAfterStoreEntry } from '@/services/session/landing';
import { enterOutlet, outletOpenFailure } from '@/services/session/outlet-entry';
import { navigateToUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { WaitingView } from '../WaitingView';
import { CentredPanel } from './CentredPanel';
import { isSignedIn } from './is-signed-in';
import { useRepeatedCheck } from './use-repeated-check';

/** An outlet's owner has blocked this device. Whoever stands here has nothing of the outlet open. */
export function DeviceAuthScreen() {
  const router = useRouter();
  const { storeId } = useLocalSearchParams<{ storeId?: string }>();
  const isBlocked = useAuthStore((state) => isDeviceBlockedAt(state.deviceAuthStatus, storeId));
  const chooseAnother = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  const [isOpening, setIsOpening] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  useEffect(() => {
    if (!storeId) return;
    const visit = new AbortController();
    // The sync engine leads here from the middle of the outlet.
    const work = isBlocked
      ? closeForbiddenOutlet(storeId)
      : enter(storeId, router, visit.signal, () => setIsOpening(true));
    work.catch((error) => {
      if (visit.signal.aborted) return;
      console.warn('[DeviceAuth] The outlet could not be entered', error);
      setProblem(outletOpenFailure(error).message);
    });
    return () => visit.abort();
  }, [isBlocked, storeId, router]);

  if (!storeId && !isBlocked) return <Redirect href="/" />;
  const title = isBlocked ? BLOCKED_DEVICE_MESSAGE : problem;
  if (isBlocked && storeId) return <BlockedDevice storeId={storeId} onChooseAnother={chooseAnother} />;
  if (!title) return isOpening ? <WaitingView text="Opening your store…" /> : null;
  return (
    <CentredPanel isDanger icon="lock-closed-outline" title={title}>
      <Button variant="ghost" title="Choose a different store" onPress={chooseAnother} />
    </CentredPanel>
  );
}

/** With the outlet closed nothing else asks the server whether the owner has let the device in again. */
function BlockedDevice({ storeId, onChooseAnother }: { storeId: string; onChooseAnother: () => void }) {
  const { isChecking, hasFailed, check } = useRepeatedCheck(async () => {
    await useAuthStore.getState().checkDeviceAuth(storeId);
  });
  return (
    <CentredPanel isDanger icon="lock-closed-outline" title={BLOCKED_DEVICE_MESSAGE}>
      {hasFailed ? <Hint>The store could not be asked. Check your connection.</Hint> : null}
      <Button title="Try again" loading={isChecking} onPress={check} />
      <Button variant="ghost" title="Choose a different store" onPress={onChooseAnother} />
    </CentredPanel>
  );
}

async function enter(
  storeId: string,
  router: Parameters<typeof navigateAfterStoreEntry>[1],
  signal: AbortSignal,
  onOpening: () => void,
): Promise<void> {
  if (!(await isSignedIn())) return navigateToUnauthenticatedLanding();
  if (signal.aborted) return;
  if (useAuthStore.getState().selectedStore?.id !== storeId) {
    onOpening();
    const { deviceRequiresAuth } = await enterOutlet({
      storeId,
      guardLeavingStore: true,
      deferConvergence: true,
      signal,
    });
    if (deviceRequiresAuth) return;
  }
  await navigateAfterStoreEntry(storeId, router, { signal });
}
