import { buildDevSite } from './scripts/lib/dev-site.mjs';

const { answerTests } = await buildDevSite();

/** Unit tests find the development site below /site/: see `TestServer`. */
export default {
  // What services log is worth reading only where a test fails.
  test: { silent: 'passed-only' },
  plugins: [
    {
      name: 'development-site',
      configureServer: ({ middlewares }) => void middlewares.use('/site', answerTests),
    },
  ],
};
