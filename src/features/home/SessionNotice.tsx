import { Banner } from '@/components/kit';
import { useAuthStore } from '@/stores/auth-store';

/** Going online again has a line of its own, over every screen. */
export function SessionNotice() {
  const notice = useAuthStore((state) =>
    state.authMode === 'reauth_required' ? null : (state.offlineRecoveryMessage ?? state.criticalConvergenceWarning),
  );
  return notice ? <Banner tone="warning">{notice}</Banner> : null;
}
