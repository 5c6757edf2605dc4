import { useNetworkStatus } from '@/components/status/use-network-status';
import type { AgentVisit } from '@/lib/field/visit';
import { FeedbackForm } from './FeedbackForm';
import { MerchandisingForm } from './MerchandisingForm';
import { StockCountForm } from './StockCountForm';

const FORMS = { merchandising: MerchandisingForm, stock_count: StockCountForm, feedback: FeedbackForm };

interface ActivityPageProps {
  type: keyof typeof FORMS;
  visit: AgentVisit;
  onClose(): void;
}

export function ActivityPage({ type, visit, onClose }: ActivityPageProps) {
  const { isOnline: online } = useNetworkStatus();
  const Form = FORMS[type];
  return (
    <Form
      storeId={visit.store_id}
      visitId={visit.id}
      agentUserId={visit.agent_user_id}
      online={online}
      onClose={onClose}
    />
  );
}
