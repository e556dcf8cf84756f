import type { SchoolPlugin } from './plugin';

const displaydata = { title: 'pluginname', icon: 'restaurant' };

/** Adds an entry to each menu that plugins can extend. */
export const CANTEEN: SchoolPlugin = {
  component: 'local_canteen',
  addon: 'local_canteen',
  handlers: {
    menu: { registry: 'CoreMainMenuDelegate', displaydata, method: 'mobile_today', priority: 750 },
    settings: { registry: 'CoreSettingsDelegate', displaydata, method: 'mobile_settings' },
    course: {
      registry: 'CoreCourseOptionsDelegate',
      displaydata,
      method: 'mobile_after_class',
      ismenuhandler: true,
    },
  },
  lang: {
    en: { pluginname: 'Canteen', today: 'Today: {$a}' },
    tr: { pluginname: 'Yemekhane', today: 'Bugün: {$a}' },
  },
  contents: {
    mobile_today: () => ({
      html: `<p class="ion-padding">{{ 'plugin.local_canteen.today' | translate: { $a: dish } }}</p>`,
      otherdata: { dish: 'Lentil soup' },
    }),
    mobile_settings: () => ({ html: '<p class="ion-padding">You eat everything.</p>' }),
    mobile_after_class: ({ courseid }) => ({
      html: '<p class="ion-padding">After course {{ courseid }} there is tea.</p>',
      otherdata: { courseid },
    }),
  },
};
