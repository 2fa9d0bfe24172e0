import { Manager, Socket } from 'socket.io-client';

/** The client's end of a signaling socket, without a network. The test plays the server. */
export class FakeSocket extends Socket {
  static count = 0;
  readonly sent: [name: string, body: { [field: string]: unknown }][] = [];

  constructor() {
    super(new Manager('', { autoConnect: false }), '/');
  }
  /** Its client tries again by itself. */
  override get active(): boolean {
    return true;
  }
  get registrations(): number {
    return this.sent.filter(([name]) => name === 'register').length;
  }
  override emit(name: string, ...body: unknown[]): this {
    this.sent.push([name, body[0] as { [field: string]: unknown }]);
    return this;
  }
  override connect(): this {
    FakeSocket.count += 1;
    this.id = `viewer${FakeSocket.count}`;
    this.connected = true;
    this.receive('connect');
    return this;
  }
  override disconnect(): this {
    if (this.connected) this.lose('io client disconnect');
    return this;
  }
  lose(reason = 'transport close'): void {
    this.connected = false;
    this.receive('disconnect', reason);
  }
  receive(name: string, ...body: unknown[]): void {
    for (const listener of this.listeners(name)) listener(...body);
  }
}
