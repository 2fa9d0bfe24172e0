// What concerns the app as a whole: its configuration, maintenance and the legal documents.

import type { LegalId, Switches } from '../switches';
import { appConfig, type RelayOrder, type Target, type World } from '../world';
import { ApiError, type Call, type OpenCall, type Routes } from './call';

/** Title and summary by language; the app gets the English ones where its own is missing. */
const documents: Record<LegalId, { [language: string]: [title: string, summary: string] }> = {
  terms: {
    en: ['Terms of Service', 'The terms now say how a family shares its cameras.'],
    es: ['Condiciones del servicio', 'Las condiciones dicen ahora cómo comparte una familia sus cámaras.'],
    de: ['Nutzungsbedingungen', 'Die Bedingungen sagen nun, wie eine Familie ihre Kameras teilt.'],
    he: ['תנאי השירות', 'התנאים מסבירים עכשיו איך משפחה משתפת את המצלמות שלה.'],
  },
  privacy: {
    en: ['Privacy Policy', 'The policy now names what the app reports about itself.'],
    es: ['Política de privacidad', 'La política nombra ahora lo que la aplicación comunica sobre sí misma.'],
    de: ['Datenschutzerklärung', 'Die Erklärung nennt nun, was die App über sich selbst meldet.'],
    he: ['מדיניות הפרטיות', 'המדיניות מציינת עכשיו מה האפליקציה מדווחת על עצמה.'],
  },
};
/** What everybody had accepted before the versions in force. */
const FIRST_VERSION = '2026-10-26';

/**
 * Finds a document's texts and the version in force. The wanted version must be that one or
 * 'current'; an older version gives the same 404 as an unknown id.
 */
function findDocument({ switches }: World, id: string, wanted: string) {
  // hasOwn keeps inherited names such as 'constructor' from passing as a document.
  const texts = Object.hasOwn(documents, id) ? documents[id as LegalId] : undefined;
  const version = switches.legalVersions[id as LegalId];
  if (!texts || (wanted !== version && wanted !== 'current')) throw new ApiError(404, 'There is no such document.');
  return { texts, version };
}

export const appRoutes: Routes<OpenCall> = {
  'GET /app/config': ({ world }) => ({ configVersion: world.configVersion, ...appConfig(world.switches) }),

  'GET /maintenance/banner': ({ world }) => ({ version: world.bannerVersion, banner: world.switches.maintenance }),

  'GET /legal/documents/:id/:version': ({ world, params, query }) => {
    const { texts, version } = findDocument(world, params.id ?? '', params.version ?? '');
    // A missing or unknown language falls back to English, and the answer's lang names the
    // language really used. With 'fr' the reader gets the 'en' text and lang 'en'.
    const lang = query.lang && Object.hasOwn(texts, query.lang) ? query.lang : 'en';
    const [title, summary] = texts[lang] ?? [];
    const markdown = `# ${title}\n\n**${version}**\n\n${summary}\n\n## 1. Local text\n\n- It stands for the real one while the app is being developed.`;
    return { markdown, lang, version };
  },

  // For developers, who have no other way to reach the running process.
  'GET /dev/switches': ({ world }) => world.switches,
  'POST /dev/switches': ({ world, body }) => {
    // Whatever world.set throws becomes a 400 with its message. Left as a plain error it would
    // pass through the API's catch, which answers for ApiError alone.
    try {
      world.set(body as Partial<Switches>);
    } catch (error) {
      throw new ApiError(400, (error as Error).message);
    }
    return world.switches;
  },
  'POST /dev/sockets': ({ world, body: { error, ...target } }) => {
    // The error is split off from the body and the remaining fields form the target. A missing
    // error stays undefined, since String() would turn it into the text 'undefined'.
    world.news.emit('sockets', error === undefined ? undefined : String(error), target as Target);
    return {};
  },
  'POST /dev/relay': ({ world, body }) => {
    // emit returns false when nobody listens for the event, which is how a relay service that
    // isn't running is noticed.
    if (!world.news.emit('relay', body as RelayOrder)) throw new ApiError(404, 'No relay service is running.');
    return {};
  },
};

export const legalRoutes: Routes<Call> = {
  'GET /legal/status': ({ world, user }) => {
    const { legal, legalVersions } = world.switches;
    const states = (Object.keys(documents) as LegalId[]).map((id) => {
      const version = legalVersions[id];
      // Acceptance counts for one exact version. If the user accepted A and B is now in force, the
      // state comes from the switch for this document, so a new version asks again without
      // touching the user's record.
      return { id, version, state: user.accepted[id] === version ? 'accepted' : legal[id] };
    });
    const inState = (wanted: string) => states.filter(({ state }) => state === wanted).map(({ id }) => id);
    return {
      documents: states.map(({ id, version, state }) => {
        // The state can be 'accepted' through the switch alone, with nothing recorded for the
        // user, so the version in force is reported then. Otherwise it is the user's last accepted
        // version, or the first one for a user with no record.
        const accepted = state === 'accepted' ? version : (user.accepted[id] ?? FIRST_VERSION);
        const texts = Object.entries(documents[id]);
        return {
          id,
          version,
          effective: version,
          title: Object.fromEntries(texts.map(([language, [title]]) => [language, title])),
          summary: Object.fromEntries(texts.map(([language, [, summary]]) => [language, summary])),
          accepted,
          acceptedAt: accepted,
        };
      }),
      required: inState('required'),
      notices: inState('notice'),
    };
  },

  'POST /legal/accept': ({ world, user, body }) => {
    const id = String(body.document);
    // 'current' gets past the version check, so a 404 here means an unknown document; the version
    // is compared next, with its own status.
    const { version } = findDocument(world, id, 'current');
    // The app must name the version it showed. If another came into force meanwhile, the 409
    // prevents recording consent to a text the user hasn't seen.
    if (version !== body.version) throw new ApiError(409, 'A newer version of this document applies.');
    user.accepted[id as LegalId] = version;
    return {};
  },
};
