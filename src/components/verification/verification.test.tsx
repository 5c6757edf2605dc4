// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { hasTypedWork } from '@/stores/typed-work';
import { renderOnDevice } from '../testing';
import { BusinessVerificationPanel } from './BusinessVerificationPanel';
import type { VerificationStart } from './use-verification';

/**
 * The tax number starts as null, so a C0001 found later can have come only from the typing below.
 */
const opened: VerificationStart = {
  entityType: 'business',
  legalName: 'Old name',
  tin: null,
  kycStatus: 'not_started',
  documents: [],
};
const panel = (start: VerificationStart) => <BusinessVerificationPanel merchantId="m" start={start} />;

// The second render uses the same component with the same merchant id, so only its start data
// differs. The untouched name must follow the new data, while the edited tax number must survive
// it.
it('shows what a partner did meanwhile, and keeps what was typed', () => {
  const { rerender } = renderOnDevice(panel(opened));
  fireEvent.change(screen.getByPlaceholderText('Tax identification number'), { target: { value: 'C0001' } });
  const documents = [
    { id: 'd', doc_type: 'business_registration', status: 'pending', mime_type: null, original_filename: 'paper.jpg' },
  ];
  rerender(panel({ ...opened, legalName: 'New name', documents }));
  expect(screen.getByText('pending · paper.jpg')).toBeTruthy();
  expect(screen.getByDisplayValue('New name')).toBeTruthy();
  expect(screen.getByDisplayValue('C0001')).toBeTruthy();
  // The typed-work store must still report unsaved input after the update, not just the field
  // itself.
  expect(hasTypedWork()).toBe(true);
});
