import eslint from '@eslint/js';
import angular from 'angular-eslint';
import tseslint from 'typescript-eslint';

/** The first screen would wait for the whole library. */
const WHOLE_IONIC = {
  name: '@ionic/angular',
  message:
    "The first screen would wait for the whole library. Import each part by itself, such as '@ionic/angular/ion-button', functions from '@ionic/core/components' and types from '@ionic/core'.",
};

/** The files of the lower floors that know something of a floor above them, and why they have to. */
const KNOW_UPPER_FLOORS = [
  // Modals show pages on stacks of their own.
  'src/providers/navigator.ts',
  'src/providers/navigator/overlays.ts',
  // Links in frames lead to screens of the app.
  'src/providers/utils/iframe.ts',
  // A tap on some texts opens a tooltip.
  'src/providers/utils/dom.ts',
];
const UPPER_FLOORS = '^@(app|addon|components|core|directives|pipes)\\b';
const KNOWS_UPPER_FLOORS = 'What everything stands on knows nothing of the screens and features above it.';

export default tseslint.config(
  { ignores: ['dist/', '.generated/', '.angular/', '.cache/', 'node_modules/', 'test-results/'] },
  eslint.configs.recommended,
  {
    files: ['**/*.ts'],
    extends: [...tseslint.configs.recommended, ...angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    languageOptions: { parserOptions: { projectService: true } },
    rules: {
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-empty-function': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', caughtErrors: 'none' }],
      // A promise that nobody waits for hides its failure: await it, return it, or say `void`.
      '@typescript-eslint/no-floating-promises': 'error',
      // Class and element names are a public interface for the templates and scripts that sites send.
      '@angular-eslint/component-class-suffix': 'off',
      '@angular-eslint/directive-class-suffix': 'off',
      '@angular-eslint/component-selector': 'off',
      '@angular-eslint/directive-selector': 'off',
      // Views are checked by default, because site scripts change plain fields.
      '@angular-eslint/prefer-on-push-component-change-detection': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
      '@angular-eslint/no-output-native': 'off',
      '@angular-eslint/no-input-rename': 'off',
      '@angular-eslint/no-output-rename': 'off',
      'no-console': 'error',
    },
  },
  {
    files: ['src/**/*.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': ['error', { paths: [WHOLE_IONIC] }],
    },
  },
  {
    files: ['src/device/**/*.ts', 'src/classes/**/*.ts', 'src/providers/**/*.ts'],
    ignores: ['**/*.spec.ts', ...KNOW_UPPER_FLOORS],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          paths: [WHOLE_IONIC],
          patterns: [{ regex: UPPER_FLOORS, message: KNOWS_UPPER_FLOORS }],
        },
      ],
      'no-restricted-syntax': [
        'error',
        {
          selector: `ImportExpression[source.value=/${UPPER_FLOORS}/]`,
          message: KNOWS_UPPER_FLOORS,
        },
      ],
    },
  },
  {
    files: ['**/*.html'],
    extends: [...angular.configs.templateRecommended, ...angular.configs.templateAccessibility],
  },
  {
    files: ['scripts/**', '*.js', '**/*.mjs'],
    languageOptions: {
      globals: {
        process: 'readonly',
        console: 'readonly',
        URL: 'readonly',
        clearTimeout: 'readonly',
        setTimeout: 'readonly',
        fetch: 'readonly',
      },
    },
  },
  {
    // Parts of these run in pages.
    files: ['scripts/webkit/**'],
    rules: { 'no-undef': 'off' },
  },
);
