/*
 * Saves an outlet and puts to the person what only they can decide. A changed catalogue is asked
 * about first. Then the save is sent, and where the service stops it with one of two known errors,
 * the answer is worked into the input and the save is sent again. This goes round until it
 * succeeds, the person backs out or another error is thrown.
 */
import { confirmCatalogChange } from '@/components/organisation/confirm-catalog-change';
import { confirm } from '@/components/overlays/alerts';
import { normalizeOutletDisplayName, type OutletConfiguration } from '@/lib/organisation/outlet-form';
import { payoutFieldsOf } from '@/lib/organisation/outlet-parts';
import { payoutNumberOnFile } from '@/lib/organisation/payout-number';
import { payoutNetworkLabel } from '@/lib/payouts/batch-words';
import { isGhanaOutletForm } from '@/lib/tax';
import {
  FiscalPendingDisableError,
  type OutletSaveInput,
  PayoutNumberChangedError,
  saveOutletConfiguration,
} from '@/services/organisation/outlets';

const PAYOUT_CHANGED = 'Payout number changed meanwhile';
/**
 * Leaves out what is missing: a number and a name without a network label read “number, name”,
 * with no empty place between.
 */
const payoutWords = (number: string | null, network: unknown, name: string | null | undefined) =>
  [number, payoutNetworkLabel(network), name].filter(Boolean).join(', ');

/** What stops a save before anything is asked or sent. */
export function outletSaveFault({ form }: OutletConfiguration, canUpdateSettings: boolean): string | null {
  // The first fault found is the one told, so a bad name hides a missing market until it is put
  // right.
  const named = normalizeOutletDisplayName(form.displayName);
  if (!named.ok) return named.error;
  if (form.storeTypeScope === 'open_market' && !form.openMarketId) return 'Select an open market for this outlet.';
  if (isGhanaOutletForm(form) && !canUpdateSettings) return 'You need settings:update to change Ghana EVAT.';
  return null;
}

/** False when the person thought better of it. */
export async function saveWithQuestions(input: OutletSaveInput): Promise<boolean> {
  const { merchantId, before, after } = input;
  const { catalogId } = after.form;
  // Asked only when another catalogue is chosen. Taking the catalogue away, or leaving it as it
  // was, goes straight to the save.
  if (catalogId && catalogId !== before.form.catalogId) {
    if (!(await confirmCatalogChange(merchantId, before.storeId, catalogId))) return false;
  }
  return saveAsking(input);
}

async function saveAsking(input: OutletSaveInput): Promise<boolean> {
  try {
    await saveOutletConfiguration(input);
    return true;
  } catch (error) {
    const answered = await answerTo(error, input);
    // Answers add up, because each round starts from the input of the last: a confirmed EVAT
    // disable is still in it when the payout question follows.
    return answered !== null && saveAsking(answered);
  }
}

/** The same save with the person's answer to what stopped it. Null when they go back to the form. */
async function answerTo(error: unknown, input: OutletSaveInput): Promise<OutletSaveInput | null> {
  if (error instanceof FiscalPendingDisableError) {
    const isSure = await confirm(
      'Pending EVAT documents',
      `${error.pending ?? 'Some'} fiscal events are still pending or failed. Disable EVAT anyway?`,
      { cancelText: 'Keep on', confirmText: 'Disable anyway', destructive: true },
    );
    return isSure ? { ...input, confirmFiscalDisable: true } : null;
  }
  // Anything else is no question for the person and goes on to the caller.
  if (!(error instanceof PayoutNumberChangedError)) throw error;
  const { before, after } = input;
  const { form } = after;
  const typed = form.payoutAccountNumber.trim();
  const theirs = payoutWords(payoutNumberOnFile(error.now), error.now.mobile_network, error.now.account_name);
  const yours = payoutWords(typed || form.payoutMasked, form.payoutNetwork, form.payoutAccountName);
  const message = `Somebody else has saved ${theirs}. Yours is ${yours}.`;
  const isSure = typed
    ? await confirm(PAYOUT_CHANGED, message, { cancelText: 'Keep theirs', confirmText: 'Use mine' })
    : await confirm(PAYOUT_CHANGED, `${message} To use that number again, type it in full.`, {
        cancelText: 'Back',
        confirmText: 'Keep theirs',
      });
  // With a number typed, “Keep theirs” still saves the rest of the form. Without one, the cancel
  // button means going back.
  if (!typed && !isSure) return null;
  // “Use mine” keeps the typed number and takes the token of the newest snapshot. Otherwise the
  // payout fields return to those of before, so the form no longer carries a payout edit.
  const payout = typed && isSure ? { payoutToken: error.now.snapshot_token ?? null } : payoutFieldsOf(before.form);
  return { ...input, after: { ...after, form: { ...form, ...payout } } };
}
