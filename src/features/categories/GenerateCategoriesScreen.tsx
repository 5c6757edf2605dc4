import { Redirect } from 'expo-router';

/** An older address of the shelf set-up. */
export function GenerateCategoriesScreen() {
  return <Redirect href="/categories" />;
}
