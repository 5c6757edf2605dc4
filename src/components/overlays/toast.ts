import { create } from 'zustand';
import { showNativeToast } from '@/platform/screen/native-toast';
import { showAlert } from './alerts';

export type ToastType = 'success' | 'error' | 'info' | 'warning';

export interface ToastOptions {
  duration?: 'short' | 'long';
  /** Only the device's own toast can stand elsewhere; the one drawn by the application is always at the bottom. */
  position?: 'top' | 'center' | 'bottom';
}

const GLYPHS: Record<ToastType, string> = { success: '✓', error: '✗', info: 'ℹ', warning: '⚠' };
const DEFAULT_MS = 3000;
const LONG_MS = 5000;

interface ToastState {
  visible: boolean;
  message: string;
  type: ToastType;
  duration: number;
  /** How far up from the window's bottom the screen in front has buttons that must stay within reach. */
  keepClear: number;
  show(message: string, type?: ToastType, duration?: number): void;
  hide(): void;
}

let hideTimer: ReturnType<typeof setTimeout> | undefined;

export const useToastStore = create<ToastState>()((set, get) => ({
  visible: false,
  message: '',
  type: 'info',
  duration: DEFAULT_MS,
  keepClear: 0,
  show: (message, type = 'info', duration = DEFAULT_MS) => {
    // A newer toast stays for its own full time, so the older one's timer goes.
    clearTimeout(hideTimer);
    set({ visible: true, message, type, duration });
    hideTimer = setTimeout(() => get().hide(), duration);
  },
  hide: () => {
    clearTimeout(hideTimer);
    set({ visible: false });
  },
}));

function typeOf(message: string): ToastType | undefined {
  const types: ToastType[] = ['success', 'error', 'info', 'warning'];
  return types.find((type) => message.startsWith(GLYPHS[type]));
}

export function showToast(message: string, options: ToastOptions = {}): void {
  try {
    if (showNativeToast(message, options)) return;
  } catch (error) {
    console.error('[Toast] Android toast failed:', error);
    showAlert('Sync Status', message);
    return;
  }
  const type = typeOf(message);
  const text = type ? message.slice(GLYPHS[type].length).trimStart() : message;
  useToastStore.getState().show(text, type, options.duration === 'long' ? LONG_MS : DEFAULT_MS);
}

const typed = (type: ToastType, name: string) => (message: string, options?: ToastOptions) => {
  console.log(`[Toast] ${name} called:`, message);
  showToast(`${GLYPHS[type]} ${message}`, options);
};

export const showSuccessToast = typed('success', 'showSuccessToast');
export const showErrorToast = typed('error', 'showErrorToast');
export const showInfoToast = typed('info', 'showInfoToast');
export const showWarningToast = typed('warning', 'showWarningToast');
