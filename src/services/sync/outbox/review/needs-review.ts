import { LOCAL_SCHEMA_FAULT_RETRY_REASON, sqlLastErrorLooksLikeLocalSchemaFault } from '@/db/faults/schema-fault';
import { SERVER_FAULT_RETRY_REASON, sqlLastErrorLooksLikeServerFault } from '@/db/faults/server-fault';

/** True for a refusal that is neither the server's nor this database's fault. A row without error text blames nobody. */
export const BLAMELESS_ERROR_SQL = `(last_error IS NULL
  OR NOT (${sqlLastErrorLooksLikeServerFault()} OR ${sqlLastErrorLooksLikeLocalSchemaFault()}))`;

/** A row that waits for a person's choice. Used wherever such rows are counted or listed. */
export const NEEDS_REVIEW_SQL = `(sync_status = 'failed'
  AND COALESCE(retry_policy_reason, '') NOT IN ('${SERVER_FAULT_RETRY_REASON}', '${LOCAL_SCHEMA_FAULT_RETRY_REASON}')
  AND (COALESCE(retry_policy_reason, '') IN ('version_conflict', 'needs_review', 'non_retriable')
    OR COALESCE(last_error, '') LIKE '%Needs review%' OR COALESCE(last_error, '') LIKE '%another device%')
  AND ${BLAMELESS_ERROR_SQL})`;
