import { APP_VERSION } from '../config';
import legalManifest from './manifest.json';

/** The versions of the documents as this build knows them; what a user still has to accept is the server's to say. */
export { legalManifest };

const MAX_TAG_LENGTH = 100;

export const currentLegalVersion = (id: string): string | null =>
  legalManifest.documents.find((document) => document.id === id)?.current ?? null;

/** What a new account accepts. */
export const currentLegalVersions = (): { document: string; version: string }[] =>
  legalManifest.documents.map(({ id, current }) => ({ document: id, version: current }));

/** Says with which app something was accepted. */
export const legalClientTag = (version = APP_VERSION): string => `desktop/${version}`.slice(0, MAX_TAG_LENGTH);
