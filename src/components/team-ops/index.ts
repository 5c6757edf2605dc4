export { type TeamOpsListStyles, useTeamOpsListStyles } from './list-styles';
export { TeamOpsScreenLayout, type TeamOpsScreenLayoutProps } from './TeamOpsScreenLayout';
export { TeamOpsSection } from './TeamOpsSection';
export { type TeamOpsTab, TeamOpsTabs } from './TeamOpsTabs';
export { TeamOpsTitle } from './TeamOpsTitle';
