/*
 * Finds out where a sign-in gets stuck by probing the internet at large, the app's own server and
 * the other environment's server side by side. Each request ends in an outcome rather than an
 * exception, so a report can be made with no connection at all. The outcomes go to a classifier
 * that does no requests itself and picks one support code, the side at fault and the words for the
 * person. The report joins that verdict with the raw measurements and a single line for support.
 */
import { API_BASE_URL } from '@/constants/api';
import { INTERNET_CHECK_URLS, PRODUCTION_API_URL, STAGING_API_URL, STAGING_DOMAIN } from '@/constants/deployment';
import { getCachedNetworkStatus, isOnline, type NetworkStatus, reportApiResponseReached } from '@/lib/network';
import { LOGIN_CONNECTIVITY_SUPPORT_CODE, type LoginConnectivitySupportCode } from './login-support-code';

export { LOGIN_CONNECTIVITY_SUPPORT_CODE } from './login-support-code';

/**
 * Applies to each request on its own. The probes run together, so they take about this long at
 * worst, not a multiple of it.
 */
const PROBE_TIMEOUT_MS = 4000;

/**
 * 'http_error' means that an answer came, but not a successful one. With 'fail' and 'timeout'
 * there was no answer from a server, and 'skipped' means that nothing was asked.
 */
export type ProbeOutcome = 'ok' | 'timeout' | 'fail' | 'http_error' | 'skipped';
type FaultSide = 'their_network' | 'qivo' | 'this_device' | 'unclear';

/** Where a failed sign-in got stuck, in words for the person and in one line for support. */
export interface LoginConnectivityReport extends LoginConnectivityVerdict {
  network: NetworkStatus;
  apiHost: string;
  generalInternet: ProbeOutcome;
  generalInternetMs: number | null;
  apiHealth: ProbeOutcome;
  /**
   * Null when no answer came, so a number here proves that something answered at that address.
   */
  apiHealthStatus: number | null;
  apiHealthMs: number | null;
  alternateApiHost: string | null;
  alternateApiHealth: ProbeOutcome;
  alternateApiHealthStatus: number | null;
  alternateApiHealthMs: number | null;
  supportDetailsLine: string;
}

export interface LoginConnectivityVerdict {
  supportCode: LoginConnectivitySupportCode;
  faultSide: FaultSide;
  userTitle: string;
  userMessage: string;
}

interface ProbeResult {
  outcome: ProbeOutcome;
  status: number | null;
  ms: number | null;
}

export async function runLoginConnectivityProbes(): Promise<LoginConnectivityReport> {
  // Refreshes what the cached status knows of the device's connection.
  await isOnline().catch(() => false);
  const alternateUrl = alternateHealthUrl();
  // A rejection of one would lose the results of all three, which is why the probes turn their
  // errors into outcomes.
  const [internet, api, alternate] = await Promise.all([
    checkInternet(),
    checkHealth(`${API_BASE_URL.replace(/\/$/, '')}/healthz`),
    alternateUrl ? checkHealth(alternateUrl) : skippedProbe,
  ]);
  // Comes before the cached status is read, so that the report already shows what this answer says
  // of the server, such as a 503 marking it degraded.
  if (api.status !== null) reportApiResponseReached(api.status, { isHealthProbe: true });

  const network = getCachedNetworkStatus();
  const verdict = classifyLoginConnectivityProbes({
    phoneLooksOnline: network.isOnline,
    generalInternet: internet.outcome,
    apiHealth: api.outcome,
    apiHealthStatus: api.status,
    alternateApiHealth: alternate.outcome,
  });
  const apiHost = hostOf(API_BASE_URL);
  const alternateApiHost = alternateUrl && hostOf(alternateUrl);
  // Empty parts of the support line are filtered out, so an unknown network type or a missing
  // alternate host leaves no doubled separator. A line can read: QIVO_SERVICE_DOWN · side=qivo ·
  // internet ok 120ms · vesk http 503, and then the host.
  const report: LoginConnectivityReport = {
    network,
    apiHost,
    generalInternet: internet.outcome,
    generalInternetMs: internet.ms,
    apiHealth: api.outcome,
    apiHealthStatus: api.status,
    apiHealthMs: api.ms,
    alternateApiHost,
    alternateApiHealth: alternate.outcome,
    alternateApiHealthStatus: alternate.status,
    alternateApiHealthMs: alternate.ms,
    ...verdict,
    supportDetailsLine: [
      verdict.supportCode,
      `side=${verdict.faultSide}`,
      network.type === 'unknown' ? '' : network.type,
      `internet ${probeLabel(internet)}`,
      `vesk ${probeLabel(api)}`,
      alternateApiHost ? `other-api ${probeLabel(alternate)} ${alternateApiHost}` : '',
      apiHost,
    ]
      .filter(Boolean)
      .join(' · '),
  };
  console.info('[LoginConnectivityProbe]', report);
  return report;
}

