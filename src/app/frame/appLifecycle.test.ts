import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { createRenderer, nextTick } from 'vue';
import type { PageName } from '../kit/navigation';
import { useAuthStore } from '../stores/auth';
import { useUserActionStore } from '../stores/userAction';
import { useAppLifecycle } from './appLifecycle';

let tellAppState: (state: { isActive: boolean }) => void;
let seen: string[];

beforeEach(() => {
  for (const level of ['log', 'debug'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('dormeloDesktop', {
    secureStorage: { get: async () => ({ value: null, missing: true }) },
    onAppState(listener: typeof tellAppState) {
      tellAppState = listener;
      return () => {};
    },
  });
  setActivePinia(createPinia());
  seen = [];
  const setup = () => {
    useAppLifecycle({
      initialized: new Set(),
      initializeData: async (page) => void seen.push(`data of ${page}`),
      handleUnload: async () => {},
      showBannerAd: async () => {},
      go: (path) => void seen.push(path),
    });
    return () => null;
  };
  // A component that draws nothing needs no more of a page.
  const page = { createComment: () => ({}), insert: () => {} };
  createRenderer(page as never)
    .createApp({ setup })
    .mount({});
});

test.each<[PageName, 'shown' | 'hidden', string[]]>([
  ['login', 'shown', ['/monitor']],
  ['login', 'hidden', ['/monitor']],
  ['settings', 'shown', ['data of settings']],
  ['settings', 'hidden', []], // it starts with the window's return
])('the session comes back to the page %s of a %s window', async (page, state, expected) => {
  useUserActionStore().setCurrentPage(page);
  tellAppState({ isActive: state === 'shown' });
  useAuthStore().usableSince = Date.now();
  await nextTick();
  expect(seen).toEqual(expected);
});
