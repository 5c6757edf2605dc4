/*
 * Turns the address's parameters into the starting state of the assignment workstation, inside a
 * check of the desk right that also supplies the store id. A second component redirects to the
 * same screen with mode=perm and passes the customer on.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { NeedsDeskRight } from '@/components/team-ops';
import { parseAssignmentMode, parseAssignmentView } from '@/lib/rep-books/assignment';
import { AssignmentWorkstation } from './AssignmentWorkstation';
import { ASSIGNMENT_DENIED_COPY, ASSIGNMENT_TITLE } from './texts';

export function CoverCustomersScreen() {
  const { view, mode, customerId } = useLocalSearchParams<{ view?: string; mode?: string; customerId?: string }>();
  return (
    <NeedsDeskRight title={ASSIGNMENT_TITLE} refusal={ASSIGNMENT_DENIED_COPY}>
      {(storeId) => (
        <AssignmentWorkstation
          // Opened again for another customer, it starts anew.
          key={`${storeId} ${view} ${mode} ${customerId}`}
          storeId={storeId}
          initialView={parseAssignmentView(view)}
          initialMode={parseAssignmentMode(mode)}
          initialCustomerId={typeof customerId === 'string' ? customerId : undefined}
        />
      )}
    </NeedsDeskRight>
  );
}

/** An earlier address of a transfer for good. */
export function TransferCustomerRedirect() {
  const { customerId } = useLocalSearchParams<{ customerId?: string | string[] }>();
  // A repeated parameter arrives as an array and counts as no customer, as blank text does. ' 42 '
  // is trimmed, and the address ends in mode=perm&customerId=42.
  const id = typeof customerId === 'string' ? customerId.trim() : '';
  return <Redirect href={`/store/cover-customers?mode=perm${id ? `&customerId=${encodeURIComponent(id)}` : ''}`} />;
}
