export interface NativeToastOptions {
  duration?: 'short' | 'long';
  position?: 'top' | 'center' | 'bottom';
}

/** Shows the operating system's own toast where there is one; false where the application draws its own. */
export function showNativeToast(_message: string, _options: NativeToastOptions): boolean {
  return false;
}
