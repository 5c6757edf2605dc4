/*
 * Shows the first download of a new store as a list of steps with a footer that follows its state.
 * useFirstDownload holds the state and does the work, and this code only maps it to icons, words
 * and buttons. A step's status goes through LOOKS, which gives its icon, colour and label
 * together.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Banner } from '@/components/kit';
import { SignupError, SignupPrimaryButton, SignupStack, SignupText } from '@/components/signup';
import { type DownloadStepStatus, FIRST_DOWNLOAD_STEPS } from '@/services/session/sign-up';
import { useThemeColor } from '@/theme/theme-store';
import { openStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { StoreStep } from '../store/StoreStep';
import { useFirstDownload } from './use-first-download';

/**
 * The keys must cover every DownloadStepStatus, since StepRow looks them up without a fallback.
 * The const assertion keeps the names literal, so they still fit the icon and theme types.
 */
const LOOKS = {
  pending: { icon: 'ellipse-outline', color: 'neutralSubtle', label: 'Pending' },
  active: { icon: 'sync', color: 'primary', label: 'In progress' },
  success: { icon: 'checkmark-circle', color: 'success', label: 'Completed' },
  error: { icon: 'alert-circle', color: 'danger', label: 'Needs attention' },
} as const;

export function BootstrapScreen() {
  return (
    <StoreStep stepId="bootstrap">
      <FirstDownload />
    </StoreStep>
  );
}

/**
 * Kept apart from BootstrapScreen so that the hook, which may start the download when it mounts,
 * belongs to the content inside StoreStep.
 */
function FirstDownload() {
  const { statuses, progress, warning, error, isBusy, isDone, start, goOn } = useFirstDownload();
  // Once done, the button only goes on. Before that it starts the download, and after an error the
  // same button retries and a second one offers the way to the stores. A step that hasn't reported
  // yet has no status and counts as pending.
  return (
    <SignupStepContainer
      stepId="bootstrap"
      footer={
        <>
          {warning ? <Banner tone="warning">{warning}</Banner> : null}
          <SignupError>{error}</SignupError>
          <SignupText aria-live="polite" style={styles.progress}>
            {progress}
          </SignupText>
          {isDone ? (
            <SignupPrimaryButton label="Continue" onPress={goOn} />
          ) : (
            <SignupPrimaryButton label={error ? 'Retry' : 'Start download'} loading={isBusy} onPress={start} />
          )}
          {error ? (
            <SignupPrimaryButton variant="ghost" label="Go to my stores" onPress={() => openStep('merchant-home')} />
          ) : null}
        </>
      }
    >
      <SignupStack gap={16}>
        {FIRST_DOWNLOAD_STEPS.map(({ key, ...step }) => (
          <StepRow key={key} {...step} status={statuses[key] ?? 'pending'} />
        ))}
      </SignupStack>
    </SignupStepContainer>
  );
}

function StepRow({ title, description, status }: { title: string; description: string; status: DownloadStepStatus }) {
  const colors = useThemeColor();
  const { icon, color, label } = LOOKS[status];
  // A pending label keeps the text's normal colour, because the style is then false; the other
  // states colour the icon and label alike.
  return (
    <View style={styles.row}>
      <Icon name={icon} size={26} color={colors[color]} />
      <View style={styles.words}>
        <SignupText tone="strong">{title}</SignupText>
        <SignupText>
          {description}{' '}
          <SignupText weight="semiBold" style={status !== 'pending' && { color: colors[color] }}>
            {label}
          </SignupText>
        </SignupText>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  words: { flex: 1 },
  // Two lines, so that the button stays where it is.
  progress: { minHeight: 40 },
});
