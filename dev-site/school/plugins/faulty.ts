import type { SchoolPlugin } from './plugin';

/** Pages with one fault each. It mustn't affect the rest of the app. */
export const FAULTY: SchoolPlugin = {
  component: 'local_faulty',
  addon: 'local_faulty',
  handlers: {
    template: {
      registry: 'CoreMainMenuDelegate',
      displaydata: { title: 'template' },
      method: 'broken_template',
      // Only this entry is a tab. The others are in the menu "More".
      priority: 750,
    },
    expression: {
      registry: 'CoreMainMenuDelegate',
      displaydata: { title: 'expression' },
      method: 'broken_expression',
    },
    script: { registry: 'CoreMainMenuDelegate', displaydata: { title: 'script' }, method: 'broken_script' },
    init: { registry: 'CoreMainMenuDelegate', displaydata: { title: 'init' }, init: 'missing' },
  },
  lang: {
    en: {
      template: 'Broken template',
      expression: 'Broken expression',
      script: 'Broken script',
      init: 'Never seen',
    },
  },
  contents: {
    broken_template: () => ({ html: '<p>{{ unclosed </p> @if (' }),
    broken_expression: () => ({ html: '<p>Before</p><p>{{ nothing.there }}</p>' }),
    broken_script: () => ({
      html: '<p>The template stands: {{ before }}</p>',
      javascript: 'this.before = "yes"; missing.function(); this.before = "no";',
    }),
  },
};
