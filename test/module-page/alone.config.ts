import base from '../../vite.config.ts';

// Only the page for tests of single modules.
const { client, ...environments } = base.environments ?? {};
export default {
  ...base,
  environments: {
    ...environments,
    client: {
      ...client,
      build: { ...client?.build, rolldownOptions: { input: { modules: 'test/module-page/index.html' } } },
    },
  },
};