interface ProbeOutcomes {
  phoneLooksOnline: boolean;
  generalInternet: ProbeOutcome;
  apiHealth: ProbeOutcome;
  apiHealthStatus: number | null;
  alternateApiHealth?: ProbeOutcome;
  /** The page comes from another origin than the server's, so the browser may be what holds the answer back. */
  webCrossOriginApi?: boolean;
}

/**
 * The first case that matches wins, so the order carries meaning. Answers from the server come
 * before what the device says of its connection, because an answer is better evidence than the
 * device's own flag.
 */
export function classifyLoginConnectivityProbes({
  phoneLooksOnline,
  generalInternet,
  apiHealth,
  apiHealthStatus,
  alternateApiHealth = 'skipped',
  webCrossOriginApi = false,
}: ProbeOutcomes): LoginConnectivityVerdict {
  const code = LOGIN_CONNECTIVITY_SUPPORT_CODE;
  // An 'http_error' is left out: the server was reached, even if it refused.
  const unreached = apiHealth === 'fail' || apiHealth === 'timeout';

  if (apiHealth === 'ok') {
    return {
      supportCode: code.SIGN_IN_GLITCH,
      faultSide: 'unclear',
      userTitle: 'Sign-In Interrupted',
      userMessage: 'Vesk looks reachable, but sign-in didn’t finish. Please try again.',
    };
  }
  if (apiHealth === 'http_error' && apiHealthStatus !== null && apiHealthStatus >= 500) {
    return {
      supportCode: code.QIVO_SERVICE_DOWN,
      faultSide: 'qivo',
      userTitle: 'Vesk Service Problem',
      userMessage: 'Vesk is unavailable right now. Your passcode is not the problem. Try again shortly.',
    };
  }
  if (apiHealth === 'http_error' && apiHealthStatus === 404) {
    return {
      supportCode: code.API_ROUTE_MISMATCH,
      faultSide: 'unclear',
      userTitle: 'App Connection Needs Refresh',
      userMessage: 'Vesk needs an update. Close and reopen the app, or install the latest version.',
    };
  }
  if (!phoneLooksOnline) {
    return {
      supportCode: code.PHONE_OFFLINE,
      faultSide: 'this_device',
      userTitle: "You're Offline",
      userMessage: 'This device has no internet. Check Wi‑Fi or mobile data.',
    };
  }
  // Needs a failure, not a timeout, together with an answer from the other server, which shows
  // that the network itself lets requests through.
  if (webCrossOriginApi && apiHealth === 'fail' && alternateApiHealth === 'ok') {
    return {
      supportCode: code.CORS_BLOCKED,
      faultSide: 'unclear',
      userTitle: 'Sign-In Did Not Open',
      userMessage: 'Refresh Vesk. If it still fails, use the installed app.',
    };
  }
  if (unreached && generalInternet === 'ok') {
    return {
      supportCode: code.CANT_REACH_QIVO,
      faultSide: 'their_network',
      userTitle: "This Network Can't Reach Vesk",
      userMessage: 'Your internet works, but this network cannot reach Vesk. Try mobile data or your trusted VPN.',
    };
  }
  // Same code as for a device that says it is offline, but here the device claimed a connection
  // and the probes found none.
  if (unreached && generalInternet === 'fail') {
    return {
      supportCode: code.PHONE_OFFLINE,
      faultSide: 'this_device',
      userTitle: 'Connection Problem',
      userMessage: 'This device cannot reach the internet. Check Wi‑Fi or mobile data.',
    };
  }
  if (unreached && generalInternet === 'timeout') {
    return {
      supportCode: code.SLOW_CONNECTION,
      faultSide: 'their_network',
      userTitle: 'Connection Too Slow',
      userMessage: 'Your internet is taking too long. Try another connection.',
    };
  }
  // What is left: refusals such as a 403, and an unreached server when the internet check was
  // skipped, so the message makes no claim about the internet.
  return {
    supportCode: code.CANT_REACH_QIVO,
    faultSide: 'their_network',
    userTitle: "Can't Reach Vesk",
    userMessage: 'This device cannot reach Vesk. Try another connection.',
  };
}

