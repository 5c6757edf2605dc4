import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useChangedList } from '@/components/data/use-changed-list';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Card, StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { showToast } from '@/components/overlays/toast';
import { partnerErrorMessage } from '@/lib/customers/partners/record';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import {
  decidePartnerJoinRequest,
  listPartnerJoinRequests,
  type PartnerJoinRequest,
} from '@/services/customers/partners';
import { PartnersPage } from '../frame/PartnersPage';
import { useOpenScope } from '../frame/scope';

type Decision = 'approve' | 'reject';

export function ApprovalsScreen() {
  const { storeId, storeName, canUpdate } = useOpenScope();
  const paddingBottom = useTabBarSafePadding(32);
  // Somebody may be standing at the counter with the form just sent.
  const reading = useServerData(
    `partner-requests:${storeId}`,
    () => listPartnerJoinRequests(storeId),
    [],
    () => true,
  );
  const [requests, change] = useChangedList(reading.data);
  const [busyIds, setBusyIds] = useState<readonly string[]>([]);

  async function decide({ id, name }: PartnerJoinRequest, decision: Decision) {
    if (busyIds.includes(id)) return;
    setBusyIds((ids) => [...ids, id]);
    try {
      const decided = await decidePartnerJoinRequest(storeId, id, decision);
      change((rows) => [decided, ...rows.filter((row) => row.id !== id)]);
      showToast(decision === 'approve' ? `✓ ${name} is a member now` : `✓ Request of ${name} rejected`);
    } catch (error) {
      showToast(`✗ ${partnerErrorMessage(error, 'Could not save your decision.')}`, { duration: 'long' });
      // Somebody else may have been quicker.
      reading.retry();
    }
    setBusyIds((ids) => ids.filter((one) => one !== id));
  }

  const waiting = requests.filter(({ status }) => status === 'pending');
  const decided = requests.filter(({ status }) => status !== 'pending');
  return (
    <PartnersPage
      title="Approvals"
      subtitle={`${storeName ?? 'This outlet'} · People who opened an invitation link and wait to become members`}
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
    >
      <Loaded from={reading} what="the requests">
        {() => (
          <View style={[styles.page, { paddingBottom }]}>
            <SectionHeading>{`Waiting (${waiting.length})`}</SectionHeading>
            {waiting.length === 0 ? <Hint>Nobody waits for you.</Hint> : null}
            <View style={styles.cards}>
              {waiting.map((request) => (
                <RequestCard
                  key={request.id}
                  request={request}
                  isBusy={busyIds.includes(request.id)}
                  onDecide={canUpdate ? (decision) => void decide(request, decision) : undefined}
                />
              ))}
            </View>
            <SectionHeading>Decided lately</SectionHeading>
            {decided.length === 0 ? <Hint>Nothing was decided yet.</Hint> : null}
            <View style={styles.cards}>
              {decided.map((request) => (
                <RequestCard key={request.id} request={request} />
              ))}
            </View>
          </View>
        )}
      </Loaded>
    </PartnersPage>
  );
}

interface RequestCardProps {
  request: PartnerJoinRequest;
  isBusy?: boolean;
  onDecide?(decision: Decision): void;
}

function RequestCard({ request, isBusy = false, onDecide }: RequestCardProps) {
  const { name, phone, partner_name, invite_label, customer_name, other_partners, status } = request;
  const timezone = useStoreTimezone(useOpenScope().storeId);
  const isWaiting = status === 'pending';
  const known = customer_name ? `A customer already: ${customer_name}` : 'Becomes a new customer of this outlet';
  return (
    <Card style={styles.card}>
      <View style={styles.title}>
        <Label style={styles.name}>{name}</Label>
        {isWaiting ? null : (
          <StatusBadge
            label={status === 'approved' ? 'Approved' : 'Rejected'}
            tone={status === 'approved' ? 'success' : 'neutral'}
          />
        )}
      </View>
      <Hint>{[phone, partner_name, invite_label].filter(Boolean).join(' · ')}</Hint>
      {isWaiting ? <Hint>{known}</Hint> : null}
      {isWaiting && other_partners.length > 0 ? (
        <Hint>{`Belongs to ${other_partners.join(', ')} too, and will choose at the till.`}</Hint>
      ) : null}
      <Hint>
        {isWaiting
          ? `Asked ${formatStoreDateTime(request.created_at, timezone)}`
          : [formatStoreDateTime(request.decided_at, timezone), request.decided_by_name].filter(Boolean).join(' · ')}
      </Hint>
      {isWaiting && onDecide ? (
        <View style={styles.actions}>
          <Button
            variant="outline"
            title="Reject"
            disabled={isBusy}
            onPress={() => onDecide('reject')}
            style={styles.half}
          />
          <Button title="Approve" loading={isBusy} onPress={() => onDecide('approve')} style={styles.half} />
        </View>
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  page: { gap: 12 },
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  card: { gap: 4, flexGrow: 1, flexBasis: 300, maxWidth: 560 },
  title: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1 },
  actions: { flexDirection: 'row', gap: 12, marginTop: 8 },
  half: { flex: 1 },
});
