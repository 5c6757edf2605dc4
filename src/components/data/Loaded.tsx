import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { EmptyState } from '@/components/kit/EmptyState';
import { useThemeColor } from '@/theme/theme-store';
import type { ServerData } from './use-server-data';

interface LoadedProps<T> {
  from: ServerData<T>;
  /** What is being read, to stand in a sentence: "the customers". */
  what: string;
  children: (data: T) => ReactNode;
}

/** Draws the data once it is there, and until then the wait, or the failure with a way on. */
export function Loaded<T>({ from, what, children }: LoadedProps<T>) {
  const colors = useThemeColor();
  if (from.status === 'ready') return children(from.data);
  return (
    // With a key of its own: a view that goes on as the first view of the children never tells them its size.
    <View key="waiting" style={styles.middle}>
      {from.status === 'loading' ? (
        <ActivityIndicator color={colors.primary} accessibilityLabel={`Loading ${what}`} />
      ) : (
        <EmptyState
          icon={from.status === 'offline' ? 'cloud-offline-outline' : 'alert-circle-outline'}
          title={from.status === 'offline' ? `Connect to see ${what}` : `Couldn't load ${what}`}
          actionLabel="Try again"
          onAction={from.retry}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', minHeight: 96 },
});
