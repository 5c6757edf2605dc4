/*
 * Has no screen of its own; it forwards to the merchant devices page.
 */
import { Redirect } from 'expo-router';

export default function DevicesTabRedirect() {
  return <Redirect href="/merchant/devices" />;
}
