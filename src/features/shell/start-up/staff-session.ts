import { getQvStaffSession, isQvStaffEmbedRequest, subscribeQvStaffSession } from '@/lib/session/staff-embed';
import { useAuthStore } from '@/stores/auth-store';

/** Inside the staff console nobody signs in: the console hands over the session of the merchant whose desk it shows. */
export function followStaffSession(): () => void {
  if (!isQvStaffEmbedRequest()) return () => {};
  return subscribeQvStaffSession(() => {
    const session = getQvStaffSession();
    if (!session) return;
    const { id, username, phone, email } = session.owner;
    useAuthStore.setState({
      user: { id, username: username || 'merchant', phone: phone || '', email: email || undefined, role: 'owner' },
      isAuthenticated: true,
      isLoading: false,
      authMode: 'online',
      error: null,
    });
  });
}
