/*
 * Draws the tax switch of an outlet and, for a Ghana outlet, the EVAT setup with its connection
 * test. Switch and setup fields write to the editor's draft, while a test calls the service at
 * once and keeps its outcome here. That outcome is tied to the status the form held when the test
 * began; as soon as the form carries another one, the outcome is ignored and the form's own status
 * shows again.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { DemoCard, DemoSectionHeader, DemoToggleRow } from '@/components/organisation/form';
import { isGhanaOutletForm, taxSwitchName } from '@/lib/tax';
import { formatStoreTaxRatePercent } from '@/lib/tax/components';
import { type GhanaEvatStatus, ghanaEvatStatusFromCredentials } from '@/lib/tax/evat-settings';
import { fiscalApiError, testFiscalConnection } from '@/services/printing/fiscal';
import type { OutletEditor } from '../editor';
import { CardGrid, GridCell, NotRead } from '../fields';
import { GhanaEvatSetupFields } from './GhanaEvatSetupFields';

interface TestResult {
  /** What the outlet's status was when the test began: a new load drops the result. */
  loadedStatus: GhanaEvatStatus | null;
  /**
   * Null when a test failed with no earlier status to keep; the form's status then shows.
   */
  status: GhanaEvatStatus | null;
  error: string | null;
}

/**
 * A rate of 0 counts as none on record. Outside Ghana that gives the plain "managed by platform"
 * line; in Ghana the EVAT remark is there either way, after the rate if one is known.
 */
function taxHint(isGhana: boolean, rate: number): string {
  const known = rate ? `Tax rate on record: ${formatStoreTaxRatePercent(rate)}` : null;
  if (!isGhana) return known ?? 'Tax rate managed by platform.';
  return known
    ? `${known}. Turning this on also enables EVAT stamping.`
    : 'Turning this on also enables EVAT stamping. Rates are managed by the platform.';
}

export function TaxTab({ editor }: { editor: OutletEditor }) {
  const { form, change, storeId, rights, isRead, reload } = editor;
  const isGhana = isGhanaOutletForm(form);
  const [result, setResult] = useState<TestResult | null>(null);
  const [isTesting, setIsTesting] = useState(false);
  // Compared by identity, so a newly loaded status object drops the result even if its contents
  // are the same.
  const current = result?.loadedStatus === form.fiscalStatus ? result : null;
  const status = current?.status ?? form.fiscalStatus;

  const test = async () => {
    if (isTesting) return;
    setIsTesting(true);
    // Kept with the result, so that an answer arriving after a reload no longer matches the form
    // and isn't shown.
    const loadedStatus = form.fiscalStatus;
    try {
      const { test: answer, credentials } = await testFiscalConnection(storeId);
      // Credentials from the answer win. Without them a status is put together from the test
      // alone, with the present time if the answer has none, and the last stamp is carried over
      // because a test says nothing about stamping.
      const tested = ghanaEvatStatusFromCredentials(
        credentials ?? {
          last_test_at: answer.tested_at ?? new Date().toISOString(),
          last_test_result: answer,
          last_stamped_at: status?.lastStampedAt,
          last_stamped_mode: status?.lastStampedMode,
        },
      );
      setResult({ loadedStatus, status: tested, error: null });
    } catch (error) {
      const message = fiscalApiError(error).message || 'Connection test failed';
      // A failed test shows its error beside the status of the test before it, rather than
      // blanking that status.
      setResult({ loadedStatus, status: current?.status ?? null, error: message });
    }
    // Reached after success and failure alike, since the catch doesn't throw again.
    setIsTesting(false);
  };

  // In Ghana this switch also governs EVAT, so it needs the right to update settings; without it
  // the press changes nothing. Elsewhere no right is asked for here.
  const switchTaxes = (taxIncluded: boolean) => {
    if (!isGhana || rights.canUpdateSettings) change({ taxIncluded });
  };

  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader
            icon="receipt-outline"
            title="Tax"
            subtitle={
              isGhana
                ? 'Collect taxes and Ghana EVAT mode for this outlet.'
                : 'Tax inclusion for this outlet. Rates are managed by the platform.'
            }
          />
          {isRead('fiscal') ? (
            <DemoToggleRow
              title={taxSwitchName(isGhana)}
              hint={taxHint(isGhana, form.taxRate)}
              value={form.taxIncluded}
              onValueChange={switchTaxes}
            />
          ) : (
            <NotRead onRetry={reload} />
          )}
        </DemoCard>
      </GridCell>
      {isGhana && isRead('fiscal') ? (
        <GridCell>
          <View style={styles.evat}>
            <GhanaEvatSetupFields
              form={form}
              change={change}
              storeId={storeId}
              canUpdate={rights.canUpdateSettings}
              status={status}
              canTest={Boolean(form.fiscalStatus) || form.fiscalHasKey}
              isTesting={isTesting}
              testError={current?.error ?? null}
              onTest={() => void test()}
            />
          </View>
        </GridCell>
      ) : null}
    </CardGrid>
  );
}

const styles = StyleSheet.create({ evat: { gap: 16 } });
