import type { HandshakeAnswer } from '@/services/sync/schema-handshake/answer';
import { mapRecommendedActionToQuickFixKind } from '@/services/sync/schema-handshake/health';
import { openQuickFixAssistant } from '@/stores/quick-fix-store';

export {
  getLocalStoreProtocolVersion,
  invalidateBootstrapFreshness,
  isLocalProtocolStale,
  persistStoreProtocolVersion,
} from './local-version';
export { type ProtocolResult, refreshOutletAfterProtocolChange, upgradeOutletProtocol } from './upgrade';

/** The server asks for the same actions that the device's own health report recommends. */
export const mapDeviceActionToQuickFixKind = (action: unknown) => mapRecommendedActionToQuickFixKind(action);

/** Offers the quick fix that the server asks of this device. False when it asks for none. */
export function promptProtocolQuickFixIfNeeded(
  answer: Pick<HandshakeAnswer, 'device_action'> | null | undefined,
  { auto = true }: { auto?: boolean } = {},
): boolean {
  const kind = mapDeviceActionToQuickFixKind(answer?.device_action);
  if (kind) openQuickFixAssistant(kind, { auto });
  return kind !== null;
}
