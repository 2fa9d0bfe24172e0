// Runs single modules of the window in a page that is built and served like the real ones, under the same policy. Each is
// loaded when a test asks for it, so that one can change without the others.
const bench = {
  peer: () => import('./bench/peer'),
  replay: () => import('./bench/replay'),
  tile: () => import('./bench/tile'),
  telemetry: () => import('../src/app/telemetry'),
  talk: () => import('./bench/talk'),
  viewer: () => import('./bench/viewer'),
};

export {}; // only a module may add to the global scope

declare global {
  var dormeloBench: typeof bench;
}
globalThis.dormeloBench = bench;
