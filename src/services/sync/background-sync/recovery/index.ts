export { flushCriticalOutboundBeforeUpgrade, flushOutboundBeforeBootstrap, type OutboundFlush } from './flush';
export { ensureGateBReleaseListeners } from './held-rows';
export { type LongOfflineRecovery, runLongOfflineBootstrapRecovery } from './long-offline';
