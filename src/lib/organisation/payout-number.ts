/** The payout fields of an outlet's form. */
export interface PayoutNumberEdit {
  /** A newly typed number; empty keeps the one on file. */
  accountNumber: string;
  accountName: string;
  network: string;
  /** What was seen, from a server that tells. */
  token?: string | null;
}

/** The same fields as they were loaded, with the number on file as the server shows it. */
export interface PayoutNumberBaseline {
  accountName: string;
  network: string;
  masked: string | null;
}

/** The refusal when somebody has changed the number since it was shown. */
export const PAYOUT_NUMBER_CHANGED = 'PAYOUT_NUMBER_CHANGED';
/** What was seen where there was no number yet. */
export const NO_PAYOUT_NUMBER = 'none';

export interface PayoutProfileBody {
  /** Stands for the number that the person saw. */
  expected_token?: string;
  provider: 'mobile_money';
  account_name: string | null;
  country_code: string;
  mobile_network: string;
  account_number?: string;
}

const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

export const payoutNumberOnFile = (
  profile: { account_number?: unknown; masked_account_number?: unknown } | null | undefined,
): string | null => trimmed(profile?.account_number) ?? trimmed(profile?.masked_account_number);

/** A name or a network alone belongs to no account, so without a number there is nothing to save. */
export function shouldSavePayoutProfile(edit: PayoutNumberEdit, baseline: PayoutNumberBaseline): boolean {
  if (edit.accountNumber.trim()) return true;
  if (!baseline.masked) return false;
  return edit.network !== baseline.network || edit.accountName.trim() !== baseline.accountName.trim();
}

export function buildPayoutProfileBody(edit: PayoutNumberEdit, countryCode?: string | null): PayoutProfileBody {
  const number = edit.accountNumber.trim();
  return {
    provider: 'mobile_money',
    account_name: edit.accountName.trim() || null,
    country_code: countryCode || 'GH',
    mobile_network: edit.network,
    ...(number && { account_number: number }),
    ...(edit.token && { expected_token: edit.token }),
  };
}

export const canEditPayoutNumber = (
  who: { isBusinessOwner?: boolean; orgRole?: string | null; role?: string | null } = {},
): boolean => who.isBusinessOwner === true || who.orgRole === 'admin' || who.role?.trim().toLowerCase() === 'owner';
