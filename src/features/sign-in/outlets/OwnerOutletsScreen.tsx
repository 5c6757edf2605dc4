import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { useServerData } from '@/components/data';
import { Banner, Button, EmptyState, FormScreenLayout } from '@/components/kit';
import { DemoEnd } from '@/components/signup/DemoEnd';
import { unbrickLocalSqlite } from '@/db/unbrick-local-sqlite';
import { isMerchantHomeRole, resolveNoOutletLanding } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import {
  enterOutletAndNavigate,
  listOutletsFromServer,
  listOutletsOnDevice,
  type OutletRow,
  outletOpenFailure,
} from '@/services/session/outlet-entry';
import { staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { DEMO_USER_ID } from '@/stores/onboarding-store';
import { useThemeColor } from '@/theme/theme-store';
import { handleCreateStore } from './create-store';
import { OutletsHeader } from './OutletsHeader';
import { OutletTile } from './OutletTile';
import { OwnerLinks } from './OwnerLinks';

/** What is on this device has to do without the server. None there says nothing about what the person owns. */
async function listOutlets(): Promise<OutletRow[]> {
  const isOnline = useAuthStore.getState().authMode === 'online';
  const served = isOnline ? await listOutletsFromServer().catch(() => null) : null;
  if (served) return served;
  const here = await listOutletsOnDevice();
  if (here.length === 0) throw new Error('Neither the server nor this device has a list');
  return here;
}

/** Where owners and administrators stand without an open outlet: all of theirs, each one tap away. */
export function OwnerOutletsScreen() {
  const isDemo = useAuthStore((state) => state.user?.id === DEMO_USER_ID);
  if (!isDemo) return <OwnerOutlets />;
  return (
    <FormScreenLayout title="Your stores">
      <DemoEnd />
    </FormScreenLayout>
  );
}

function OwnerOutlets() {
  const { focus } = useLocalSearchParams<{ focus?: string }>();
  const colors = useThemeColor();
  const router = useRouter();
  const user = useAuthStore((state) => state.user);
  const openId = useAuthStore((state) => state.currentStoreId);
  const [outlets, setOutlets] = useState<OutletRow[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  const invitations = useServerData(outlets?.length === 0 ? `invited:${user?.id}` : null, () =>
    staffService.listMyInvitations('pending'),
  );
  const isJoining = focus === 'invitations' || Boolean(invitations.data?.length);

  const load = () => {
    setHasFailed(false);
    listOutlets().then(setOutlets, (error) => {
      console.warn('[ControlCentre] The stores could not be loaded', error);
      setHasFailed(true);
    });
  };
  const loadFirst = useEffectEvent(load);
  useEffect(() => loadFirst(), []);

  // Whoever has a job and no say in the organisation chooses from their own list.
  const landing = resolveNoOutletLanding(user?.role);
  const runsOne = outlets?.some(({ role, orgRole }) => isMerchantHomeRole(role) || orgRole === 'admin');
  if (outlets && outlets.length > 0 && !runsOne && landing !== CONTROL_CENTRE_HOME_HREF)
    return <Redirect href={landing} />;

  const enter = async ({ id, name, role }: OutletRow) => {
    setProblem(null);
    try {
      await enterOutletAndNavigate({
        storeId: id,
        storeName: name,
        memberRole: role,
        workspaceMode: workspaceModeForMemberRole(role),
        guardLeavingStore: true,
        router,
      });
    } catch (error) {
      const { message, isBusy } = outletOpenFailure(error);
      if (isBusy) await unbrickLocalSqlite('merchant-hub').catch(() => {});
      setProblem(message);
    }
  };

  return (
    <FormScreenLayout contentStyle={styles.list}>
      <OutletsHeader title="Your stores" subtitle={outlets?.length === 0 ? undefined : 'Tap one to work in it.'} />
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      {hasFailed ? (
        <EmptyState
          icon="cloud-offline-outline"
          title="Your stores could not be loaded"
          actionLabel="Try again"
          onAction={load}
        />
      ) : outlets === null ? (
        <ActivityIndicator size="large" color={colors.primary} accessibilityLabel="Loading" style={styles.waiting} />
      ) : null}
      {outlets?.length === 0 ? (
        <EmptyState
          icon="storefront-outline"
          title="No stores yet"
          actionLabel={isJoining ? 'See your invitations' : 'Create your first store'}
          onAction={() => (isJoining ? router.push('/invitations') : void handleCreateStore(router))}
        />
      ) : null}
      {outlets?.map((outlet) => (
        <OutletTile key={outlet.id} outlet={outlet} isOpen={outlet.id === openId} onPress={() => void enter(outlet)} />
      ))}
      {outlets && outlets.length > 0 ? (
        <Button
          variant="outline"
          title="Create another store"
          onPress={() => router.push('/merchant/outlets/create')}
        />
      ) : null}
      {outlets || hasFailed ? <OwnerLinks hasBusiness={runsOne === true} /> : null}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12, paddingTop: 16 },
  waiting: { marginTop: 48 },
});