interface TimedAnswer {
  ok: boolean;
  status: number | null;
  ms: number;
  timedOut: boolean;
}

/**
 * Never rejects. A null status stands for no answer, and timedOut then tells a slow network from
 * one that failed outright.
 */
async function timedFetch(url: string): Promise<TimedAnswer> {
  const startedAt = Date.now();
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), PROBE_TIMEOUT_MS);
  try {
    // fetch resolves for a 404 or 503 too, with ok false. The cache is bypassed because a stored
    // answer would say nothing of the network now.
    const { ok, status } = await fetch(url, { cache: 'no-store', credentials: 'omit', signal: abort.signal });
    return { ok, status, ms: Date.now() - startedAt, timedOut: false };
  } catch {
    // Nothing but the timer aborts this signal, so an aborted signal means that the time ran out.
    return { ok: false, status: null, ms: Date.now() - startedAt, timedOut: abort.signal.aborted };
  } finally {
    // Otherwise the timer of a quick answer would stay pending for the rest of the four seconds.
    clearTimeout(timer);
  }
}

const skippedProbe: ProbeResult = { outcome: 'skipped', status: null, ms: null };

async function checkInternet(): Promise<ProbeResult> {
  // Must come first: every() is true for an empty list, so having no addresses would be taken for
  // a timeout.
  if (INTERNET_CHECK_URLS.length === 0) return skippedProbe;
  const answers = await Promise.all(INTERNET_CHECK_URLS.map(timedFetch));
  const times = (which: TimedAnswer[]) => which.map(({ ms }) => ms);
  const reached = answers.filter(({ ok }) => ok);
  // One good answer is enough, and the fastest counts: 80 ms and 300 ms give 80.
  if (reached.length > 0) return { outcome: 'ok', status: null, ms: Math.min(...times(reached)) };
  // Only when all of them ran out of time. One refused connection among timeouts makes it a
  // 'fail', timed by the slowest.
  if (answers.every(({ timedOut }) => timedOut))
    return { outcome: 'timeout', status: null, ms: answers[0]?.ms ?? null };
  return { outcome: 'fail', status: null, ms: Math.max(...times(answers)) };
}

async function checkHealth(url: string): Promise<ProbeResult> {
  const { ok, status, ms, timedOut } = await timedFetch(url);
  // Checked before ok, which is false both for a missing answer and for an error status.
  if (status === null) return { outcome: timedOut ? 'timeout' : 'fail', status, ms };
  return { outcome: ok ? 'ok' : 'http_error', status, ms };
}

function probeLabel({ outcome, status, ms }: ProbeResult): string {
  if (outcome === 'ok') return ms === null ? 'ok' : `ok ${ms}ms`;
  if (outcome === 'http_error') return status === null ? 'http error' : `http ${status}`;
  return outcome;
}

/** The other environment's server: when it answers and ours doesn't, the network is fine. */
function alternateHealthUrl(): string | null {
  try {
    // The base address lets a relative API_BASE_URL parse. It then counts as staging, so the other
    // server is production.
    const { hostname } = new URL(API_BASE_URL, `https://${STAGING_DOMAIN}`);
    return `${hostname.endsWith(STAGING_DOMAIN) ? PRODUCTION_API_URL : STAGING_API_URL}/healthz`;
  } catch {
    return null;
  }
}

function hostOf(url: string): string {
  try {
    return new URL(url).host;
  } catch {
    // For an address that doesn't parse, such as a relative one: '/api' has nothing before its
    // first slash, so it is returned whole.
    return url.replace(/^https?:\/\//, '').split('/', 1)[0] || url;
  }
}
