export const devicePlugin = {
  /** The web view's language without its region. */
  getLanguageCode: async (
    view: { language?: string } | undefined = globalThis.navigator,
  ): Promise<{ value: string }> => ({
    value: view?.language?.split('-')[0] || 'en',
  }),
};
