import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData } from '@/components/data';
import { Button, Card } from '@/components/kit';
import { ScreenLink } from '@/components/kit/Links';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast } from '@/components/overlays/toast';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { loggingService } from '@/lib/diagnostics/logger';
import { collectSupportEnvironment, formatSupportEnvironmentLines } from '@/lib/diagnostics/support-environment';
import { messageOr } from '@/lib/values/error-message';
import { SupportQueryConsole } from './SupportQueryConsole';

async function readSnapshot(): Promise<string> {
  const [_heading, ...facts] = formatSupportEnvironmentLines(await collectSupportEnvironment());
  return facts.map((fact) => fact.trim()).join('\n');
}

const shareLogs = () =>
  loggingService.shareLogs().catch((error) => showErrorToast(messageOr(error, 'Could not share the logs.')));

export function DiagnosticsScreen() {
  const { can } = usePermission();
  const snapshot = useLocalData('device-snapshot', [], readSnapshot);
  return (
    <SettingsPage title="Simple diagnostics">
      <Card style={styles.card}>
        <Label role="heading" aria-level={2} variant="lg">
          This device
        </Label>
        <Loaded from={snapshot} what="the device's details">
          {(facts) => (
            <Hint selectable style={styles.facts}>
              {facts}
            </Hint>
          )}
        </Loaded>
        <Button title="Share logs" variant="secondary" onPress={shareLogs} />
      </Card>
      {can('settings', 'update') ? (
        <Card padded={false} style={styles.rows}>
          <ScreenLink
            href="/settings/ledger-parity"
            icon="git-compare-outline"
            title="Ledger parity"
            subtitle="Sales and stock whose two books disagree"
          />
        </Card>
      ) : null}
      <SupportQueryConsole />
    </SettingsPage>
  );
}

const styles = StyleSheet.create({ card: { gap: 12 }, rows: { padding: 4 }, facts: { lineHeight: 22 } });
