/*
 * Runs a pasted query on this device and shows the answer as selectable text. Who is asking is
 * gathered into one object, which decides whether the card is drawn and then goes along with the
 * query itself. Each finished run replaces the error and the result together, so nothing is left
 * over from the run before.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { Banner, Button, Card, KIT_RADIUS, TextField } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { canRunPosSupportSqlQuery, runSupportQuery } from '@/services/device/support-query';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export function SupportQueryConsole() {
  const colors = useThemeColor();
  const { can, role } = usePermission();
  const accountUserRole = useAuthStore((state) => state.user?.role);
  const [text, setText] = useState('');
  const [isRunning, setIsRunning] = useState(false);
  // Both start empty, so neither the banner nor the result box is drawn before the first run.
  const [{ error, result }, setAnswer] = useState({ error: '', result: '' });
  // Two roles are passed on separately: one from the permission hook, one from the signed-in user,
  // which is undefined when nobody is.
  const asker = { canSettingsUpdate: can('settings', 'update'), storeMemberRole: role, accountUserRole };
  // This return must stay below the hooks: permission can change between renders, and React needs
  // the same hooks each time.
  if (!canRunPosSupportSqlQuery(asker)) return null;

  const run = async () => {
    setIsRunning(true);
    // The text is the one at the press; typing on while it runs doesn't change that query. The
    // earlier answer stays in view until this one arrives.
    setAnswer(await runSupportQuery(text, asker));
    setIsRunning(false);
  };
  return (
    <Card style={styles.card}>
      <Label role="heading" aria-level={2} variant="lg">
        Support query
      </Label>
      <Hint>Paste the query that support sent you. It only reads this device's data, 100 rows at most.</Hint>
      <TextField
        accessibilityLabel="Support query"
        multiline
        autoCapitalize="none"
        autoCorrect={false}
        value={text}
        onChangeText={setText}
        inputStyle={styles.query}
      />
      <Button title="Run query" loading={isRunning} onPress={run} />
      {error ? <Banner tone="danger">{error}</Banner> : null}
      {result ? (
        <ScrollView
          keyboardShouldPersistTaps="handled"
          tabIndex={0}
          nestedScrollEnabled
          style={[styles.result, { backgroundColor: colors.surfaceMuted }]}
        >
          <Text selectable style={[styles.rows, { color: colors.neutralStrong }]}>
            {result}
          </Text>
        </ScrollView>
      ) : null}
    </Card>
  );
}

/**
 * A fixed-width font keeps columns aligned, and the height limit makes long answers scroll inside
 * the card.
 */
const styles = StyleSheet.create({
  card: { gap: 12 },
  query: { minHeight: 96, paddingVertical: 12, textAlignVertical: 'top' },
  result: { maxHeight: 400, borderRadius: KIT_RADIUS.control },
  rows: { padding: 12, fontSize: FONT_SIZE.sm, fontFamily: 'monospace' },
});
