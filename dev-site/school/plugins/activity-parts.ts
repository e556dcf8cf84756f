import type { CoreSitePluginsRegistry } from '../../../src/core/siteplugins/site-functions';

// Plugins that extend activities. The script of each returns what the app needs from the plugin.

export const SLIDER = makePart(
  'qtype_slider',
  'CoreQuestionDelegate',
  'Slider',
  `<div [innerHTML]="question.text"></div>
   <input type="range" aria-label="Answer" max="100" [name]="'q' + attemptId + ':' + question.slot + '_answer'">`,
);

export const CAREFUL = makePart(
  'qbehaviour_careful',
  'CoreQuestionBehaviourDelegate',
  'Careful',
  "<ion-button (click)=\"buttonClicked.emit({ name: '-careful', value: '1' })\">Think again</ion-button>",
);

export const HONOUR = makePart(
  'quizaccess_honour',
  'AddonModQuizAccessRuleDelegate',
  'Word of honour',
  '<ion-item [formGroup]="form"><ion-input label="Your name, as a promise" formControlName="honour"></ion-input></ion-item>',
  `({
    componentCreated: ({ form, FormBuilder }) => form.addControl('honour', FormBuilder.control('')),
  })`,
);

export const LINK = makePart(
  'assignsubmission_link',
  'AddonModAssignSubmissionDelegate',
  'Link',
  `<ion-item>
     <input *ngIf="edit" type="url" name="link" aria-label="Link" [value]="linkOf(plugin)">
     <a *ngIf="!edit" core-link [href]="linkOf(plugin)">{{ linkOf(plugin) }}</a>
   </ion-item>`,
  `linkOf = plugin => plugin.editorfields?.[0]?.text ?? '';
   ({
     linkOf,
     isEmpty: (assign, plugin) => !linkOf(plugin),
     hasDataChanged: (assign, submission, plugin, input) => input.link !== linkOf(plugin),
     prepareSubmissionData: (assign, submission, plugin, input, data) => { data.link = input.link },
   })`,
);

export const STARS = makePart(
  'assignfeedback_stars',
  'AddonModAssignFeedbackDelegate',
  'Stars',
  // Its script has no functions for storing and sending the stars, so the app doesn't let teachers change them.
  '<ion-item><ion-label>Stars: {{ plugin.editorfields?.[0]?.text || 0 }}</ion-label></ion-item>',
);

export const THUMBS = makePart(
  'workshopform_thumbs',
  'AddonWorkshopAssessmentStrategyDelegate',
  'Thumbs',
  `<ion-item *ngFor="let value of selectedValues; let i = index">
     <ion-checkbox [(ngModel)]="value.up" [disabled]="!edit">{{ assessment.form.fields[i].description }}</ion-checkbox>
   </ion-item>`,
  `({
    getOriginalValues: async form => form.fields.map((field, i) => ({ up: form.current[i]?.grade === '1' })),
    hasDataChanged: (before, now) => before.some((value, i) => value.up !== now[i].up),
    prepareAssessmentData: async values =>
      Object.fromEntries(values.map((value, i) => ['grade__idx_' + i, value.up ? 1 : 0])),
  })`,
);

export interface ActivityPart {
  component: string;
  addon: string;
  handlers: { part: { registry: CoreSitePluginsRegistry; init: string } };
  lang: { en: { pluginname: string } };
  contents: { mobile_init: () => { html: string; javascript?: string } };
}

function makePart(
  component: string,
  registry: CoreSitePluginsRegistry,
  pluginname: string,
  html: string,
  javascript?: string,
): ActivityPart {
  return {
    component,
    addon: component,
    handlers: { part: { registry, init: 'mobile_init' } },
    lang: { en: { pluginname } },
    contents: { mobile_init: () => ({ html, javascript }) },
  };
}
