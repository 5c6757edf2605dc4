/*
 * Sends two routes on to the benefits pages, with the store of the open scope filled in.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useOpenScope } from './frame/scope';
import { partnerHref } from './PartnerRow';

export function PartnerBenefitCardsRedirect() {
  const { storeId } = useOpenScope();
  return <Redirect href={{ pathname: '/partners/benefits', params: { storeId } }} />;
}

export function PartnerBenefitCardRedirect() {
  const { storeId } = useOpenScope();
  const { id } = useLocalSearchParams();
  // A missing id becomes empty text, not the word "undefined".
  return <Redirect href={partnerHref(storeId, String(id ?? ''), 'benefits')} />;
}
