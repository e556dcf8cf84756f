import type { SchoolPlugin } from './plugin';

/** Entries that only some users and courses have. */
export const NOTICE: SchoolPlugin = {
  component: 'local_notice',
  addon: 'local_notice',
  handlers: {
    course: {
      registry: 'CoreCourseOptionsDelegate',
      displaydata: { title: 'pluginname', class: 'notice-tab' },
      method: 'mobile_course',
      init: 'mobile_only_biology',
    },
    profile: {
      registry: 'CoreUserDelegate',
      displaydata: { title: 'mine', icon: 'megaphone' },
      method: 'mobile_mine',
      restricttocurrentuser: true,
    },
  },
  lang: {
    en: { pluginname: 'Notices', mine: 'My notices' },
    tr: { pluginname: 'Duyurular', mine: 'Duyurularım' },
  },
  contents: {
    mobile_only_biology: () => ({ restrict: { courses: [2] } }),
    mobile_course: ({ courseid }) => ({
      html: `
        <p class="ion-padding">Notices of course {{ courseid }}. Read: {{ read }}</p>
        <ion-button (click)="read = read + 1">Read</ion-button>
        <ion-button (click)="refreshContent()">Again</ion-button>`,
      javascript: 'this.read = 0;',
      otherdata: { courseid },
    }),
    mobile_mine: ({ userid }) => ({
      html: '<p class="ion-padding">Yours: {{ userid }}</p>',
      otherdata: { userid },
    }),
  },
};
