import { useLocalSearchParams } from 'expo-router';

/** A parameter of the address: its first value when it is repeated, and undefined when it is empty. */
export function useRouteText(name: string): string | undefined {
  return [useLocalSearchParams()[name]].flat()[0] || undefined;
}
