/*
 * Exchanges a store code for the name and the members of that store, then hands both to the next
 * screen as route parameters. The field starts with the code remembered from last time, if there
 * is one. A lookup that fails shows the same banner whatever the cause, until the text changes or
 * another lookup starts.
 */
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, TextField } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { storeCodeOf } from '@/lib/access/store-code';
import { authService } from '@/services/access/auth';
import { readLastStoreCode, rememberStoreCode } from '@/services/session/last-store-code';
import { EntryFrame } from '../EntryFrame';
import { StepHeading } from '../StepHeading';

export function StoreLoginScreen() {
  const goBack = useSafeBackHandler();
  const [code, setCode] = useState('');
  const [isAsking, setIsAsking] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    // The stored code arrives after the first render, so it fills the field only while that is
    // still empty and never replaces typed text.
    void readLastStoreCode().then((last) => setCode((typed) => typed || (last ?? '')));
  }, []);
  const findTeam = async () => {
    // The key on the keyboard gets here without passing the disabled button, so an empty code and
    // a second lookup are stopped here too.
    if (!code.trim() || isAsking) return;
    setIsAsking(true);
    setHasFailed(false);
    await authService.getStoreMembers(storeCodeOf(code) ?? code.trim()).then(
      ({ store, members }) => {
        void rememberStoreCode(code);
        // Route parameters are text, so the members travel as JSON.
        const params = { code, storeName: store.name, members: JSON.stringify(members) };
        router.push({ pathname: '/(auth)/store-members', params });
      },
      () => setHasFailed(true),
    );
    setIsAsking(false);
  };
  return (
    <EntryFrame>
      <View style={styles.step}>
        <StepHeading title="Store Login" subtitle="Enter your store code to access the POS" onBack={goBack} />
        <TextField
          autoFocus
          selectTextOnFocus
          label="STORE CODE"
          placeholder="e.g. PIZZ-123"
          autoCapitalize="characters"
          autoCorrect={false}
          enterKeyHint="next"
          value={code}
          onChangeText={(text) => {
            // autoCapitalize is only a hint to the on-screen keyboard; this also covers pasted
            // text.
            setCode(text.toUpperCase());
            setHasFailed(false);
          }}
          onSubmitEditing={findTeam}
        />
        {hasFailed ? <Banner tone="danger">Invalid store code or network error</Banner> : null}
        <Button fullWidth size="lg" title="Continue" disabled={!code.trim()} loading={isAsking} onPress={findTeam} />
      </View>
    </EntryFrame>
  );
}

const styles = StyleSheet.create({ step: { gap: 20 } });
