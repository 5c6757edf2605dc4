/** What the sign-in connectivity probes find. Staff read these codes back over the phone. */
export const LOGIN_CONNECTIVITY_SUPPORT_CODE = {
  PHONE_OFFLINE: 'PHONE_OFFLINE',
  CANT_REACH_QIVO: 'CANT_REACH_QIVO',
  QIVO_SERVICE_DOWN: 'QIVO_SERVICE_DOWN',
  SLOW_CONNECTION: 'SLOW_CONNECTION',
  API_ROUTE_MISMATCH: 'API_ROUTE_MISMATCH',
  SIGN_IN_GLITCH: 'SIGN_IN_GLITCH',
  CORS_BLOCKED: 'CORS_BLOCKED',
} as const;

/** Every code that a failed sign-in can carry. */
export const LOGIN_SUPPORT_CODE = {
  ...LOGIN_CONNECTIVITY_SUPPORT_CODE,
  BAD_PASSCODE: 'BAD_PASSCODE',
  NO_ACCESS: 'NO_ACCESS',
  TOO_MANY_TRIES: 'TOO_MANY_TRIES',
  SERVICE_DOWN: 'SERVICE_DOWN',
  SIGN_IN_UNAVAILABLE: 'SIGN_IN_UNAVAILABLE',
} as const;

export type LoginConnectivitySupportCode =
  (typeof LOGIN_CONNECTIVITY_SUPPORT_CODE)[keyof typeof LOGIN_CONNECTIVITY_SUPPORT_CODE];
export type LoginSupportCode = (typeof LOGIN_SUPPORT_CODE)[keyof typeof LOGIN_SUPPORT_CODE];
