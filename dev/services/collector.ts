// The telemetry collector: takes every batch and keeps its items in a form that is easy to search.

import { type HttpService, sendJson, startHttp } from './http';
import type { TelemetryItem, World } from './world';

/**
 * A batch posted to /collect may hold four kinds of entries, which itemsOf() flattens into one
 * list of items with a kind, a name and values. The list goes to world.report in a single call,
 * and the sender gets 202 without a body. Other routes and bodies that aren't JSON are turned away
 * before anything is reported.
 */
type Fields = Record<string, unknown>;
interface Batch {
  events?: { name: string; attributes?: Fields }[];
  measurements?: { type: string; values: Fields; context?: Fields }[];
  exceptions?: { type: string; value: string; context?: Fields }[];
  logs?: { message: string; level: string; context?: Fields }[];
}

/**
 * Missing lists count as empty. The context is spread first, so an entry's own data wins over a
 * context field of the same name: context { a: 1 } with values { a: 2 } gives a: 2.
 */
const itemsOf = ({ events = [], measurements = [], exceptions = [], logs = [] }: Batch): TelemetryItem[] => [
  ...events.map(({ name, attributes }) => ({ kind: 'event' as const, name, values: { ...attributes } })),
  ...measurements.map(({ type, values, context }) => ({
    kind: 'measurement' as const,
    name: type,
    values: { ...context, ...values },
  })),
  ...exceptions.map(({ type, value, context }) => ({
    kind: 'exception' as const,
    name: type,
    values: { ...context, value },
  })),
  ...logs.map(({ message, level, context }) => ({
    kind: 'log' as const,
    name: message,
    values: { ...context, level },
  })),
];

export function startCollector({ world, port = 0 }: { world: World; port?: number }): Promise<HttpService> {
  return startHttp(
    world,
    {
      service: 'collector',
      port,
      methods: 'POST',
      requestHeaders: 'Content-Type, x-faro-session-id, Idempotency-Key',
    },
    ({ name, body, response }) => {
      if (name !== 'POST /collect') return sendJson(response, 404, { message: 'Not found' });
      // A Buffer means the body came as some other type, so it has no lists to read.
      if (!body || Buffer.isBuffer(body)) return sendJson(response, 400, { message: 'JSON was expected' });
      world.report(itemsOf(body as Batch));
      sendJson(response, 202);
    },
  );
}
