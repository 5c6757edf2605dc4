export { FieldOwnReportsPanel as default } from '@/features/reports/field/FieldOwnReportsPanel';
