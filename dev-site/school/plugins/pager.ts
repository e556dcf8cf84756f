import type { SchoolPlugin } from './plugin';

/** A way to deliver notifications. */
export const PAGER: SchoolPlugin = {
  component: 'message_pager',
  addon: 'message_pager',
  handlers: {
    output: {
      registry: 'AddonMessageOutputDelegate',
      displaydata: { title: 'pluginname', icon: 'call' },
      method: 'mobile_settings',
    },
  },
  lang: { en: { pluginname: 'Pager' } },
  contents: {
    mobile_settings: () => ({ html: '<p class="ion-padding">Your pager has the number 117.</p>' }),
  },
};
