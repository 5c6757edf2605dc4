/*
 * Shows the shared workspace screen, with "Home" as its fixed title.
 */
import { WorkspaceScreen } from '@/features/workspace/WorkspaceScreen';

export default function HomeRoute() {
  return <WorkspaceScreen title="Home" />;
}
