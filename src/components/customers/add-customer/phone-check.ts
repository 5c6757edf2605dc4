/*
 * Looks up who has the draft's number and answers whether the customer can be added, and under
 * which profile. A call takes a snapshot of the draft and waits for its turn; lookUp then asks the
 * customer service, check writes matches or an error into the draft, and offerProfile asks the
 * person where a profile is known. A yes or no is remembered between calls, so the same question
 * isn't repeated needlessly.
 */
import type { StoreApi } from 'zustand';
import { confirm } from '@/components/overlays/alerts';
import {
  type AddCustomerProfileDecision,
  decideAddCustomerProfilePrompt,
  isNationalNumberReadyForProfileLookup,
  SAME_OUTLET_PHONE_MESSAGE,
} from '@/lib/customers/add-customer';
import { customerService } from '@/services/customers';
import { type Draft, phoneOf } from './draft';

type Mode = 'change' | 'save';
type Prompt = Extract<AddCustomerProfileDecision, { action: 'prompt' }>;

/** "ready" names the profile of another outlet's customer that the new one is to share. */
export type PhoneVerdict = { kind: 'ready'; profileId: string | null } | { kind: 'duplicate' | 'stop' };

/**
 * Stands for an overtaken check, a refusal and a name that was just filled in. None of these sets
 * an error.
 */
const STOP: PhoneVerdict = { kind: 'stop' };
/**
 * Also the answer when nothing was looked up, as for an institution or a number that isn't ready
 * yet.
 */
const UNKNOWN: PhoneVerdict = { kind: 'ready', profileId: null };

/** Asks who has the draft's number. Checks run one after the other, and one that the typing has overtaken counts for nothing. */
export function createPhoneCheck(draft: StoreApi<Draft>, storeId: string, isOpen: () => boolean) {
  let chain: Promise<unknown> = Promise.resolve();
  let accepted: Prompt | null = null;
  let declinedKey: string | null = null;

  async function lookUp(asked: Draft) {
    const { e164, nationalNumber } = phoneOf(asked);
    if (asked.partyType === 'institution' || !e164) return null;
    if (!isNationalNumberReadyForProfileLookup(nationalNumber, await customerService.storeCountryCode(storeId)))
      return null;
    const phoneMatches = await customerService.findOutletPhoneLabels(storeId, e164);
    const known = await customerService.findPersonProfileForOutlet(storeId, e164);
    const cardKind = asked.partyType;
    // A business is checked against its own card kind; for a person the answer came with the
    // profile.
    const sameOutletPhoneDuplicate =
      cardKind === 'business'
        ? await customerService.checkDuplicatePhone(storeId, e164, null, cardKind)
        : known.sameOutletPhoneDuplicate;
    const decision = decideAddCustomerProfilePrompt({
      ...known,
      partyType: 'person',
      cardKind,
      sameOutletPhoneDuplicate,
    });
    return { phoneMatches, decision };
  }

  async function offerProfile(prompt: Prompt, mode: Mode, isCurrent: () => boolean): Promise<PhoneVerdict> {
    const linked: PhoneVerdict = { kind: 'ready', profileId: prompt.profileId };
    // A yes holds while both number and profile are the same, so saving after it doesn't ask
    // twice.
    if (accepted?.phoneKey === prompt.phoneKey && accepted.profileId === prompt.profileId) return linked;
    // After a no, further changes don't ask about this number again, but a save does.
    if (mode === 'change' && declinedKey === prompt.phoneKey) return STOP;
    const agrees = await confirm('Known customer', prompt.message, { confirmText: 'Add here', cancelText: 'No' });
    // The form may have closed or the number changed behind the dialog; such an answer isn't
    // remembered.
    if (!isCurrent()) return STOP;
    accepted = agrees ? prompt : null;
    declinedKey = agrees ? null : prompt.phoneKey;
    if (!agrees) return STOP;
    // With "Ama" typed and "Ama B" on the profile, the field becomes "Ama B" and this call stops.
    // The next one finds the accepted prompt and is ready at once.
    const typedName = draft.getState().name.trim();
    const name = prompt.displayName.trim() || typedName;
    draft.setState({ name });
    // Nobody is saved under a name that the person hasn't seen.
    return name === typedName ? linked : STOP;
  }

  async function check(asked: Draft, mode: Mode): Promise<PhoneVerdict> {
    // Only the number and the party type overtake a check; typing a name or a town doesn't.
    const isCurrent = () => {
      const now = draft.getState();
      return isOpen() && now.phoneText === asked.phoneText && now.partyType === asked.partyType;
    };
    if (!isCurrent()) return STOP;
    const { phoneMatches = [], decision } = (await lookUp(asked)) ?? {};
    if (!isCurrent()) return STOP;
    draft.setState({ phoneMatches });
    if (decision?.action === 'prompt') return offerProfile(decision, mode, isCurrent);
    const isDuplicate = decision?.action === 'duplicate';
    // A change that meets no prompt keeps the earlier yes, so deleting a digit and typing it again
    // doesn't bring the question back.
    if (isDuplicate || mode === 'save') accepted = null;
    if (!isDuplicate) return UNKNOWN;
    draft.setState({ phoneError: SAME_OUTLET_PHONE_MESSAGE });
    return { kind: 'duplicate' };
  }

  return (mode: Mode): Promise<PhoneVerdict> => {
    // Taken now and not when its turn comes, or the check couldn't tell that the typing has moved
    // on.
    const asked = draft.getState();
    const verdict = chain.then(() => check(asked, mode));
    // The caller still gets a failure through the verdict; the chain swallows it so that later
    // checks run.
    chain = verdict.catch(() => null);
    return verdict;
  };
}
