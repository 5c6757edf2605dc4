/*
 * Edits how an outlet’s receipts are stamped for Ghana EVAT, and shows how the connection last
 * did. Inputs write to the unsaved form through change, while the status and the connection test
 * come from the parent and concern what is saved. The fiscal mode steers what is shown: everything
 * but the simulator also needs a key and a stamping server. Sandbox details can be fetched into
 * the form, where they wait for the save like typed ones.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { DemoCard, DemoLabel, DemoSectionHeader, DemoStatusPill } from '@/components/organisation/form';
import { useFiscalInboxOffered } from '@/components/receipts/use-fiscal-inbox-offered';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { FISCAL_INBOX_HREF } from '@/lib/fiscal/inbox';
import { FISCAL_MODES, type FiscalMode } from '@/lib/fiscal/mode';
import { applyGraSandboxSampleToForm, showGraSandboxTestDetailsButton } from '@/lib/fiscal/sandbox-sample';
import type { OutletForm } from '@/lib/organisation/outlet-form';
import { GHANA_LEGAL_NAME_MAX, type GhanaEvatStatus } from '@/lib/tax/evat-settings';
import { fetchGraSandboxSampleDetails, fiscalApiError, isFiscalLiveHidden } from '@/services/printing/fiscal';
import { useAuthStore } from '@/stores/auth-store';
import { Field, Hint, HubChip, QuietButton } from '../fields';

/**
 * Typed as a Record over FiscalMode, so a new mode doesn’t compile until it has a label here and a
 * hint below.
 */
const MODE_LABELS: Record<FiscalMode, string> = { simulator: 'Simulator', sandbox: 'GRA sandbox', live: 'Live' };
const MODE_HINTS: Record<FiscalMode, string> = {
  simulator: 'Receipts get a practice stamp. Nothing reaches GRA.',
  sandbox: 'Stamps come from GRA’s test service and don’t count.',
  live: 'Every sale is stamped by GRA.',
};

interface GhanaEvatSetupFieldsProps {
  form: OutletForm;
  /**
   * Has to merge into the newest form, as the editor’s does: filling in the sandbox details can
   * call it several times before the next render.
   */
  change: (form: Partial<OutletForm>) => void;
  storeId: string;
  /**
   * Locks the inputs and also takes away the connection test.
   */
  canUpdate: boolean;
  /**
   * Null leaves out the last test and the last stamp. The test button doesn’t depend on it.
   */
  status: GhanaEvatStatus | null;
  canTest: boolean;
  isTesting: boolean;
  /**
   * Shown beside the stored result of the last test, not in place of it.
   */
  testError: string | null;
  onTest: () => void;
}

/**
 * What is left in test is everything about the connection, and is handed on whole to
 * ConnectionStatus.
 */
