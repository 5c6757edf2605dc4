import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';
import type { NetInfoService, NetworkSnapshot, ReachabilitySettings } from './net-info';
import { isAnswered } from './net-reach';

export type { NetInfoService, NetworkSnapshot, ReachabilitySettings } from './net-info';

let settings: ReachabilitySettings | null = null;
let network: string | null = null;
/** The address didn't answer when it was last asked on this network. */
let isSilent = false;
/** Under way. One that a change of the network has overtaken says nothing about the new one. */
let question: Promise<boolean> | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function snapshotOf({ isConnected, isInternetReachable, type }: NetInfoState): NetworkSnapshot {
  if (type !== network) {
    network = type;
    isSilent = false;
    question = null;
    clearTimeout(timer);
  }
  return { isConnected, isInternetReachable: isSilent ? false : isInternetReachable, type };
}

/**
 * Android calls a network online as long as Google answers there, and never asks the address that it is given. So that is
 * asked here once something has failed, and until it answers. In the background the system holds the timer back.
 */
async function askAddress(): Promise<void> {
  if (!settings?.url || question) return;
  clearTimeout(timer);
  const asked = isAnswered(settings);
  question = asked;
  const isNowSilent = !(await asked);
  if (question !== asked) return;
  question = null;
  if (isNowSilent) timer = setTimeout(recheck, settings.intervalWhileNotReachedMs);
  if (isNowSilent === isSilent) return;
  isSilent = isNowSilent;
  // Has the listeners told.
  await NetInfo.refresh();
}

const recheck = () => void askAddress().catch(() => {});

export const netInfo: NetInfoService = {
  configure(next) {
    const { url, isReached, intervalWhileReachedMs, intervalWhileNotReachedMs, timeoutMs } = next;
    settings = next;
    NetInfo.configure({
      ...(url && { reachabilityUrl: url, reachabilityMethod: 'GET' }),
      reachabilityTest: async (response) => isReached(response.status),
      reachabilityLongTimeout: intervalWhileReachedMs,
      reachabilityShortTimeout: intervalWhileNotReachedMs,
      reachabilityRequestTimeout: timeoutMs,
    });
  },
  fetch: async () => snapshotOf(await NetInfo.fetch()),
  recheck,
  subscribe: (listener) => NetInfo.addEventListener((state) => listener(snapshotOf(state))),
};
