import { Redirect } from 'expo-router';
import { TILL_HOME_HREF } from '@/lib/landing/routes';

/** The tab opens the side drawer; there is no screen behind it. */
export default function DrawerPlaceholderScreen() {
  return <Redirect href={TILL_HOME_HREF} />;
}
