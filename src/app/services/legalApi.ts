import { apiBase } from '../config';
import { legalClientTag } from '../platform/appInfo';
import { apiPath, callApi } from './accountApi';
import { httpClient } from './httpClient';

/** A legal document and what the user has accepted of it. */
export interface LegalRecord {
  id: string;
  /** The version in force. */
  version: string;
  effective: string;
  /** By language. */
  title?: Record<string, string>;
  summary?: Record<string, string>;
  /** The version last accepted. */
  accepted?: string | null;
  acceptedAt?: string | null;
}

export interface LegalStatus {
  documents?: LegalRecord[] | null;
  /** The ids of what must be accepted before the app can be used. */
  required?: string[] | null;
  /** The ids of what the user is only told about. */
  notices?: string[] | null;
}

export interface LegalText {
  markdown: string;
  /** May differ from the language asked for. */
  lang: string;
  version?: string;
}

export const postLegalAcceptance = (token: string, document: string, version: string) =>
  callApi('POST', '/legal/accept', { token, data: { document, version, client: legalClientTag() } });

const texts = new Map<string, LegalText>();

export async function fetchLegalStatus(token: string): Promise<LegalStatus> {
  const status = await callApi<LegalStatus>('GET', '/legal/status', { token });
  // In a window that stays open for weeks, the text known as "current" may be that of an earlier version.
  for (const { id, version } of status.documents ?? []) {
    for (const [key, text] of texts) {
      if (key.startsWith(`${id}|current|`) && text.version !== version) texts.delete(key);
    }
  }
  return status;
}

/** The version may be "current". Each text is fetched once. */
export async function fetchLegalDocument(id: string, version: string, language: string): Promise<LegalText> {
  const keyOf = (concrete: string) => [id, concrete, language].join('|');
  const known = texts.get(keyOf(version));
  if (known) return known;
  const url = apiBase + apiPath`/legal/documents/${id}/${version}`;
  const { data } = await httpClient.get<LegalText>(url, { params: { lang: language } });
  texts.set(keyOf(version), data);
  if (version === 'current' && data.version) texts.set(keyOf(data.version), data);
  return data;
}
