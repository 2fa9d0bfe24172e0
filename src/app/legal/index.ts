import legalManifest from './manifest.json';

/** The versions of the documents as this build knows them; what a user still has to accept is the server's to say. */
export { legalManifest };

export const currentLegalVersion = (id: string): string | null =>
  legalManifest.documents.find((document) => document.id === id)?.current ?? null;

/** What a new account accepts. */
export const currentLegalVersions = (): { document: string; version: string }[] =>
  legalManifest.documents.map(({ id, current }) => ({ document: id, version: current }));
