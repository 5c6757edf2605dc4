/*
 * Shows a server reading as its data, as a spinner while there is none yet, or as a failure with a
 * button to try again.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import type { ServerData } from '@/components/data/use-server-data';
import { Button } from '@/components/kit';
import { SignupError, SignupStack } from '@/components/signup';
import { useThemeColor } from '@/theme/theme-store';

interface FetchedProps<T> {
  reading: ServerData<T>;
  failure: string;
  children: (data: T) => ReactNode;
}

/** A part of a card that waits for the server. The rest of the step stays as it is meanwhile. */
export function Fetched<T>({ reading, failure, children }: FetchedProps<T>) {
  const colors = useThemeColor();
  // Data goes first, whatever the status, so content stays on screen during a reload. Only
  // undefined counts as missing: null, 0 or an empty list reach children.
  if (reading.data !== undefined) return children(reading.data);
  if (reading.status === 'loading')
    return <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} style={styles.waiting} />;
  return (
    <SignupStack gap={8}>
      <SignupError>{failure}</SignupError>
      <Button variant="secondary" title="Try again" loading={reading.isRefreshing} onPress={reading.retry} />
    </SignupStack>
  );
}

const styles = StyleSheet.create({ waiting: { height: 120 } });
