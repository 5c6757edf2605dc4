/*
 * Turns the error of a failed sign-in into the title, message and support code that a screen
 * shows. `getLoginFailureDetails` goes through three stages and stops at the first that has a
 * result: a clear refusal by the server is worded at once, an error that may come from the network
 * starts the connectivity probes, and what is left is judged by the error alone. The small checks
 * above it sort errors by reason, status code and message text; no state is kept between calls.
 */
import { isMembershipLossReason } from '@/lib/access/device-access';
import { API_ERROR_REASON, ApiError, refusedWith } from '@/lib/api/api-error';
import { LOGIN_SUPPORT_CODE, type LoginSupportCode } from '@/lib/session/login-support-code';
import { withUnsentWork } from './unsent-here';

/** What a sign-in screen shows about a sign-in that failed. */
export interface LoginFailureDetails {
  title: string;
  /** Ends with the support code. */
  message: string;
  /** True only for a wrong phone number or passcode. */
  isCredentialIssue: boolean;
  supportCode: LoginSupportCode;
  /** The probes' measurements in one line, for staff to read out. */
  supportDetailsLine: string | null;
}

const NO_ANSWER_REASONS: readonly (string | undefined)[] = [
  API_ERROR_REASON.SERVER_UNREACHABLE,
  API_ERROR_REASON.NETWORK_TIMEOUT,
  API_ERROR_REASON.DEVICE_OFFLINE,
];

/**
 * Lower case, so the patterns below must be written in lower case too. Anything that isn't an
 * `Error` gives an empty text and matches none of them.
 */
const messageOf = (error: unknown) => (error instanceof Error ? error.message.toLowerCase() : '');

const isTransportMessage = (error: unknown) => /failed to fetch|network request failed/.test(messageOf(error));

/**
 * The exact text matters: this is how Chromium's `fetch` reports a failed request. A `TypeError`
 * from a bug in the code has another message and isn't taken for a network fault.
 */
const isRawFetchFailure = (error: unknown) => error instanceof TypeError && error.message === 'Failed to fetch';

const isTimeoutMessage = (error: unknown) => /timed out|timeout/.test(messageOf(error));

/** True when the server gave no answer of its own. */
export function isServerUnreachableError(error: unknown): boolean {
  // Narrower than the check for probing: a plain error saying "Network request failed" is probed,
  // but doesn't count as unreachable here.
  if (!(error instanceof ApiError)) return isRawFetchFailure(error);
  return (
    NO_ANSWER_REASONS.includes(error.reason) ||
    [502, 503, 504].includes(error.statusCode ?? 0) ||
    isTransportMessage(error)
  );
}

/**
 * An error without a status code had no answer at all, so it is not a page either.
 */
export const isNetworksOwnPage = ({ statusCode, payload }: ApiError) => statusCode !== undefined && !payload;

/** True when the network may be at fault, so that probing it is worth the wait. */
function needsLoginConnectivityProbe(error: unknown): boolean {
  if (isTimeoutMessage(error) || messageOf(error).includes('network request failed')) return true;
  if (!(error instanceof ApiError)) return isRawFetchFailure(error);
  // Any status from 500 up is worth a probe, while `isServerUnreachableError` takes only 502, 503
  // and 504: a plain 500 is an answer of the server's own.
  return (
    isNetworksOwnPage(error) ||
    NO_ANSWER_REASONS.includes(error.reason) ||
    (error.statusCode ?? 0) >= 500 ||
    isTransportMessage(error)
  );
}

/** Never fails: a failed probe leaves the decision to the error itself. */
export async function getLoginFailureDetails(error: unknown): Promise<LoginFailureDetails> {
  // The order saves time: a wrong passcode is reported without waiting for probes. The last stage
  // has a result for every error, so the chain can't end in null.
  return (await refusedSignIn(error)) ?? (await probedFailure(error)) ?? unreachedSignIn(error);
}

