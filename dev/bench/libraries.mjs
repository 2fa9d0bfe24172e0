// Builds the window in memory and prints, as JSON, how much of each of the given files comes from which library. Sizes
// are those of the compressed file; a library's share in it is that of its own code, compressed alone.
import { gzipSync } from 'node:zlib';
import { createBuilder } from 'vite';

const files = new Set(process.argv.slice(2));
const sizes = {};
const add = (name, bytes) => {
  sizes[name] = (sizes[name] ?? 0) + bytes;
};

const libraryOf = (id) => /.*\/node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1] ?? "the window's own code";

const builder = await createBuilder({ logLevel: 'error', build: { write: false } });
const { output } = await builder.build(builder.environments.client);
for (const item of output) {
  if (!files.delete(item.fileName)) continue;
  const size = gzipSync(item.type === 'chunk' ? item.code : item.source).length;
  if (item.type === 'asset') {
    add(item.fileName.endsWith('.css') ? 'stylesheets' : 'pictures and fonts', size);
    continue;
  }
  const code = {};
  for (const [id, module] of Object.entries(item.modules)) {
    const library = libraryOf(id);
    code[library] = (code[library] ?? '') + (module.code ?? '');
  }
  const parts = Object.entries(code).map(([library, text]) => [library, gzipSync(text).length]);
  const whole = parts.reduce((sum, [, part]) => sum + part, 0);
  for (const [library, part] of parts) add(library, (size * part) / whole);
}
if (files.size > 0) throw new Error(`The build has no ${[...files].join(', ')}.`);
console.info(JSON.stringify(sizes));
