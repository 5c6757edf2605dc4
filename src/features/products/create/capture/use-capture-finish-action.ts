import { useState } from 'react';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { messageOr } from '@/lib/values/error-message';

const FAILED = 'Could not finish. Your saved photos remain on this device.';

/** For the button that ends the photos: a second tap is dropped, and a failure is told beside it. */
export function useCaptureFinishAction() {
  const [busy, run] = useOneAtATime();
  const [error, setError] = useState('');
  const action = (work: () => Promise<void>) =>
    run(async () => {
      setError('');
      await work().catch((failure) => setError(messageOr(failure instanceof Error ? failure : null, FAILED)));
    });
  return { busy, error, action };
}
