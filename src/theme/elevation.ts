/** Shadows tell what lies above what: menus over the page, sheets and dialogs over everything. */
export const ELEVATION = {
  menu: '0 8px 16px rgba(0, 0, 0, 0.16)',
  sheet: '0 -4px 24px rgba(0, 0, 0, 0.16)',
  dialog: '0 12px 40px rgba(0, 0, 0, 0.24)',
} as const;
