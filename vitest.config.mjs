import { buildDevSite } from './scripts/lib/dev-site.mjs';

const { answerTests } = await buildDevSite();

/** Unit tests find the development site below /site/: see `TestServer`. */
export default {
  test: {
    // A language or a clock that one file leaves behind must not reach the next.
    isolate: true,
    // What services log is worth reading only where a test fails.
    silent: 'passed-only',
    // A busy machine is no fault of the code.
    testTimeout: 20_000,
  },
  plugins: [
    {
      name: 'development-site',
      configureServer: ({ middlewares }) => void middlewares.use('/site', answerTests),
    },
  ],
};
