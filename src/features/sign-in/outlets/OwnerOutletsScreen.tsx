import { Redirect, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { Banner, Button, EmptyState, FormScreenLayout } from '@/components/kit';
import { isMerchantHomeRole, resolveNoOutletLanding } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { workspaceModeForMemberRole } from '@/lib/workspace-mode';
import {
  enterOutletAndNavigate,
  listOutletsFromServer,
  listOutletsOnDevice,
  type OutletRow,
} from '@/services/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { startStoreCreation } from './create-store';
import { OutletsHeader } from './OutletsHeader';
import { OutletTile } from './OutletTile';

const listOutlets = () =>
  useAuthStore.getState().authMode === 'online'
    ? listOutletsFromServer().catch(() => listOutletsOnDevice())
    : listOutletsOnDevice();

/** Where owners and administrators stand without an open outlet: all of theirs, each one tap away. */
export function OwnerOutletsScreen() {
  const colors = useThemeColor();
  const router = useRouter();
  const user = useAuthStore((state) => state.user);
  const openId = useAuthStore((state) => state.currentStoreId);
  const [outlets, setOutlets] = useState<OutletRow[] | null>(null);
  const [problem, setProblem] = useState<string | null>(null);

  useEffect(() => {
    let isShown = true;
    void listOutlets().then((found) => {
      if (isShown) setOutlets(found);
    });
    return () => {
      isShown = false;
    };
  }, []);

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
      setProblem(error instanceof Error ? error.message : 'Could not open outlet');
    }
  };

  return (
    <FormScreenLayout contentStyle={styles.list}>
      <OutletsHeader title="Your stores" subtitle="Tap one to work in it." />
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      {outlets === null ? <ActivityIndicator size="large" color={colors.primary} style={styles.waiting} /> : null}
      {outlets?.length === 0 ? (
        <EmptyState
          icon="storefront-outline"
          title="No stores yet"
          actionLabel="Create your first store"
          onAction={() => void startStoreCreation(router)}
        />
      ) : null}
      {outlets?.map((outlet) => (
        <OutletTile key={outlet.id} outlet={outlet} isOpen={outlet.id === openId} onPress={() => void enter(outlet)} />
      ))}
      {outlets && outlets.length > 0 ? (
        <Button variant="ghost" title="Create another store" onPress={() => void startStoreCreation(router)} />
      ) : null}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12, paddingTop: 16 },
  waiting: { marginTop: 48 },
});
