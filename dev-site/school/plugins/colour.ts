import type { SchoolPlugin } from './plugin';

/** A type of profile field. */
export const COLOUR: SchoolPlugin = {
  component: 'profilefield_colour',
  addon: 'profilefield_colour',
  handlers: { field: { registry: 'CoreUserProfileFieldDelegate', init: 'mobile_field' } },
  lang: { en: { pluginname: 'Colour' } },
  contents: {
    mobile_field: () => ({
      html: `
        <ion-item>
          <ion-label><h2>{{ field.name }}</h2><p>{{ nameOf(field.value) }}</p></ion-label>
        </ion-item>`,
      javascript: `({ nameOf: value => ({ '#008000': 'Green' })[value] || value })`,
    }),
  },
  profileField: { type: 'colour', shortname: 'team', name: 'Colour of the team', value: '#008000' },
};
