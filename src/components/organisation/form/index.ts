export { demoHub } from '@/theme/demo-hub';
export { DemoGhostButton, DemoPrimaryButton } from './buttons';
export { DemoCard, type DemoPillTone, DemoSectionHeader, DemoStatusPill } from './cards';
export { DemoControlRow, DemoInput, DemoLabel, DemoToggleRow } from './inputs';
export { DemoToastStack, useDemoToast } from './toasts';
