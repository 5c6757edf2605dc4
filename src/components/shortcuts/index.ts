export { KeyCap } from './KeyCap';
export { useTillShortcuts } from './till-shortcuts';
export { usePaymentDigitShortcuts, useShortcut, useShortcutBindings } from './use-shortcut';
