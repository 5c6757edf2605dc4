/** Set while snapshots wait in their file. It outlives the wipe, and costs every start only one look. */
export const INSTALL_OWED_KEY = 'rescue:install-owed:v1';
