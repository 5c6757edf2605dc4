/*
 * Sends whoever opens this address to the control centre's home.
 */
import { Redirect } from 'expo-router';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';

export default function MerchantHomeRedirect() {
  return <Redirect href={CONTROL_CENTRE_HOME_HREF} />;
}
