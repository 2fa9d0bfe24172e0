/*
 * Keeps the popover in step with the relay service and the app. News of the status, a completed
 * action and the popover being shown each read the app's info again and then redraw from one
 * shared state object. Redrawing swaps just the elements that differ, then restores the focus and
 * fits the window. An action that fails adds a line with its error, which stays until a redraw
 * without failures.
 */
import type { DesktopBridge } from '../shared/bridge';
import { follow } from '../shared/follow';
import { createTranslator } from '../shared/i18n';
import { loadDictionary } from '../shared/i18n/load-dictionary';
import { readRelayStatus } from '../shared/read-relay-status';
import { element, renewChildren } from './element';
import {
  type Act,
  type Actions,
  type PopoverState,
  popoverContent,
  shortenOverflowingButtons,
  statementsOf,
} from './popover-content';

function startPopover(root: HTMLElement, news: HTMLElement, bridge: DesktopBridge): void {
  const translator = createTranslator({ loadDictionary });
  // Stands in until the bridge answers, and stays if reading the info fails.
  const state: PopoverState = {
    status: null,
    info: { platform: 'darwin', serviceInstalled: true, openAtLogin: false },
  };
  let fittedHeight = 0;
  /** What the last look has shown. */
  let seen: string[] | undefined;

  function draw(failures: Element[] = []): void {
    // Noted before the redraw, which may replace the focused element; its successor is found by
    // the same id.
    const focused = document.activeElement?.id;
    renewChildren(root, [...popoverContent(state, translator, act), ...failures]);
    if (focused) document.getElementById(focused)?.focus();
    // Comes before fitWindow, because a shorter text can take fewer lines and change the height.
    shortenOverflowingButtons(root);
    fitWindow();
    // While the page is hidden, seen stays as it was, so the next visible redraw tells what has
    // changed meanwhile.
    if (!document.hidden) tellNews();
  }

  /** Has screen readers say what is new since the last look, and keeps it for them while it is true. */
  function tellNews(): void {
    const lines = statementsOf(root);
    // The first look compares the lines with themselves and so announces nothing.
    const before = seen ?? lines;
    seen = lines;
    // Loops over a copy, since children is live and removing from it would skip entries.
    for (const told of [...news.children]) if (!lines.includes(told.textContent)) told.remove();
    news.append(...lines.filter((line) => !before.includes(line)).map((line) => element('p', {}, line)));
  }

  /** Gives the window the height of its content. */
  function fitWindow(): void {
    const height = Math.ceil(root.scrollHeight);
    // Skips a page without layout, whose height is 0, and a height that the window was already
    // asked for.
    if (height <= 0 || height === fittedHeight) return;
    fittedHeight = height;
    bridge.fitPopover?.(height).catch(() => {}); // it keeps its last height
  }

  const perform: { [Kind in keyof Actions]: (...args: Actions[Kind]) => Promise<unknown> } = {
    async call(method, params) {
      const answer = await bridge.relay.call(method, params);
      // An answer that cannot be read as a status leaves the last one in place.
      state.status = readRelayStatus(answer) ?? state.status;
    },
    signIn: () => bridge.relay.signIn(),
    install: () => bridge.relay.installService(),
    stopService: () => bridge.relay.uninstallService(),
    async openAtLogin(enabled) {
      const openAtLogin = await bridge.setOpenAtLogin(enabled);
      state.info = { ...state.info, openAtLogin };
    },
    openMain: () => bridge.openMain(),
  };

  // Catches what the bridge rejects with, so the controls can ignore the promise. Earlier errors
  // are drawn again with the new one, and a success clears them all.
  const act: Act = async (kind, ...args) => {
    try {
      await perform[kind](...args);
      await readInfo();
    } catch (error) {
      // An error without a message gets the general text instead.
      const text = (error as Partial<Error> | undefined)?.message || translator.t('common.didNotWork');
      const failure = element('p', { className: 'error', role: 'alert' }, text);
      // Drawn anew, or a switch would go on to show what has failed.
      draw([...root.querySelectorAll('.error'), failure]);
      failure.scrollIntoView({ block: 'nearest' }); // with many cameras the window scrolls
      return;
    }
    draw();
  };

  async function readInfo(): Promise<void> {
    state.info = (await bridge.info().catch(() => undefined)) ?? state.info;
  }

  async function setLanguage(language = ''): Promise<void> {
    document.documentElement.lang = await translator.setLocale(language);
    // Read after setLocale has finished, so that it belongs to the new language.
    document.documentElement.dir = translator.dir;
  }

  /** What the user chose elsewhere, as in the tray's menu, comes without news of its own. */
  const drawAnew = () => void readInfo().then(() => draw());

  // The info comes first because it holds the language, and following starts last so that its
  // redraws are already translated.
  async function load(): Promise<void> {
    await readInfo();
    await setLanguage(state.info.language);
    follow({ get: bridge.relay.status, watch: bridge.relay.onStatus }, (status) => {
      state.status = status;
      drawAnew();
    });
  }

  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') void bridge.hidePopover();
  });
  bridge.onShown?.(drawAnew);
  bridge.onLanguage?.(({ language }) => void setLanguage(language).then(() => draw()));
  void load();
}

const root = document.querySelector<HTMLElement>('#popover');
const news = document.querySelector<HTMLElement>('#news');
if (root && news && globalThis.dormeloDesktop) startPopover(root, news, globalThis.dormeloDesktop);
