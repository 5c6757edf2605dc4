/** Customers, the organisations they belong to, and what they owe or have paid. */
export const CUSTOMERS_SCHEMA = `
CREATE TABLE IF NOT EXISTS customers (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  name TEXT,
  email TEXT,
  phone TEXT,
  address TEXT,
  town TEXT,
  total_purchases_cents INTEGER DEFAULT 0,
  credit_balance_cents INTEGER DEFAULT 0,
  total_visits INTEGER DEFAULT 0,
  last_purchase_at TEXT,
  notes TEXT,
  is_default INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  latitude REAL,
  longitude REAL,
  party_type TEXT,
  institution_id TEXT,
  employer_institution_id TEXT,
  department_id TEXT,
  created_by TEXT,
  primary_owner_id TEXT,
  profile_id TEXT,
  is_demo INTEGER DEFAULT 0,
  version INTEGER,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_customers_store_directory ON customers(store_id, is_active, is_default DESC, name);
CREATE INDEX IF NOT EXISTS idx_customers_profile ON customers(profile_id) WHERE profile_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_customers_owner ON customers(primary_owner_id) WHERE primary_owner_id IS NOT NULL;

CREATE TABLE IF NOT EXISTS customer_profiles (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  kind TEXT,
  phone_key TEXT,
  display_name TEXT,
  business_type TEXT,
  credit_limit_cents INTEGER,
  payment_terms_days INTEGER,
  version INTEGER,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_customer_profiles_phone ON customer_profiles(merchant_id, phone_key, kind);

CREATE TABLE IF NOT EXISTS customer_profile_contacts (
  id TEXT PRIMARY KEY,
  business_profile_id TEXT,
  person_profile_id TEXT,
  role TEXT,
  contact_name TEXT,
  version INTEGER,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_customer_profile_contacts_business ON customer_profile_contacts(business_profile_id);
CREATE INDEX IF NOT EXISTS idx_customer_profile_contacts_person ON customer_profile_contacts(person_profile_id);

CREATE TABLE IF NOT EXISTS customer_service_covers (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  customer_id TEXT,
  rep_user_id TEXT,
  starts_at TEXT,
  ends_at TEXT,
  reason TEXT,
  created_by TEXT,
  version INTEGER DEFAULT 1,
  synced INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_customer_service_covers_customer ON customer_service_covers(customer_id, starts_at);
CREATE INDEX IF NOT EXISTS idx_customer_service_covers_rep ON customer_service_covers(store_id, rep_user_id);

CREATE TABLE IF NOT EXISTS institutions (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  outlet_store_id TEXT,
  store_id TEXT,
  name TEXT,
  is_branch INTEGER DEFAULT 0,
  status TEXT,
  minimum_order_cents INTEGER DEFAULT 0,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS institution_outlet_terms (
  id TEXT PRIMARY KEY,
  institution_id TEXT,
  store_id TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS departments (
  id TEXT PRIMARY KEY,
  institution_id TEXT,
  store_id TEXT,
  name TEXT,
  assigned_dates TEXT DEFAULT '[]',
  sms_slot_1 TEXT,
  sms_slot_2 TEXT,
  sms_slot_3 TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_departments_institution ON departments(institution_id);

CREATE TABLE IF NOT EXISTS credit_transactions (
  id TEXT PRIMARY KEY,
  customer_id TEXT,
  store_id TEXT,
  transaction_id TEXT,
  amount_cents INTEGER DEFAULT 0,
  type TEXT DEFAULT 'payment',
  notes TEXT,
  recorded_by TEXT,
  visit_id TEXT,
  cheque_details TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_credit_transactions_customer ON credit_transactions(customer_id, created_at, id);
CREATE INDEX IF NOT EXISTS idx_credit_transactions_sale ON credit_transactions(transaction_id) WHERE transaction_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_credit_transactions_store_type ON credit_transactions(store_id, type, created_at);
CREATE INDEX IF NOT EXISTS idx_credit_transactions_cheques ON credit_transactions(LOWER(store_id)) WHERE type = 'cheque';
CREATE INDEX IF NOT EXISTS idx_credit_transactions_visit ON credit_transactions(visit_id) WHERE visit_id IS NOT NULL;

CREATE TABLE IF NOT EXISTS payment_allocations (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  customer_id TEXT,
  credit_transaction_id TEXT,
  sale_id TEXT,
  amount_cents INTEGER DEFAULT 0,
  status TEXT DEFAULT 'applied',
  recorded_by TEXT,
  server_note TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_payment_allocations_payment ON payment_allocations(credit_transaction_id);
CREATE INDEX IF NOT EXISTS idx_payment_allocations_sale ON payment_allocations(sale_id, created_at);

CREATE TABLE IF NOT EXISTS payment_balance_allocations (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  customer_id TEXT,
  credit_transaction_id TEXT,
  amount_cents INTEGER DEFAULT 0,
  status TEXT DEFAULT 'applied',
  recorded_by TEXT,
  server_note TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_payment_balance_allocations_payment ON payment_balance_allocations(credit_transaction_id);

CREATE TABLE IF NOT EXISTS use_credit_allocations (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  customer_id TEXT,
  sale_id TEXT,
  amount_cents INTEGER DEFAULT 0,
  idempotency_key TEXT,
  status TEXT DEFAULT 'applied',
  recorded_by TEXT,
  server_note TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_use_credit_allocations_sale ON use_credit_allocations(sale_id);
CREATE INDEX IF NOT EXISTS idx_use_credit_allocations_customer ON use_credit_allocations(customer_id);
CREATE INDEX IF NOT EXISTS idx_use_credit_allocations_key ON use_credit_allocations(idempotency_key, sale_id);
`;
