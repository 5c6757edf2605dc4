/*
 * Holds the state of one notice and decides at each request whether it may appear. The plain
 * functions further down reach the same store without a hook. Whether somebody is signed in is
 * read from the auth store at the moment of the call and not watched, so a notice already on the
 * screen is not taken down here by a later sign-out.
 */
import { create } from 'zustand';
import { describePermission, parsePermission } from '@/lib/permissions/describe';
import { useAuthStore } from './auth-store';

export interface PermissionNoticeOptions {
  title?: string;
  message?: string;
  /** Such as "sales:void"; shown with the message, and worded by it when there is none. */
  permission?: string | null;
  hint?: string;
}

interface PermissionNotice {
  visible: boolean;
  title: string;
  message: string;
  permission: string | null;
  hint: string;
}

interface PermissionDeniedStore extends PermissionNotice {
  show(options: PermissionNoticeOptions): void;
  hide(): void;
}

const TITLE = 'Access restricted';
const HINT = 'If you need this, ask the store owner or a manager to update your role.';

/** The one notice about something that the outlet's permissions refuse. Only somebody signed in ever sees it. */
export const usePermissionDeniedStore = create<PermissionDeniedStore>()((set) => ({
  visible: false,
  title: TITLE,
  message: describePermission(),
  permission: null,
  hint: HINT,
  show: ({ title, message, permission, hint }) => {
    // Also takes down a notice that still shows; its texts stay in the store until the next one
    // replaces them.
    if (!isSignedInForPermissionNotice()) return set({ visible: false });
    const { resource, action } = parsePermission(permission);
    // An empty title, message or hint gives way to the default, while an empty permission is kept,
    // since ?? replaces just null and undefined.
    set({
      visible: true,
      title: title || TITLE,
      message: message || describePermission(resource, action),
      permission: permission ?? null,
      hint: hint || HINT,
    });
  },
  hide: () => set({ visible: false }),
}));

export function isSignedInForPermissionNotice(): boolean {
  return useAuthStore.getState().isAuthenticated;
}

export function showPermissionDenied(options: PermissionNoticeOptions = {}): void {
  usePermissionDeniedStore.getState().show(options);
}

export function hidePermissionDenied(): void {
  usePermissionDeniedStore.getState().hide();
}
