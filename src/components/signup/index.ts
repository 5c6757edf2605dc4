export { SignupLinkButton, SignupPrimaryButton } from './buttons';
export { SignupChoiceCard, SignupSegmentedControl } from './choices';
export { SIGNUP_CARD_MAX_WIDTH, useSignupLayout } from './layout';
export {
  SignupError,
  SignupFact,
  SignupFormField,
  SignupInfoCard,
  SignupSection,
  SignupStack,
  SignupText,
  SignupTwoColumnRow,
} from './parts';
export { useStepWork } from './use-step-work';
