// What React Native keeps to itself: see scan-field.android.tsx.

// biome-ignore lint/suspicious/noReactNativeDeepImports: as above
declare module 'react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent' {
  import type { ComponentType, Ref } from 'react';
  import type { HostInstance, TextInputProps } from 'react-native';

  const AndroidTextInput: ComponentType<TextInputProps & { mostRecentEventCount: number; ref?: Ref<HostInstance> }>;
  export default AndroidTextInput;

  export const Commands: {
    focus(field: HostInstance): void;
    blur(field: HostInstance): void;
    setTextAndSelection(field: HostInstance, eventCount: number, text: string, start: number, end: number): void;
  };
}

// biome-ignore lint/suspicious/noReactNativeDeepImports: as above
declare module 'react-native/Libraries/Components/TextInput/TextInputState' {
  import type { HostInstance } from 'react-native';

  const TextInputState: {
    /** Also one that has gone meanwhile. */
    currentlyFocusedInput(): HostInstance | null;
    /** False once it has gone. */
    isTextInput(field: HostInstance): boolean;
  };
  export default TextInputState;
}
