export { WorkspaceTabsLayout as default } from '@/features/shell/workspace/WorkspaceTabsLayout';
