/*
 * Forwards this tab's address to the institutions page under `/merchant`.
 */
import { Redirect } from 'expo-router';

export default function InstitutionsRedirect() {
  return <Redirect href="/merchant/institutions" />;
}
