import { useEffect } from 'react';
import { navigateToUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { CentredSpinner } from './CentredSpinner';

/** Leads somebody who isn't signed in to the passcode, or on a new device to the welcome. */
export function UnauthenticatedLandingRedirect() {
  useEffect(() => {
    void navigateToUnauthenticatedLanding();
  }, []);
  return <CentredSpinner />;
}
