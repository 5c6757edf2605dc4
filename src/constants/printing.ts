/** Where the printing code keeps its records in the device's key-value store. */
export const STORAGE_KEYS = {
  /** The saved receipt printers, as a JSON list. */
  PRINTERS: 'pos:printers',
  /** How this device prints documents. */
  PRINTER_PREFERENCES: 'pos:printer-preferences',
} as const;
