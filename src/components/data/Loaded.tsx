import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Banner } from '@/components/kit/Banner';
import { EmptyState } from '@/components/kit/EmptyState';
import { useThemeColor } from '@/theme/theme-store';
import type { ServerData } from './use-server-data';

const FROM_BEFORE = 'No connection. This is from before.';

interface LoadedProps<T> {
  from: ServerData<T>;
  /** What is being read, to stand in a sentence: "the customers". */
  what: string;
  children: (data: T) => ReactNode;
}

/**
 * Draws the data once it is there, and until then the wait, or the failure with a way on. What was read before stays, and
 * says so, when it can't be read again: somebody may be typing in it.
 */
export function Loaded<T>({ from, what, children }: LoadedProps<T>) {
  const colors = useThemeColor();
  const held = from.status === 'ready' ? { data: from.data } : from.data !== undefined ? { data: from.data } : null;
  if (held) {
    return (
      <>
        {from.error ? (
          <Banner tone="warning" style={styles.note}>
            {from.status === 'offline' ? FROM_BEFORE : `Couldn't read ${what} again. This is from before.`}
          </Banner>
        ) : null}
        {children(held.data)}
      </>
    );
  }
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
  note: { marginBottom: 12 },
  middle: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', minHeight: 96 },
});
