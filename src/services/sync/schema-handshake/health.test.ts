/*
 * Checks how the server's answer and the device's own signals become one recommended action with
 * its reasons, and how that action opens a quick fix. The table feeds answers straight into
 * healthFromHandshakeResponse, while the later tests start from raw data and from a finished
 * report.
 */
import { expect, it } from 'vitest';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { type HandshakeAnswer, readHandshakeAnswer } from './answer';
import { type ClientHealthSignals, healthFromHandshakeResponse, openRecommendedQuickFix } from './health';

const UPDATE = 'store_protocol_update_required';

// Each row holds a name, the answer, the device's signals, the expected action and the expected
// reason codes. In the row with several findings, update_app from schemaFaultStuck beats
// repair_device and refresh_device, and the codes stand in the order in which the signals are
// checked. With wait_for_owner, stale data adds neither an action nor a reason.
it.each<[string, HandshakeAnswer | null, ClientHealthSignals, string, string[]]>([
  [
    'the device’s own action counts where no other is given',
    { device_action: 'upgrade_outlet' },
    {},
    'upgrade_outlet',
    [],
  ],
  ['an old application', { client: { drift: { kind: UPDATE } } }, {}, 'update_app', [UPDATE]],
  [
    'an old application that the server has explained',
    { client: { drift: { kind: UPDATE } }, health_reasons: [{ code: UPDATE, message: 'Please update.' }] },
    {},
    'update_app',
    [UPDATE],
  ],
  ['a drift that this device can mend', { client: { drift: { kind: 'remote_vs_local' } } }, {}, 'none', []],
  [
    'old data before an upgrade',
    { recommended_action: 'wait_for_owner' },
    { localProtocolStale: true },
    'wait_for_owner',
    [],
  ],
  [
    'several findings: the most urgent leads, all are named',
    { recommended_action: 'refresh_device' },
    { storageFailed: true, localCapabilityFailed: true, schemaFaultStuck: true },
    'update_app',
    ['local_capability_failed', 'schema_fault_stuck', 'storage_failed'],
  ],
  ['no answer at all', null, { localProtocolStale: true }, 'refresh_device', ['local_protocol_stale']],
])('%s', (_case, answer, signals, action, codes) => {
  const report = healthFromHandshakeResponse(answer, signals);
  expect(report.recommended_action).toBe(action);
  expect(report.health_reasons.map(({ code }) => code)).toEqual(codes);
});

it('takes nothing from an answer that it doesn’t understand', () => {
  // Each field is wrong in its own way: unknown actions and badly typed lists fall away, the text
  // '2' is read as the number 2, and broken parts of the shape become empty ones.
  const answer = readHandshakeAnswer({
    recommended_action: 'format_disk',
    health_reasons: 'all fine',
    client: 7,
    required_shape: { products: { required_columns: { price: null } }, sales: 'x' },
    store_protocol_version: '2',
  });
  expect(healthFromHandshakeResponse(answer)).toEqual({ recommended_action: 'none', health_reasons: [] });
  expect(answer).toMatchObject({
    ok: true,
    store_protocol_version: 2,
    required_shape: { products: { required_columns: { price: { types: [] } } }, sales: { required_columns: {} } },
  });
  expect(readHandshakeAnswer('<html>')).toBeNull();
});

it('opens the fix that is recommended, or the fallback', () => {
  expect(openRecommendedQuickFix({ recommended_action: 'none' })).toBe(false);
  // Checked before the second call, which does open the assistant.
  expect(useQuickFixStore.getState().visible).toBe(false);
  expect(openRecommendedQuickFix({ recommended_action: 'none' }, { fallback: 'refresh_device' })).toBe(true);
  expect(useQuickFixStore.getState()).toMatchObject({ visible: true, kind: 'refresh_device', openedAuto: true });
});
