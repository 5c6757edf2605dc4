export { flushCriticalOutboundBeforeUpgrade, flushOutboundBeforeBootstrap } from './flush';
export { ensureGateBReleaseListeners } from './held-rows';
export { runLongOfflineBootstrapRecovery } from './long-offline';
