import { filledText, readRecord } from '@/lib/values/server-row';
import { isGhanaOutletForm } from './outlet-country';

export const GHANA_LEGAL_NAME_MAX = 200;
const SERVER_ADDRESS_MAX = 2048;

/** The e-VAT fields of an outlet's settings form. */
export interface GhanaEvatForm {
  countryCode?: string | null;
  code?: string | null;
  currencyCode?: string | null;
  /** "Collect taxes", which in Ghana also switches stamping on. */
  taxIncluded: boolean;
  fiscalMode: 'simulator' | 'sandbox' | 'live';
  fiscalKey: string;
  /** The server holds a key already. */
  fiscalHasKey: boolean;
  fiscalTin: string;
  fiscalBranch: string;
  fiscalLegalName: string;
  fiscalServerTarget: 'cloud' | 'onsite';
  fiscalBaseUrl: string;
}

/** What is wrong with the address, or null. */
export function validateFiscalServerUrl(address: string | null | undefined): string | null {
  const text = address?.trim() ?? '';
  if (!text) return 'Enter the on-site server address (http:// or https://).';
  const host = /^https?:\/\/([^/?#]*)/i.exec(text)?.[1];
  if (host === undefined) return 'Server address must start with http:// or https://.';
  if (host.includes('@')) return 'Do not put a user name or password in the server address.';
  if (!host.replace(/:\d*$/, '') || /\s/.test(text)) return 'Server address needs a valid host name or IP.';
  return text.length > SERVER_ADDRESS_MAX ? 'Server address is too long.' : null;
}

export function validateGhanaEvatForm(form: GhanaEvatForm): string | null {
  if (!isGhanaOutletForm(form)) return null;
  if (form.fiscalLegalName.trim().length > GHANA_LEGAL_NAME_MAX) {
    return `GRA-registered business name must be ${GHANA_LEGAL_NAME_MAX} characters or fewer.`;
  }
  // The simulator has no server, so its form asks for none.
  if (form.fiscalMode === 'simulator') return null;
  const wrongAddress = form.fiscalServerTarget === 'onsite' && validateFiscalServerUrl(form.fiscalBaseUrl);
  if (wrongAddress) return wrongAddress;
  if (!form.taxIncluded) return null;
  const hasCredentials =
    (form.fiscalKey.trim() || form.fiscalHasKey) && form.fiscalTin.trim() && form.fiscalBranch.trim();
  return hasCredentials ? null : 'Sandbox and live need a security key, TIN, and branch.';
}

const TEST_STATUSES = ['ok', 'failed', 'not_verified'] as const;

export interface GhanaEvatStatus {
  lastTestAt: string | null;
  lastTestOk: boolean | null;
  lastTestStatus: (typeof TEST_STATUSES)[number] | null;
  lastTestMessage: string | null;
  lastTestSimulated: boolean;
  lastStampedAt: string | null;
  lastStampedMode: string | null;
}

export function ghanaEvatStatusFromCredentials(credentials: unknown): GhanaEvatStatus | null {
  const record = readRecord(credentials);
  const test = readRecord(record?.last_test_result);
  return (
    record && {
      lastTestAt: filledText(record.last_test_at),
      lastTestOk: test && test.ok === true,
      lastTestStatus: TEST_STATUSES.find((status) => status === test?.status) ?? null,
      lastTestMessage: filledText(test?.message),
      lastTestSimulated: test?.simulated === true,
      lastStampedAt: filledText(record.last_stamped_at),
      lastStampedMode: filledText(record.last_stamped_mode),
    }
  );
}
