import type { SchoolPlugin } from './plugin';

/** A block that counts the requests for its contents. */
export const MOTTO: SchoolPlugin = {
  component: 'block_motto',
  addon: 'block_motto',
  handlers: { block: { registry: 'CoreBlockDelegate', method: 'mobile_view' } },
  lang: { en: { pluginname: 'Motto' } },
  contents: {
    mobile_view: ({ contextlevel }, { state }) => ({
      html: `
        <ion-card><ion-card-content>
          Slow is smooth. For the {{ contextlevel }}, number {{ asked }}
        </ion-card-content></ion-card>`,
      otherdata: {
        contextlevel,
        asked: state.calls.filter(name => name === 'tool_mobile_get_content').length,
      },
    }),
  },
};

/** A block that shows only a title, which opens its contents. */
export const LIBRARY: SchoolPlugin = {
  component: 'block_library',
  addon: 'block_library',
  handlers: {
    block: { registry: 'CoreBlockDelegate', displaydata: { type: 'title' }, method: 'mobile_view' },
  },
  lang: { en: { pluginname: 'Opening hours of the library' } },
  contents: { mobile_view: () => ({ html: '<p class="ion-padding">Open until eight.</p>' }) },
};

/** A block that shows the HTML of the site's own page. */
export const WEATHER: SchoolPlugin = {
  component: 'block_weather',
  addon: 'block_weather',
  handlers: { block: { registry: 'CoreBlockDelegate', displaydata: { type: 'prerendered' } } },
  lang: { en: { pluginname: 'Weather' } },
  blockContents: { title: 'Weather', content: '<p>Wind from the <strong>south</strong></p>', footer: '' },
};
