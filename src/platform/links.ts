/** Addresses that another application opens: a browser, an app store. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  open(url: string): Promise<void>;
}

export const links: Links = {
  canOpen: async (url) => /^https?:/i.test(url),
  async open(url) {
    window.open(url, '_blank', 'noopener,noreferrer');
  },
};
