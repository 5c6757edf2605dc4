import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';
import type { NetInfoService, NetworkSnapshot } from './net-info';

export type { NetInfoService, NetworkSnapshot, ReachabilitySettings } from './net-info';

const snapshotOf = ({ isConnected, isInternetReachable, type }: NetInfoState): NetworkSnapshot => ({
  isConnected,
  isInternetReachable,
  type,
});

export const netInfo: NetInfoService = {
  configure({ url, isReached, intervalWhileReachedMs, intervalWhileNotReachedMs, timeoutMs }) {
    NetInfo.configure({
      ...(url && { reachabilityUrl: url, reachabilityMethod: 'GET' }),
      reachabilityTest: async (response) => isReached(response.status),
      reachabilityLongTimeout: intervalWhileReachedMs,
      reachabilityShortTimeout: intervalWhileNotReachedMs,
      reachabilityRequestTimeout: timeoutMs,
    });
  },
  fetch: async () => snapshotOf(await NetInfo.fetch()),
  recheck: () => void NetInfo.refresh().catch(() => {}),
  subscribe: (listener) => NetInfo.addEventListener((state) => listener(snapshotOf(state))),
};
