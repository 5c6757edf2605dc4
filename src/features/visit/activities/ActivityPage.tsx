import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Overlay } from '@/components/overlays/Overlay';
import { useNetworkStatus } from '@/components/status/use-network-status';
import type { AgentVisit } from '@/lib/field/visit';
import { useThemeColor } from '@/theme/theme-store';
import { FeedbackForm } from './FeedbackForm';
import { MerchandisingForm } from './MerchandisingForm';
import type { ActivityFormProps } from './parts';
import { StockCountForm } from './StockCountForm';

const FORMS = { merchandising: MerchandisingForm, stock_count: StockCountForm, feedback: FeedbackForm };

interface ActivityPageProps {
  type: keyof typeof FORMS;
  visit: AgentVisit;
  onClose(): void;
}

/** Over the stop hub, which keeps its place. */
export function ActivityPage({ type, visit, onClose }: ActivityPageProps) {
  const colors = useThemeColor();
  const { isOnline: online } = useNetworkStatus();
  const form: ActivityFormProps = {
    storeId: visit.store_id,
    visitId: visit.id,
    agentUserId: visit.agent_user_id,
    online,
    onClose,
  };
  const Form = FORMS[type];
  return (
    <Overlay onDismiss={onClose} label="Visit activity">
      <AppSafeAreaView
        edges={['top', 'left', 'right']}
        style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}
      >
        <View style={styles.page}>
          <Form {...form} />
        </View>
      </AppSafeAreaView>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { flex: 1, width: '100%', maxWidth: 720, alignSelf: 'center' },
});
