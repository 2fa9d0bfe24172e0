import { mergeConfig } from 'vite';
import base from '../../vite.config.ts';

// The shipped build with one page more.
export default mergeConfig(base, {
  environments: { client: { build: { rolldownOptions: { input: { modules: 'test/module-page/index.html' } } } } },
});
