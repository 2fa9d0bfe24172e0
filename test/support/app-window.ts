import type { Page } from 'playwright-core';
import type { ServicesOptions } from '../../dev/services';
import { WINDOW } from './desktop';
import type { StartOptions } from './start-app';
import { startWorld, type World } from './world';

export type AppWindow = Awaited<ReturnType<typeof startAppWindow>>;

/** A world with one computer, whose window the tests start over as often as they need. */
export async function startAppWindow(options?: ServicesOptions, computerOptions?: StartOptions) {
  const world = await startWorld(options);
  try {
    return await openAppWindow(world, computerOptions);
  } catch (error) {
    await world.close();
    throw error;
  }
}

async function openAppWindow(world: World, computerOptions?: StartOptions) {
  const { services } = world;
  const computer = await world.startComputer(computerOptions);
  const faults: string[] = [];
  let main = await findWindow();
  // A first start opens the browser by itself. Later than this, it would do so in the first test.
  await computer.page(BROWSER_PAGE);

  async function findWindow(): Promise<Page> {
    const page = await computer.page(WINDOW);
    page.on('pageerror', (error) => faults.push(String(error.stack)));
    page.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) faults.push(message.text());
    });
    return page;
  }

  /** Shows a script's text in place of the page, which may still be at work: what it stores must not reach the next. */
  async function leavePage(): Promise<void> {
    await main.goto(await main.evaluate(() => document.scripts[0]?.src ?? location.href));
  }

  async function load(): Promise<void> {
    await main.evaluate(() => {
      sessionStorage.clear();
      return dormeloDesktop?.keepWatch([]); // as at the end of the app
    });
    await main.goto(new URL('/', main.url()).href);
  }

  /** Loads the window as the app's next start does. */
  async function restart(accessToken?: string): Promise<void> {
    await leavePage();
    if (accessToken) {
      await main.evaluate((token) => dormeloDesktop?.secureStorage.set('accessToken', token), accessToken);
    }
    await load();
  }

  /** The same on a computer that has never seen the app, apart from these preferences. */
  async function startAnew(preferences: Record<string, string> = {}): Promise<void> {
    await leavePage();
    await main.evaluate(async (entries) => {
      await dormeloDesktop?.secureStorage.clear();
      localStorage.clear();
      for (const [name, value] of Object.entries(entries)) localStorage.setItem(`CapacitorStorage.${name}`, value);
    }, preferences);
    await load();
  }

  const current = (name: string) => main.locator(`.page-current[data-name=${name}]`);

  return {
    world,
    services,
    computer,
    get main(): Page {
      return main;
    },
    /** Errors of the page that nobody caught, and what its security policy has stopped. */
    faults,
    /** Closes the window; `reopened` waits for the next one. */
    close: () => main.close(),
    async reopened(): Promise<void> {
      main = await findWindow();
    },
    restart,
    startAnew,
    async signIn(preferences?: Record<string, string>): Promise<void> {
      services.set({ signIn: 'at once' });
      await startAnew(preferences);
      await current('monitor').waitFor();
    },
    /** The page that shows. */
    current,
    /** What the services were asked for under this name. */
    calls: (name: string) => services.log.filter((entry) => entry.name === name),
    /** The names of the stored tokens. */
    stored: () => main.evaluate(() => dormeloDesktop?.secureStorage.keys()),
    /** Closes what earlier sign-ins have left open in the system browser. */
    async closeBrowser(): Promise<void> {
      const pages = computer.browser.contexts().flatMap((context) => context.pages());
      await Promise.all(pages.filter((page) => BROWSER_PAGE.test(page.url())).map((page) => page.close()));
    },
    end: world.close,
  };
}

/** In the system browser: the identity provider's page, or the app's own after the sign-in. */
const BROWSER_PAGE = /^http:\/\/127\.0\.0\.1/;
/** Pages and calls of the identity provider. */
export const SIGN_IN_PAGE = /\/realms\/dormelo\//;
export const AUTHORIZE = 'GET /protocol/openid-connect/auth';
export const LOGOUT = 'POST /protocol/openid-connect/logout';
