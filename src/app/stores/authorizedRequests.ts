import { AxiosError, type AxiosInstance, CanceledError, type InternalAxiosRequestConfig, isAxiosError } from 'axios';
import { apiBase } from '../config';
import { httpClient, isApiRequest } from '../services/httpClient';
import { followSession } from '../services/sessionGeneration';
import { useAuthStore } from './auth';

/** A token that the service refuses is renewed although it seems good, but not over and over. */
const REFUSED_TOKEN_GAP_MS = 300_000;

const authorization = ({ headers }: InternalAxiosRequestConfig): string => String(headers.get('Authorization') ?? '');

/** From here on every request for the user carries a token that counts, whatever its caller has at hand. */
export function authorizeRequests(instance: AxiosInstance = httpClient, base = apiBase): void {
  const auth = useAuthStore();
  let refusedAt = Number.NEGATIVE_INFINITY;
  let renewal: Promise<boolean> | undefined;
  /** Whether the user who made a request is still the one signed in. */
  const sessions = new WeakMap<object, () => boolean>();

  instance.interceptors.request.use(async (request) => {
    if (!isApiRequest(request, base) || !authorization(request).startsWith('Bearer')) return request;
    const isCurrent = followSession();
    const token = await auth.freshToken();
    if (!isCurrent() || !auth.hasSession()) throw new CanceledError('Nobody is signed in any more', request);
    // Without the identity provider the service is out of reach, too, and that is what the user is told.
    if (!token) throw new AxiosError('The session cannot be renewed now', AxiosError.ERR_NETWORK, request);
    request.headers.set('Authorization', `Bearer ${token}`);
    sessions.set(request, isCurrent);
    return request;
  });

  instance.interceptors.response.use(undefined, async (error: unknown) => {
    if (!isAxiosError(error) || error.response?.status !== 401 || !error.config) throw error;
    const isCurrent = sessions.get(error.config);
    if (!isCurrent?.()) throw error;
    if (authorization(error.config) === `Bearer ${auth.token}`) {
      if (performance.now() - refusedAt >= REFUSED_TOKEN_GAP_MS) {
        refusedAt = performance.now();
        renewal = auth.refreshTheToken();
      }
      await renewal; // a page asks for several things at once
      if (authorization(error.config) === `Bearer ${auth.token}` || !isCurrent()) throw error;
    }
    return instance.request(error.config);
  });
}
