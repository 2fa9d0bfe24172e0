// What concerns the app as a whole: its configuration, maintenance and the legal documents.

import type { LegalId, Switches } from '../switches';
import { appConfig, type RelayOrder, type Target } from '../world';
import { ApiError, type Call, type OpenCall, type Routes } from './call';

const documents: Record<LegalId, { version: string; before: string; title: string; summary: string }> = {
  terms: {
    version: '2026-11-07',
    before: '2026-10-26',
    title: 'Terms of Service',
    summary: 'The terms now say how a family shares its cameras.',
  },
  privacy: {
    version: '2026-11-20',
    before: '2026-11-17',
    title: 'Privacy Policy',
    summary: 'The policy now names what the app reports about itself.',
  },
};

function findDocument(id: string, version: string) {
  const found = Object.hasOwn(documents, id) ? documents[id as LegalId] : undefined;
  if (!found || (version !== found.version && version !== 'current')) {
    throw new ApiError(404, 'There is no such document.');
  }
  return found;
}

export const appRoutes: Routes<OpenCall> = {
  'GET /app/config': ({ world }) => ({ configVersion: world.configVersion, ...appConfig(world.switches) }),

  'GET /maintenance/banner': ({ world }) => ({ version: world.bannerVersion, banner: world.switches.maintenance }),

  'GET /legal/documents/:id/:version': ({ params }) => {
    const { version, title, summary } = findDocument(params.id ?? '', params.version ?? '');
    const markdown = `# ${title}\n\n**Last updated: ${version}**\n\n${summary}\n\n## 1. Local text\n\n- It stands for the real one while the app is being developed.`;
    return { markdown, lang: 'en', version };
  },

  // For developers, who have no other way to reach the running process.
  'GET /dev/switches': ({ world }) => world.switches,
  'POST /dev/switches': ({ world, body }) => {
    try {
      world.set(body as Partial<Switches>);
    } catch (error) {
      throw new ApiError(400, (error as Error).message);
    }
    return world.switches;
  },
  'POST /dev/sockets': ({ world, body: { error, ...target } }) => {
    world.news.emit('sockets', error === undefined ? undefined : String(error), target as Target);
    return {};
  },
  'POST /dev/relay': ({ world, body }) => {
    if (!world.news.emit('relay', body as RelayOrder)) throw new ApiError(404, 'No relay service is running.');
    return {};
  },
};

export const legalRoutes: Routes<Call> = {
  'GET /legal/status': ({ world }) => {
    const states = Object.entries(world.switches.legal) as [LegalId, string][];
    const inState = (wanted: string) => states.filter(([, state]) => state === wanted).map(([id]) => id);
    return {
      documents: states.map(([id, state]) => {
        const { version, before, title, summary } = documents[id];
        const accepted = state === 'accepted' ? version : before;
        return {
          id,
          version,
          effective: version,
          title: { en: title },
          summary: { en: summary },
          accepted,
          acceptedAt: accepted,
        };
      }),
      required: inState('required'),
      notices: inState('notice'),
    };
  },

  'POST /legal/accept': ({ world, body }) => {
    const id = String(body.document) as LegalId;
    if (findDocument(id, 'current').version !== body.version) {
      throw new ApiError(409, 'A newer version of this document applies.');
    }
    world.set({ legal: { ...world.switches.legal, [id]: 'accepted' } });
    return {};
  },
};
