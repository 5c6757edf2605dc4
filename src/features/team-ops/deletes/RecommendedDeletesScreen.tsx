import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { CrmQueueRow } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState, StatusBadge } from '@/components/kit';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import {
  NeedsDeskRight,
  type TeamOpsColumn,
  TeamOpsList,
  TeamOpsScreenLayout,
  useTeamOpsListStyles,
} from '@/components/team-ops';
import { CUSTOMER_OWED_DELETE_MESSAGE, customerOwedBalanceBlocksDelete } from '@/lib/customers/customer';
import { canHardDeleteCustomer } from '@/lib/customers/owner-book';
import { messageOr } from '@/lib/values/error-message';
import { customerService } from '@/services/customers';
import {
  approveCustomerDeleteRecommendation,
  dismissCustomerDeleteRecommendation,
  listCustomerDeleteRecommendations,
} from '@/services/customers/delete-recommendations';
import { requestSync } from '@/services/local-write';
import {
  type CustomerDeleteRecommendation,
  formatRecommendedDeletesWhen,
  RECOMMENDED_DELETES_DELETE_LABEL,
  RECOMMENDED_DELETES_DISMISS_LABEL,
  RECOMMENDED_DELETES_TITLE,
  recommendedDeletesCustomerName,
  recommendedDeletesReason,
  recommendedDeletesRowSubtitle,
  recommendedDeletesSalesRepName,
  recommendedDeletesStatusBadgeTone,
} from './texts';

/** Customers whom sales reps want to be rid of. A manager decides. */
export function RecommendedDeletesScreen() {
  return (
    <NeedsDeskRight
      title={RECOMMENDED_DELETES_TITLE}
      right="customers:delete"
      allowsRole={canHardDeleteCustomer}
      refusal="Only who may delete customers decides about them."
    >
      {(storeId) => <RecommendedDeletes storeId={storeId} />}
    </NeedsDeskRight>
  );
}

const idOf = ({ id }: CustomerDeleteRecommendation) => String(id);

function RecommendedDeletes({ storeId }: { storeId: string }) {
  const wishes = useServerData(storeId, () => listCustomerDeleteRecommendations({ storeId, status: 'pending' }));
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [busyId, setBusyId] = useState<string | null>(null);

  async function decide(wish: CustomerDeleteRecommendation, done: string, decision: typeof dismiss) {
    setBusyId(idOf(wish));
    try {
      await decision({ storeId, recommendationId: idOf(wish) });
      showSuccessToast(done);
    } catch (error) {
      showErrorToast(messageOr(error, 'That did not work. Try again.'));
    }
    setBusyId(null);
    wishes.retry();
  }
  const dismiss = dismissCustomerDeleteRecommendation;
  const keep = (wish: CustomerDeleteRecommendation) =>
    decide(wish, `${recommendedDeletesCustomerName(wish)} stays`, dismiss);
  async function remove(wish: CustomerDeleteRecommendation) {
    setSelectedId(idOf(wish));
    // This device may hold a debt that the server doesn't know yet.
    const customer = await customerService.getCustomerById(String(wish.customer_id));
    if (customerOwedBalanceBlocksDelete(customer?.credit_balance_cents)) {
      return showWarningToast(CUSTOMER_OWED_DELETE_MESSAGE);
    }
    const isSure = await confirm(
      `Delete ${recommendedDeletesCustomerName(wish)}?`,
      'They leave the customer list on every device. Their past sales stay.',
      { confirmText: 'Delete customer', destructive: true },
    );
    if (!isSure) return;
    await decide(wish, 'Customer deleted', approveCustomerDeleteRecommendation);
    // The server has deleted them: this device hears of it with the next changes.
    requestSync();
  }

  const buttons = (wish: CustomerDeleteRecommendation) => (
    <View style={own.buttons}>
      <Button
        variant="secondary"
        title={RECOMMENDED_DELETES_DISMISS_LABEL}
        accessibilityLabel="Dismiss recommendation"
        disabled={busyId === idOf(wish)}
        onPress={() => keep(wish)}
      />
      <Button
        variant="danger"
        title={RECOMMENDED_DELETES_DELETE_LABEL}
        accessibilityLabel="Delete customer"
        disabled={busyId === idOf(wish)}
        loading={busyId === idOf(wish)}
        onPress={() => remove(wish)}
      />
    </View>
  );
  const columns = useColumns();
  return (
    <TeamOpsScreenLayout title={RECOMMENDED_DELETES_TITLE} scrollable={false}>
      <Loaded from={wishes} what="the recommendations">
        {(rows) => (
          <TeamOpsList
            title={rows.length === 1 ? '1 customer' : `${rows.length} customers`}
            rows={rows}
            keyOf={idOf}
            columns={columns}
            labelOf={recommendedDeletesCustomerName}
            selectedKey={selectedId}
            onRowPress={(wish) => setSelectedId(idOf(wish))}
            action={{ label: 'Decide', width: 210, render: buttons }}
            renderCard={(wish) => (
              <View>
                <CrmQueueRow
                  title={recommendedDeletesCustomerName(wish)}
                  subtitle={[recommendedDeletesRowSubtitle(wish), recommendedDeletesReason(wish)]
                    .filter(Boolean)
                    .join(' · ')}
                  subtitleWraps
                  statusLabel="Pending"
                  statusTone="warning"
                  avatarSeed={idOf(wish)}
                  selected={idOf(wish) === selectedId}
                  onPress={() => setSelectedId(idOf(wish))}
                />
                <View style={own.under}>{buttons(wish)}</View>
              </View>
            )}
            refreshing={wishes.isRefreshing}
            onRefresh={wishes.retry}
            empty={<EmptyState icon="checkmark-circle-outline" title="Nobody is recommended for delete." />}
          />
        )}
      </Loaded>
    </TeamOpsScreenLayout>
  );
}

function useColumns(): TeamOpsColumn<CustomerDeleteRecommendation>[] {
  const styles = useTeamOpsListStyles();
  const cell = (text: string, lines: number) => (
    <Text numberOfLines={lines} style={styles.tableCell}>
      {text}
    </Text>
  );
  return [
    {
      label: 'Customer',
      flex: 3,
      render: (wish) => (
        <View style={own.customer}>
          <Text numberOfLines={1} style={[styles.tableCellStrong, own.name]}>
            {recommendedDeletesCustomerName(wish)}
          </Text>
          <StatusBadge label="Pending" tone={recommendedDeletesStatusBadgeTone()} />
        </View>
      ),
    },
    { label: 'Sales Rep', flex: 1.5, render: (wish) => cell(recommendedDeletesSalesRepName(wish), 1) },
    { label: 'Reason', flex: 3, render: (wish) => cell(recommendedDeletesReason(wish), 2) },
    { label: 'When', flex: 1, render: (wish) => cell(formatRecommendedDeletesWhen(wish.created_at), 1) },
  ];
}

const own = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 8 },
  under: { paddingLeft: 66, paddingRight: 14, paddingBottom: 12 },
  customer: { flexDirection: 'row', alignItems: 'center', gap: 8, maxWidth: '100%' },
  name: { flexShrink: 1 },
});
