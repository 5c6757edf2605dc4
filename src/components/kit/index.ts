export {
  type BadgeTone,
  type ButtonVariant,
  FORM_MAX_WIDTH,
  FORM_SCREEN_DEFAULT_MAX_WIDTH,
  FORM_SCREEN_SETTINGS_MAX_WIDTH,
  FORM_SCREEN_WIDE_MAX_WIDTH,
  KIT_CONTROL_HEIGHT,
  KIT_MASTER_PANE_WIDTH,
  KIT_RADIUS,
  KIT_WIDE_BREAKPOINT,
  resolveBadgeColors,
  resolveBannerColors,
  resolveButtonColors,
} from '@/theme/kit-tokens';
export { AnchoredMenu, type AnchoredMenuItem } from './AnchoredMenu';
export { AnimatedInfield } from './AnimatedInfield';
export { Banner } from './Banner';
export { Button } from './Button';
export { Card } from './Card';
export { DataTable, type DataTableColumn } from './DataTable';
export { EmptyState } from './EmptyState';
export { FilterChip } from './FilterChip';
export { FilterBar, FilterGroup, FiltersChip, FiltersSheet } from './Filters';
export { FormScreenLayout } from './FormScreenLayout';
export { NewPasswordFields, PasswordField } from './PasswordField';
export { ResponsiveInsetCard } from './ResponsiveInsetCard';
export { Sheet } from './Sheet';
export { StatusBadge } from './StatusBadge';
export { TextField } from './TextField';
