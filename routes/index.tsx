import { ChooseOutletScreen } from '@/features/workspace/ChooseOutletScreen';
import { SignInScreen } from '@/features/workspace/SignInScreen';
import { WorkspaceScreen } from '@/features/workspace/WorkspaceScreen';
import { useAuthStore } from '@/stores/auth-store';

export default function Index() {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const hasOutlet = useAuthStore((state) => state.selectedStore !== null);
  if (!isAuthenticated) return <SignInScreen />;
  return hasOutlet ? <WorkspaceScreen /> : <ChooseOutletScreen />;
}
