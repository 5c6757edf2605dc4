export { flushCriticalOutboundBeforeUpgrade, flushOutboundBeforeBootstrap, type OutboundFlush } from './flush';
export { startReleasingHeldRows } from './held-rows';
export { type LongOfflineRecovery, runLongOfflineBootstrapRecovery } from './long-offline';
