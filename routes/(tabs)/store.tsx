import { WorkspaceScreen } from '@/features/workspace/WorkspaceScreen';

export default function StoreRoute() {
  return <WorkspaceScreen title="Till" />;
}
