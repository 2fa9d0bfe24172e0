import base from '../../vite.config.ts';

// Only this page, and none of the app's own.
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
