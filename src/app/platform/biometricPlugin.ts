/** A phone signs in with a finger or a face. Desktops have no such plugin, and this one says so. */
export const biometricPlugin = {
  isAvailable: async () => ({ isAvailable: false, biometryType: 0 }),
  verifyIdentity: async (_texts?: object): Promise<void> => {
    throw new Error('Biometrics are not available');
  },
  getCredentials: async (): Promise<{ username: string; password: string }> => {
    throw new Error('No credentials');
  },
  setCredentials: async (_credentials: { username: string; password: string }): Promise<void> => {},
  deleteCredentials: async (): Promise<void> => {},
  isCredentialsSaved: async () => ({ isSaved: false }),
};