async function refusedSignIn(error: unknown): Promise<LoginFailureDetails | null> {
  if (!refusedWith(error, 401, 403, 429)) return null;
  switch (error.statusCode) {
    case 401:
      return {
        ...details(
          'Sign-In Failed',
          'We could not sign you in with those details. Please check your mobile number and passcode and try again.',
          LOGIN_SUPPORT_CODE.BAD_PASSCODE,
        ),
        isCredentialIssue: true,
      };
    case 403: {
      // Only a lost membership gets the addition about unsent work; otherwise the message passes
      // through unchanged, and `await` takes either form.
      const explain = isMembershipLossReason(error.reason) ? withUnsentWork : (message: string) => message;
      if (error.reason === 'suspended')
        return details(
          'Access Suspended',
          await explain('Your access to this store is suspended. Only its owner or a manager can give it back.'),
          LOGIN_SUPPORT_CODE.NO_ACCESS,
        );
      return details(
        'Sign-In Failed',
        await explain('Your account may not have access right now. Please contact your store owner.'),
        LOGIN_SUPPORT_CODE.NO_ACCESS,
      );
    }
    case 429: {
      // The client's own cooldown text speaks of requests; the person only knows that they tried too often.
      const own = error.message.trim() !== '' && !error.message.includes('cooldown') ? error.message : null;
      return details(
        'Too Many Attempts',
        own ?? 'Too many failed attempts. Please try again in 15 minutes, or use Forgot passcode.',
        LOGIN_SUPPORT_CODE.TOO_MANY_TRIES,
      );
    }
    default:
      return null;
  }
}

async function probedFailure(error: unknown): Promise<LoginFailureDetails | null> {
  if (!needsLoginConnectivityProbe(error)) return null;
  try {
    // Loaded only when a probe is needed. The import stands inside the `try`, so a module that
    // fails to load is treated like a failed probe.
    const { runLoginConnectivityProbes } = await import('@/lib/session/login-connectivity');
    const report = await runLoginConnectivityProbes();
    // The later fields must follow the spread: `details` ends the message with the bare code and
    // leaves the details line null, and both are replaced here.
    return {
      ...details(report.userTitle, report.userMessage, report.supportCode),
      message: withSupport(report.userMessage, report.supportDetailsLine),
      supportDetailsLine: report.supportDetailsLine,
    };
  } catch (failure) {
    console.warn('[ApiClient] Connectivity probe failed:', failure);
    return null;
  }
}

function unreachedSignIn(error: unknown): LoginFailureDetails {
  const isTimeout = error instanceof ApiError && error.reason === API_ERROR_REASON.NETWORK_TIMEOUT;
  // A time-out also counts as unreachable, so `isTimeout` has to be excluded below; otherwise a
  // slow connection would be blamed on the service.
  const isServerDown = isServerUnreachableError(error) || (error instanceof ApiError && (error.statusCode ?? 0) >= 500);
  if (!isTimeout && isServerDown) {
    return details(
      'Sign-In Service Unavailable',
      "Your internet looks fine, but our sign-in service isn't responding right now. This is not a passcode problem — please try again in a few minutes.",
      LOGIN_SUPPORT_CODE.SERVICE_DOWN,
    );
  }
  // Catches plain errors that only mention a time-out. A 504 with "timeout" in its text has
  // already left as a service problem.
  if (isTimeout || isTimeoutMessage(error)) {
    return details(
      'Connection Too Slow',
      'Sign-in is taking too long. Check your connection and try again.',
      LOGIN_SUPPORT_CODE.SLOW_CONNECTION,
    );
  }
  // Left for errors that point to neither, such as a 422 with a JSON body and no telling words in
  // its message.
  return details(
    'Sign-In Unavailable',
    'We could not complete sign-in online right now. Please try again in a moment.',
    LOGIN_SUPPORT_CODE.SIGN_IN_UNAVAILABLE,
  );
}

/**
 * Blames no credentials by default; the 401 case overrides that flag after spreading the result.
 */
const details = (title: string, message: string, supportCode: LoginSupportCode): LoginFailureDetails => ({
  title,
  message: withSupport(message, supportCode),
  isCredentialIssue: false,
  supportCode,
  supportDetailsLine: null,
});

/** The details line begins with the code, so a message shows the one or the other. */
const withSupport = (message: string, support: string) => `${message}\n\nSupport code: ${support}`;
