import { ActivityIndicator } from 'react-native';
import { EmptyState } from '@/components/kit';
import { demoHub } from '@/components/organisation/form';

interface ReadingOutletProps {
  failure: string | null;
  onRetry: () => void;
}

/** Stands below the page's head until the outlet is read. The head stays as it is: drawn anew, it would lose a tap. */
export const ReadingOutlet = ({ failure, onRetry }: ReadingOutletProps) =>
  failure ? (
    <EmptyState icon="alert-circle-outline" title={failure} actionLabel="Try again" onAction={onRetry} />
  ) : (
    <ActivityIndicator color={demoHub.brand600} accessibilityLabel="Loading the outlet" />
  );
