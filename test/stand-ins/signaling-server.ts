import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server, type Socket } from 'socket.io';

const LONG_MS = 2 ** 30;

/** A signaling server that refuses handshakes as long as `refusal` is set. Virtual time never ends its connections. */
export async function startSignalingServer() {
  const http = createServer();
  const io = new Server(http, { pingInterval: LONG_MS, pingTimeout: LONG_MS - 1 });
  const server = {
    url: '',
    refusal: undefined as (Error & { data?: unknown }) | undefined,
    /** What the clients have said of themselves at each attempt. */
    handshakes: [] as Record<string, unknown>[],
    onConnection: (_: Socket): void => {},
    io,
    close: () => io.close(),
  };
  io.use((socket, next) => {
    server.handshakes.push(socket.handshake.auth);
    next(server.refusal);
  });
  io.on('connection', (socket) => server.onConnection(socket));
  await new Promise<void>((resolve) => http.listen(0, '127.0.0.1', resolve));
  server.url = `http://127.0.0.1:${(http.address() as AddressInfo).port}`;
  return server;
}
export type SignalingServer = Awaited<ReturnType<typeof startSignalingServer>>;

/** The next time that a socket, or the connection below it, raises an event. */
export const nextEvent = (
  emitter: { once(name: string, listener: (value: unknown) => void): unknown },
  name: string,
): Promise<unknown> => new Promise((resolve) => void emitter.once(name, resolve));
