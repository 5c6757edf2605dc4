export { KeyCap } from './KeyCap';
export { useTillShortcuts } from './till-shortcuts';
export { Shortcut, usePaymentDigitShortcuts, useScan, useShortcut, useShortcutBindings } from './use-shortcut';
export { useScansAhead, useUnsoldScans } from './use-unsold-scans';
