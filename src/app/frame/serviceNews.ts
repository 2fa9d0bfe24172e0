// What the window's pollers have in common: the occasions on which they ask, and the answers that tell them to.
import { type AxiosInstance, type AxiosResponse, isAxiosError } from 'axios';
import { appPlugin } from '../platform/platformCore';

interface ReturnListeners {
  /** Somebody looks at the window again. */
  onUser(): void;
  onNetwork(): void;
}

/** `listening` settles once all listeners are in place. */
export function followReturns(
  owner: string,
  { onUser, onNetwork }: ReturnListeners,
  { page = document, view = window as EventTarget } = {},
) {
  const ended = new AbortController();
  const { signal } = ended;
  page.addEventListener('visibilitychange', () => page.visibilityState === 'visible' && onUser(), { signal });
  view.addEventListener('online', onNetwork, { signal });
  const listener = appPlugin.addListener('appStateChange', ({ isActive }) => isActive && onUser());
  return {
    listening: listener.then(
      () => {},
      (error: unknown) => console.debug(`[${owner}] appStateChange listener unavailable:`, error),
    ),
    stop(): void {
      ended.abort();
      listener.then((handle) => handle.remove()).catch(() => {});
    },
  };
}

/** Hands over every answer of the client, refusals included, and every failure. Returns a function that ends it. */
export function followAnswers(
  { interceptors }: Pick<AxiosInstance, 'interceptors'>,
  onAnswer: (answer: AxiosResponse) => void,
  onFailure: (error: unknown) => void = () => {},
): () => void {
  const interceptor = interceptors.response.use(
    (response) => {
      onAnswer(response);
      return response;
    },
    (error: unknown) => {
      if (isAxiosError(error) && error.response) onAnswer(error.response);
      onFailure(error);
      return Promise.reject(error);
    },
  );
  return () => interceptors.response.eject(interceptor);
}
