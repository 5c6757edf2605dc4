export { FieldLedgerScreen as default } from '@/features/team-ops/ledger/FieldLedgerScreen';
