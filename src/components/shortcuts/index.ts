export { KeyCap } from './KeyCap';
export { useTillShortcuts } from './till-shortcuts';
export { Shortcut, usePaymentDigitShortcuts, useShortcut, useShortcutBindings } from './use-shortcut';
