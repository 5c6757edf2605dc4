import type { FiscalMode } from './mode';

export type FiscalServerTarget = 'cloud' | 'onsite';

export interface FiscalTestResult {
  ok?: boolean;
  status?: string;
  message?: string | null;
  simulated?: boolean;
}

/** An outlet's e-VAT set-up on the server. The key itself never comes back. */
export interface FiscalCredentials {
  store_id: string;
  mode?: FiscalMode | null;
  enabled: boolean;
  tin?: string | null;
  branch?: string | null;
  has_key: boolean;
  server_target?: FiscalServerTarget;
  base_url?: string | null;
  legal_name?: string | null;
  last_test_at?: string | null;
  last_test_result?: FiscalTestResult | null;
  last_stamped_at?: string | null;
  last_stamped_mode?: string | null;
}

export interface FiscalCredentialsUpdate {
  enabled: boolean;
  mode: FiscalMode;
  tin?: string;
  branch?: string;
  legal_name?: string;
  server_target?: FiscalServerTarget;
  base_url?: string | null;
  /** The person knows that documents still wait for their stamp. */
  confirm_disable?: boolean;
  security_key?: string;
}
