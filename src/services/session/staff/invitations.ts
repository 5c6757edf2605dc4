import { apiClient } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';
import { pathOf, requireSignIn } from './session-call';

/** The van inventory that a sales rep gets with the job. */
export interface FieldStockAssignment {
  action: 'create' | 'assign';
  /** For "create": the new van's. With it, a sales rep who has a van changes over to the new one. */
  id?: string;
  /** For "assign". */
  location_id?: string;
  name?: string;
  /** The person confirmed that a van in use changes hands. */
  confirm_in_use?: true;
}

/** An invitation as the outlet sees it. */
export interface StoreInvitation {
  id: string;
  invitee_user_id: string;
  role: string;
  status: string;
  invitee?: { displayName: string; phone: string | null } | null;
  [field: string]: unknown;
}

/** An invitation as the invited person sees it. */
export interface MyInvitation {
  id: string;
  store: { id?: string; name: string };
  inviter: { firstName: string | null; lastName: string | null; username: string | null } | null;
  role: string;
  expiresAt: string | null;
  [field: string]: unknown;
}

const withStatus = (path: string, status: string | undefined) =>
  status ? `${path}?status=${encodeURIComponent(status)}` : path;

export async function sendInvitation(
  storeId: string,
  { userId, role, field_stock }: { userId: string; role: string; field_stock?: FieldStockAssignment },
): Promise<unknown> {
  await requireSignIn('send invitations');
  return apiClient.post(pathOf('stores', storeId, 'invitations'), {
    userId,
    role,
    ...(field_stock && { field_stock }),
  });
}

export async function listStoreInvitations(storeId: string, status?: string): Promise<StoreInvitation[]> {
  await requireSignIn('list invitations');
  const path = withStatus(pathOf('stores', storeId, 'invitations'), status);
  const answer = await apiClient.get<{ invitations?: StoreInvitation[] | null }>(path);
  return answer.invitations ?? [];
}

export async function cancelInvitation(storeId: string, invitationId: string): Promise<unknown> {
  await requireSignIn('cancel invitations');
  return apiClient.delete(pathOf('stores', storeId, 'invitations', invitationId));
}

export async function acceptInvitation(
  invitationId: string,
  passcode?: string,
  useDefaultPasscode = false,
): Promise<unknown> {
  await requireSignIn('accept invitations');
  const path = pathOf('stores', 'invitations', invitationId, 'accept');
  const answer = await apiClient.post(path, { passcode, useDefaultPasscode });
  clearMyInvitationsCache();
  return answer;
}

export async function declineInvitation(invitationId: string): Promise<unknown> {
  await requireSignIn('decline invitations');
  const answer = await apiClient.post(pathOf('stores', 'invitations', invitationId, 'decline'));
  clearMyInvitationsCache();
  return answer;
}

export async function fetchMyInvitationsFromApi(status?: string): Promise<MyInvitation[]> {
  await requireSignIn('list invitations');
  const path = withStatus('/users/me/invitations', status);
  const answer = await apiClient.get<{ invitations?: MyInvitation[] | null }>(path);
  return answer.invitations ?? [];
}

const FRESH_MS = 30_000;

/** By user and status: tills are shared. */
const answers = new Map<string, { invitations: MyInvitation[]; at: number }>();
const requests = new Map<string, Promise<MyInvitation[]>>();

export function listMyInvitations(status?: string): Promise<MyInvitation[]> {
  const key = `${useAuthStore.getState().user?.id}:${status || 'all'}`;
  const known = answers.get(key);
  if (known && Math.abs(Date.now() - known.at) < FRESH_MS) return Promise.resolve(known.invitations);
  const running = requests.get(key);
  if (running) return running;

  const request = fetchMyInvitationsFromApi(status)
    .then((invitations) => {
      // An answer from before an invitation was settled doesn't count any more.
      if (requests.get(key) === request) answers.set(key, { invitations, at: Date.now() });
      return invitations;
    })
    .finally(() => {
      if (requests.get(key) === request) requests.delete(key);
    });
  requests.set(key, request);
  return request;
}

export function clearMyInvitationsCache(): void {
  answers.clear();
  requests.clear();
}
