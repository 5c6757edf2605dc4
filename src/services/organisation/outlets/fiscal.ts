/*
 * Sends an outlet's tax form to the server as fiscal credentials. A refusal because of pending
 * documents comes back as an error type of its own, so that a caller can ask the person and call
 * again with `confirmDisable`. Other failures are thrown on as they came.
 */
import type { FiscalCredentialsUpdate } from '@/lib/fiscal/credentials';
import type { OutletForm } from '@/lib/organisation/outlet-form';
import { fiscalApiError, putFiscalCredentials } from '@/services/printing/fiscal';

/** e-VAT can't simply go off while documents wait for their stamp. */
export class FiscalPendingDisableError extends Error {
  override name = 'FiscalPendingDisableError';
  readonly code = 'FISCAL_PENDING_EVENTS';

  constructor(
    message: string,
    readonly pending?: number,
  ) {
    super(message);
  }
}

function fiscalUpdateFrom(form: OutletForm, confirmDisable: boolean): FiscalCredentialsUpdate {
  // An empty key is left out of the body below, so a blank field sends none, and simulator mode
  // sends none even when one was typed.
  const key = form.fiscalMode === 'simulator' ? '' : form.fiscalKey.trim();
  const isOnsite = form.fiscalServerTarget === 'onsite';
  return {
    enabled: form.taxIncluded,
    mode: form.fiscalMode,
    tin: form.fiscalTin.trim() || undefined,
    branch: form.fiscalBranch.trim() || undefined,
    legal_name: form.fiscalLegalName.trim(),
    server_target: isOnsite ? 'onsite' : 'cloud',
    base_url: isOnsite ? form.fiscalBaseUrl.trim() : null,
    ...(confirmDisable && { confirm_disable: true }),
    ...(key && { security_key: key }),
  };
}

/** Gives whether the server now holds a security key. */
export async function persistGhanaFiscalCredentials(
  storeId: string,
  form: OutletForm,
  confirmDisable = false,
): Promise<boolean> {
  try {
    return Boolean((await putFiscalCredentials(storeId, fiscalUpdateFrom(form, confirmDisable))).has_key);
  } catch (error) {
    // `pending` may be missing, so a message can't count on a number of documents.
    const { code, message, pending } = fiscalApiError(error);
    throw code === 'FISCAL_PENDING_EVENTS' ? new FiscalPendingDisableError(message, pending) : error;
  }
}