export function GhanaEvatSetupFields({ form, change, storeId, canUpdate, ...test }: GhanaEvatSetupFieldsProps) {
  // What came of fetching the sandbox details, good or bad. It is no part of the form, so it is
  // neither saved nor counted as an edit.
  const [sampleNote, setSampleNote] = useState<string | null>(null);
  // The inbox is that of the open outlet.
  const isOpenOutlet = useAuthStore((state) => state.selectedStore?.id === storeId);
  // The hook stands first because it must run on every render. Behind the && it would be skipped
  // whenever another outlet is open, and React needs the same hooks in the same order each time.
  const leadsToInbox = useFiscalInboxOffered() && isOpenOutlet;
  // Without “Collect taxes” the fields stay visible but locked, and the subtitle says what to turn
  // on.
  const editable = canUpdate && form.taxIncluded;
  const takeSample = async () => {
    // Takes the earlier note away first, so that it can’t be read as the result of this attempt.
    setSampleNote(null);
    try {
      const sample = await fetchGraSandboxSampleDetails(storeId, form.fiscalMode);
      // Tax number, branch and key each go into the form by their own callback, and the words that
      // come back become the note. The registered business name has no callback here and stays as
      // typed.
      setSampleNote(
        applyGraSandboxSampleToForm(sample, {
          onTinChange: (fiscalTin) => change({ fiscalTin }),
          onBranchChange: (fiscalBranch) => change({ fiscalBranch }),
          onKeyChange: (fiscalKey) => change({ fiscalKey }),
        }),
      );
    } catch (error) {
      // A failure is told in the same place as a success. Nobody waits for the promise of
      // takeSample, so an error from the fetch has to end here.
      setSampleNote(fiscalApiError(error).message);
    }
  };
  // Where live is hidden, an outlet already on live still gets its chip, or no mode would appear
  // selected. With live hidden, an outlet on “sandbox” sees two chips and one on “live” sees
  // three.
  const modes = FISCAL_MODES.filter((mode) => mode !== 'live' || form.fiscalMode === mode || !isFiscalLiveHidden());
  // Choosing the simulator only hides the key and the server. What was typed there stays in the
  // form and shows again when the mode changes back. The server address hides in the same way
  // behind “Cloud”.
  const needsKey = form.fiscalMode !== 'simulator';
  return (
    <DemoCard>
      <DemoSectionHeader
        icon="shield-checkmark-outline"
        title="Ghana EVAT"
        subtitle={form.taxIncluded ? MODE_HINTS[form.fiscalMode] : 'Turn on “Collect taxes” to set up EVAT.'}
      />
      <DemoLabel>Mode</DemoLabel>
      <View style={styles.chips}>
        {modes.map((mode) => (
          <HubChip
            key={mode}
            label={MODE_LABELS[mode]}
            selected={form.fiscalMode === mode}
            disabled={!editable}
            onPress={() => change({ fiscalMode: mode })}
          />
        ))}
      </View>
      <Field
        label="GRA-registered business name"
        maxLength={GHANA_LEGAL_NAME_MAX}
        editable={editable}
        value={form.fiscalLegalName}
        onChangeText={(fiscalLegalName) => change({ fiscalLegalName })}
      />
      <Field
        label="TIN"
        autoCapitalize="characters"
        editable={editable}
        value={form.fiscalTin}
        onChangeText={(fiscalTin) => change({ fiscalTin })}
      />
      <Field
        label="Branch"
        editable={editable}
        value={form.fiscalBranch}
        onChangeText={(fiscalBranch) => change({ fiscalBranch })}
      />
      {needsKey ? (
        <>
          <Field
            label="Security key"
            secureTextEntry
            autoComplete="off"
            autoCapitalize="none"
            autoCorrect={false}
            editable={editable}
            placeholder={form.fiscalHasKey ? 'Leave empty to keep the stored key' : undefined}
            value={form.fiscalKey}
            onChangeText={(fiscalKey) => change({ fiscalKey })}
          />
          {showGraSandboxTestDetailsButton(form.fiscalMode, editable) ? (
            <View style={styles.block}>
              <QuietButton label="Use GRA sandbox test details" onPress={() => void takeSample()} />
              {sampleNote ? <Hint>{sampleNote}</Hint> : null}
            </View>
          ) : null}
          <DemoLabel>Stamping server</DemoLabel>
          <View style={styles.chips}>
            <HubChip
              label="Cloud"
              selected={form.fiscalServerTarget === 'cloud'}
              disabled={!editable}
              onPress={() => change({ fiscalServerTarget: 'cloud' })}
            />
            <HubChip
              label="On site"
              selected={form.fiscalServerTarget === 'onsite'}
              disabled={!editable}
              onPress={() => change({ fiscalServerTarget: 'onsite' })}
            />
          </View>
          {form.fiscalServerTarget === 'onsite' ? (
            <Field
              label="Server address"
              placeholder="https://"
              autoCapitalize="none"
              autoCorrect={false}
              keyboardType="url"
              editable={editable}
              value={form.fiscalBaseUrl}
              onChangeText={(fiscalBaseUrl) => change({ fiscalBaseUrl })}
            />
          ) : null}
        </>
      ) : null}
      <ConnectionStatus {...test} storeId={storeId} canTest={test.canTest && canUpdate} />
      {leadsToInbox ? (
        <QuietButton label="Open the fiscal inbox" onPress={() => router.push(FISCAL_INBOX_HREF)} />
      ) : null}
    </DemoCard>
  );
}

/**
 * Picked from the props above, so that a change of type there reaches this part too.
 */
type ConnectionStatusProps = Pick<
  GhanaEvatSetupFieldsProps,
  'storeId' | 'status' | 'canTest' | 'isTesting' | 'testError' | 'onTest'
>;

/**
 * Last test, last stamp and error appear independently of each other. An outlet never tested gets
 * no pill at all, instead of one that says “Not connected”. While a test runs the button is
 * disabled, so a second press starts nothing.
 */
function ConnectionStatus({ storeId, status, canTest, isTesting, testError, onTest }: ConnectionStatusProps) {
  // Times are shown in the outlet’s timezone, which may differ from that of the device.
  const timezone = useStoreTimezone(storeId);
  // The line beside the pill joins message and time and drops what is empty: without a message
  // only the time is left, with no dot before it.
  return (
    <View style={styles.block}>
      {status?.lastTestAt ? (
        <View style={styles.status}>
          <DemoStatusPill
            label={status.lastTestOk ? 'Connected' : 'Not connected'}
            tone={status.lastTestOk ? 'emerald' : 'amber'}
          />
          <Hint>
            {[status.lastTestMessage, formatStoreDateTime(status.lastTestAt, timezone)].filter(Boolean).join(' · ')}
          </Hint>
        </View>
      ) : null}
      {status?.lastStampedAt ? (
        <Hint>{`Last stamp: ${formatStoreDateTime(status.lastStampedAt, timezone)}`}</Hint>
      ) : null}
      {testError ? <Hint>{testError}</Hint> : null}
      {canTest ? (
        <>
          <QuietButton label={isTesting ? 'Testing…' : 'Test connection'} disabled={isTesting} onPress={onTest} />
          <Hint>Tests what is saved, not what you have just typed.</Hint>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: 16 },
  block: { gap: 8, marginBottom: 12 },
  status: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
});
