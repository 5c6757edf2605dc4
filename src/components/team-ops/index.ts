export { useTeamOpsListStyles } from './list-styles';
export { NeedsDeskRight } from './NeedsDeskRight';
export { OwnerChipStrip } from './OwnerChipStrip';
export { type TeamOpsColumn, TeamOpsList } from './TeamOpsList';
export { TeamOpsScreenLayout } from './TeamOpsScreenLayout';
export { TeamOpsSection } from './TeamOpsSection';
export { type TeamOpsTab, TeamOpsTabs } from './TeamOpsTabs';
export { TeamOpsTitle } from './TeamOpsTitle';
