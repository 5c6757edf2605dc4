import { create } from 'zustand';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import type { WorkspaceMode } from '@/lib/session/workspace-mode';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';

export type { WorkspaceMode } from '@/lib/session/workspace-mode';

/** Who works on the road at which outlet, for all users of the device. Everybody else is at the till. */
const WORKSPACE_MODE_STORAGE_KEY = 'pos-workspace-mode-v1';

type Id = string | null | undefined;

interface WorkspaceModeState {
  mode: WorkspaceMode;
  /** Whose mode it is, and at which outlet. */
  userId: string | null;
  storeId: string | null;
  /** The mode was chosen, or read from the device, for that user and outlet. */
  hydrated: boolean;
}

interface WorkspaceModeActions {
  /** For this run only. */
  setMode(mode: WorkspaceMode): void;
  /** Takes up what this user chose at this outlet before. */
  hydrate(userId: Id, storeId: Id): Promise<WorkspaceMode>;
  enterField(userId: Id, storeId: Id): Promise<void>;
  /** Ids left out are those of the current mode. */
  leaveField(userId?: Id, storeId?: Id): Promise<void>;
  isFieldWorkspace(): boolean;
}

const INITIAL: WorkspaceModeState = { mode: 'till', userId: null, storeId: null, hydrated: false };

/** Grows when the session ends: a mode that was still being read then belongs to nobody. */
let session = 0;

export const useWorkspaceModeStore = create<WorkspaceModeState & WorkspaceModeActions>()((set, get) => {
  const settle = async (work: Promise<WorkspaceMode>, userId: Id, storeId: Id) => {
    const startedIn = session;
    const mode = await work;
    if (startedIn === session) set({ mode, userId: userId ?? null, storeId: storeId ?? null, hydrated: true });
    return mode;
  };
  return {
    ...INITIAL,
    setMode: (mode) => set({ mode }),
    hydrate: (userId, storeId) => settle(readWorkspaceMode(userId, storeId), userId, storeId),
    async enterField(userId, storeId) {
      await settle(persistWorkspaceMode(userId, storeId, 'field'), userId, storeId);
    },
    async leaveField(userId = get().userId, storeId = get().storeId) {
      await settle(persistWorkspaceMode(userId, storeId, 'till'), userId, storeId);
    },
    isFieldWorkspace: () => get().mode === 'field',
  };
});

/** For the next user. What each chose on this device stays stored. */
export function resetWorkspaceMode(): void {
  session += 1;
  useWorkspaceModeStore.setState(INITIAL);
}

export function workspaceModeStorageEntryKey(userId: string, storeId: string): string {
  return `${userId}:${storeId}`;
}

export async function readWorkspaceMode(userId: Id, storeId: Id): Promise<WorkspaceMode> {
  if (!userId || !storeId) return 'till';
  try {
    return (await readModes()).get(workspaceModeStorageEntryKey(userId, storeId)) ?? 'till';
  } catch {
    return 'till';
  }
}

/** The whole map is read and written back for each change, so changes wait for one another. */
const inOrder = createKeyedQueue();

/** Answers the mode also when it could not be stored: the work of this run goes on in it. */
export async function persistWorkspaceMode(userId: Id, storeId: Id, mode: WorkspaceMode): Promise<WorkspaceMode> {
  if (!userId || !storeId) return 'till';
  const key = workspaceModeStorageEntryKey(userId, storeId);
  try {
    await inOrder(WORKSPACE_MODE_STORAGE_KEY, async () => {
      const modes = await readModes();
      if (mode === 'field') modes.set(key, mode);
      else modes.delete(key);
      if (modes.size === 0) await keyValueStore.removeItem(WORKSPACE_MODE_STORAGE_KEY);
      else await keyValueStore.setItem(WORKSPACE_MODE_STORAGE_KEY, JSON.stringify(Object.fromEntries(modes)));
    });
  } catch (error) {
    console.warn('[workspace-mode] persist failed', error);
  }
  return mode;
}

export async function clearWorkspaceMode(userId: Id, storeId: Id): Promise<void> {
  await persistWorkspaceMode(userId, storeId, 'till');
}

async function readModes(): Promise<Map<string, WorkspaceMode>> {
  const stored = parse(await keyValueStore.getItem(WORKSPACE_MODE_STORAGE_KEY));
  const modes = new Map<string, WorkspaceMode>();
  for (const [key, mode] of Object.entries(isRecord(stored) ? stored : {})) {
    if (mode === 'field' || mode === 'till') modes.set(key, mode);
  }
  return modes;
}

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}
