// Plays the system browser at a sign-in: follows redirects, keeps cookies and submits forms as they are.

interface Cookie {
  value: string;
  path: string;
}

export class SignInBrowser {
  readonly #cookies = new Map<string, Cookie>();

  /**
   * Opens the address and goes on until a page has neither a redirect nor a form. 'fields' are typed into forms.
   * With 'stopAt', an address that begins so is given back instead of being opened.
   */
  async open(address: string, options: { fields?: Record<string, string>; stopAt?: string } = {}): Promise<string> {
    let url = address;
    let form: URLSearchParams | undefined;
    for (let steps = 0; steps < 20; steps += 1) {
      if (options.stopAt && url.startsWith(options.stopAt)) return url;
      const answer: Response = await fetch(url, {
        method: form ? 'POST' : 'GET',
        body: form,
        redirect: 'manual',
        headers: { cookie: this.#cookiesFor(url) },
      });
      this.#keep(answer);
      form = undefined;
      const next = answer.headers.get('location');
      const page = await answer.text();
      if (answer.status >= 400) throw new Error(`${answer.status} from ${url}`);
      if (next) {
        url = new URL(next, url).href;
      } else if (page.includes('<form')) {
        url = new URL(/<form[^>]*action="([^"]*)"/.exec(page)?.[1] ?? '', url).href;
        form = new URLSearchParams({ ...hiddenFields(page), ...options.fields });
      } else {
        return url;
      }
    }
    throw new Error(`The sign-in went round in circles at ${url}`);
  }

  #keep(answer: Response): void {
    for (const cookie of answer.headers.getSetCookie()) {
      const [pair = '', ...attributes] = cookie.split('; ');
      const [name = '', value = ''] = pair.split('=');
      const path = attributes.find((item) => item.startsWith('path='))?.slice(5) ?? '/';
      if (value) this.#cookies.set(`${name} ${path}`, { value, path });
      else this.#cookies.delete(`${name} ${path}`);
    }
  }

  #cookiesFor(url: string): string {
    const { pathname } = new URL(url);
    return [...this.#cookies]
      .filter(([, { path }]) => pathname.startsWith(path))
      .map(([key, { value }]) => `${key.split(' ')[0]}=${value}`)
      .join('; ');
  }
}

function hiddenFields(page: string): Record<string, string> {
  const inputs = [...page.matchAll(/<input[^>]*>/g)].map(([input]) => ({
    name: /name="([^"]*)"/.exec(input)?.[1] ?? '',
    value: /value="([^"]*)"/.exec(input)?.[1] ?? '',
  }));
  return Object.fromEntries(inputs.map(({ name, value }) => [name, value]));
}
