import { Alert } from 'react-native';
import { type SheetButton, showAlert } from '@/components/overlays/alerts';

/** Libraries that call for the platform's alert get the application's own; a browser has none to offer them. */
export function replacePlatformAlert(): void {
  Alert.alert = (title, message, buttons) => {
    const answers = (buttons ?? []).map(
      ({ text, onPress, style }): SheetButton => ({
        text: text || 'OK',
        style: style === 'destructive' || style === 'cancel' ? style : 'default',
        onPress: () => onPress?.(),
      }),
    );
    showAlert(title, message ?? '', answers.length > 0 ? answers : [{ text: 'OK' }]);
  };
}
