/*
 * Forwards to the country page in the `(auth)` group, showing no form itself.
 */
import { Redirect } from 'expo-router';

export default function SignupRedirect() {
  return <Redirect href="/(auth)/country" />;
}
