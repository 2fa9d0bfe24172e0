import { AxiosError, type AxiosInstance, type InternalAxiosRequestConfig } from 'axios';

export interface Answer {
  status?: number;
  data?: unknown;
  headers?: Record<string, string>;
}
type Respond = (name: string, request: InternalAxiosRequestConfig) => Answer | undefined | Promise<Answer | undefined>;

/**
 * Answers a client's requests in place of the account API. `respond` gets names such as "GET /user/cameras"; without an
 * answer of its own the network is gone. Returns the names of the requests, in their order.
 */
export function answerRequests(client: AxiosInstance, respond: Respond): string[] {
  const seen: string[] = [];
  client.defaults.adapter = async (request) => {
    const { pathname, search } = new URL(client.getUri(request));
    const name = `${request.method?.toUpperCase()} ${pathname}${search}`;
    seen.push(name);
    const answer = await respond(name, request);
    if (!answer) throw new AxiosError('Network Error', AxiosError.ERR_NETWORK, request, {});
    const { status = 200, data = {}, headers = {} } = answer;
    const response = { status, statusText: '', data, headers, config: request };
    if (request.validateStatus?.(status) ?? true) return response;
    throw new AxiosError(`Request failed with status code ${status}`, undefined, request, {}, response);
  };
  return seen;
}
