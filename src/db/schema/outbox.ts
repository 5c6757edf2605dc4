import { PUSH_SELECTION_INDEXES } from '../push-selection';

/** What the device still owes the server, what it could not take in, and its own small notes. */
export const OUTBOX_SCHEMA = `
CREATE TABLE IF NOT EXISTS app_state (
  key TEXT PRIMARY KEY,
  value TEXT
);

CREATE TABLE IF NOT EXISTS applied_repairs (
  id TEXT PRIMARY KEY
);

CREATE TABLE IF NOT EXISTS sync_queue (
  id TEXT PRIMARY KEY,
  entity_type TEXT NOT NULL,
  entity_id TEXT NOT NULL,
  operation TEXT NOT NULL,
  client_timestamp TEXT,
  server_timestamp TEXT,
  sync_status TEXT NOT NULL DEFAULT 'pending',
  conflict_resolution TEXT,
  retry_count INTEGER NOT NULL DEFAULT 0,
  last_error TEXT,
  last_server_version INTEGER,
  last_conflict_at TEXT,
  retry_policy_reason TEXT,
  created_at TEXT,
  synced_at TEXT,
  processing_started_at TEXT,
  created_by_user_id TEXT,
  push_attempts INTEGER DEFAULT 0,
  outbox_author_token TEXT,
  payload TEXT
);
CREATE INDEX IF NOT EXISTS idx_sync_queue_send_order ON sync_queue(created_at, id) WHERE sync_status IN ('pending', 'failed');
CREATE INDEX IF NOT EXISTS idx_sync_queue_purge ON sync_queue(synced_at) WHERE sync_status = 'synced';
CREATE INDEX IF NOT EXISTS idx_sync_queue_reason ON sync_queue(retry_policy_reason, sync_status);
CREATE INDEX IF NOT EXISTS idx_sync_queue_processing ON sync_queue(processing_started_at) WHERE sync_status = 'processing';
CREATE INDEX IF NOT EXISTS idx_sync_queue_failed ON sync_queue(retry_policy_reason) WHERE sync_status = 'failed';
CREATE INDEX IF NOT EXISTS idx_sync_queue_exhausted ON sync_queue(sync_status) WHERE push_attempts >= 6;
CREATE INDEX IF NOT EXISTS idx_sync_queue_entity ON sync_queue(entity_type, entity_id, sync_status);
CREATE INDEX IF NOT EXISTS idx_sync_queue_entity_id ON sync_queue(entity_id, created_at);
${PUSH_SELECTION_INDEXES}

CREATE TABLE IF NOT EXISTS sync_metadata (
  id TEXT PRIMARY KEY,
  entity_type TEXT,
  entity_id TEXT,
  version INTEGER DEFAULT 1,
  checksum TEXT,
  last_modified_at TEXT,
  last_modified_by TEXT
);
CREATE INDEX IF NOT EXISTS idx_sync_metadata_entity ON sync_metadata(entity_type, entity_id);

CREATE TABLE IF NOT EXISTS sync_dead_letters (
  id TEXT PRIMARY KEY,
  table_name TEXT NOT NULL DEFAULT 'unknown',
  operation TEXT NOT NULL DEFAULT 'unknown',
  payload TEXT,
  error_message TEXT,
  replay_count INTEGER DEFAULT 0,
  support_reported_at TEXT,
  created_at TEXT DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now'))
);
CREATE INDEX IF NOT EXISTS idx_sync_dead_letters_replay ON sync_dead_letters(replay_count, created_at);

CREATE TABLE IF NOT EXISTS audit_logs (
  id TEXT PRIMARY KEY,
  entity_type TEXT,
  entity_id TEXT,
  action TEXT,
  user_id TEXT,
  store_id TEXT,
  old_values TEXT,
  new_values TEXT,
  created_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_audit_logs_created_at ON audit_logs(created_at, id);

CREATE TABLE IF NOT EXISTS notification_history (
  id TEXT PRIMARY KEY,
  type TEXT NOT NULL,
  title TEXT NOT NULL,
  body TEXT,
  data TEXT,
  action TEXT NOT NULL DEFAULT 'received',
  action_at TEXT NOT NULL,
  received_at TEXT NOT NULL,
  store_id TEXT,
  store_name TEXT,
  user_id TEXT,
  created_at TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP
);
CREATE INDEX IF NOT EXISTS idx_notification_history_received_at ON notification_history(received_at);
`;
