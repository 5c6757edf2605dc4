export { type TeamOpsListStyles, useTeamOpsListStyles } from './list-styles';
export { NeedsDeskRight } from './NeedsDeskRight';
export { OwnerChipStrip } from './OwnerChipStrip';
export { type TeamOpsColumn, TeamOpsList, type TeamOpsListProps } from './TeamOpsList';
export { TeamOpsScreenLayout, type TeamOpsScreenLayoutProps } from './TeamOpsScreenLayout';
export { TeamOpsSection } from './TeamOpsSection';
export { type TeamOpsTab, TeamOpsTabs } from './TeamOpsTabs';
export { TeamOpsTitle } from './TeamOpsTitle';
