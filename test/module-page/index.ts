// Runs single modules of the window in a page that is built and served like the real ones, under the same policy. Each
// is loaded when a test asks for it, so that one can change without the others.
const modules = {
  peer: () => import('./peer'),
  replay: () => import('./replay'),
  tile: () => import('./tile'),
  telemetry: () => import('../../src/app/telemetry'),
  talk: () => import('./talk'),
  viewer: () => import('./viewer'),
};

export {}; // only a module may add to the global scope

declare global {
  var windowModules: typeof modules;
}
globalThis.windowModules = modules;
