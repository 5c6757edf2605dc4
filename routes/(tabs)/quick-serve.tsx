/*
 * Rendering this route only redirects, to the serve tab.
 */
import { Redirect } from 'expo-router';

export default function QuickServeRedirect() {
  return <Redirect href="/(tabs)/serve" />;
}
