import { create } from 'zustand';

/** "till" is the counter, "field" a sales rep's day on the road. */
export type WorkspaceMode = 'till' | 'field';

interface WorkspaceModeState {
  mode: WorkspaceMode;
  /** Whose mode it is, and at which outlet. */
  userId: string | null;
  storeId: string | null;
  /** The mode was chosen, or read from the device, for that user and outlet. */
  hydrated: boolean;
}

const INITIAL: WorkspaceModeState = { mode: 'till', userId: null, storeId: null, hydrated: false };

export const useWorkspaceModeStore = create<WorkspaceModeState>()(() => INITIAL);

/** For the next user. What each chose on this device stays stored. */
export function resetWorkspaceMode(): void {
  useWorkspaceModeStore.setState(INITIAL);
}
