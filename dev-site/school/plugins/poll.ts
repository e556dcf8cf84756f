import type { SiteState } from '../../state';
import { featureState } from '../../state';
import { Refusal } from '../../call';
import type { SchoolPlugin } from './plugin';

interface Poll {
  /** User id to answer. */
  votes: Map<number, string>;
  comments: string[];
  views: number;
}

const OPTIONS = ['Onion', 'Moss', 'Yeast'];

/** The comment contains template syntax, which must be shown as text. */
const getPoll = featureState((): Poll => ({
  votes: new Map(),
  comments: ['I like {{ 6 * 7 }} cells'],
  views: 0,
}));

function countVotes(state: SiteState): { name: string; votes: number }[] {
  const votes = [...getPoll(state).votes.values()];

  return OPTIONS.map(name => ({ name, votes: votes.filter(vote => vote === name).length }));
}

/** An activity: people vote, see the result, and comment on it. */
export const POLL: SchoolPlugin = {
  component: 'mod_poll',
  addon: 'mod_poll',
  handlers: {
    activity: {
      registry: 'CoreCourseModuleDelegate',
      displaydata: { class: 'poll-row' },
      method: 'mobile_view',
      init: 'mobile_init',
      offlinefunctions: { mobile_view: [], mobile_comments: [], mod_poll_get_result: ['cmid'] },
    },
  },
  lang: {
    en: { pluginname: 'Poll', vote: 'Vote', comments: 'Comments', chosen: 'You chose {$a}.', send: 'Send' },
    tr: {
      pluginname: 'Anket',
      vote: 'Oy ver',
      comments: 'Yorumlar',
      chosen: 'Seçiminiz: {$a}.',
      send: 'Gönder',
    },
  },
  styles: '.poll-result { font-weight: 700; background-image: url("dots.png") }',
  contents: {
    mobile_init: () => ({
      javascript: `
        pollInit = { percent: (part, all) => all ? Math.round(100 * part / all) + ' %' : '0 %' };
        pollInit`,
    }),
    mobile_view: ({ cmid }, { state, user }) => ({
      html: `
        <p class="ion-padding-horizontal" core-site-plugins-call-ws-on-load name="mod_poll_view" [params]="{ cmid: cmid }"
          [preSets]="{ getFromCache: 0, saveToCache: 0 }">Which cells shall we look at?</p>
        <form name="poll">
          <label *ngFor="let option of options" class="ion-padding-horizontal">
            <input type="radio" name="answer" [value]="option.name" (change)="choose(option.name)"> {{ option.name }}
            <span class="poll-result">{{ percent(option.votes, total) }}</span><br>
          </label>
        </form>
        <p class="ion-padding-horizontal" *ngIf="chosen">{{ 'plugin.mod_poll.chosen' | translate: { $a: chosen } }}</p>
        <ion-button core-site-plugins-call-ws name="mod_poll_vote" [params]="{ cmid: cmid }" form="poll"
          [preSets]="{ getFromCache: 0, saveToCache: 0 }" confirmMessage successMessage refreshOnSuccess="true">
          {{ 'plugin.mod_poll.vote' | translate }}
        </ion-button>
        <ion-button core-site-plugins-new-content method="mobile_comments" [preSets]="{ getFromCache: 0 }"
          [args]="{ courseid: courseId, cmid: cmid }" title="plugin.mod_poll.comments">
          {{ 'plugin.mod_poll.comments' | translate }}
        </ion-button>`,
      javascript: `
        this.total = this.options.reduce((sum, option) => sum + option.votes, 0);
        this.choose = name => this.chosen = name;`,
      otherdata: { cmid, options: countVotes(state), chosen: getPoll(state).votes.get(user.id) ?? '' },
      files: [],
    }),
    mobile_comments: ({ cmid }, { state }) => ({
      html: `
        <ion-list><ion-item *ngFor="let comment of comments"><ion-label>{{ comment }}</ion-label></ion-item></ion-list>
        <form name="poll"><ion-item><ion-input name="text" aria-label="Comment"></ion-input></ion-item></form>
        <ion-button core-site-plugins-call-ws name="mod_poll_comment" [params]="{ cmid: cmid }" form="poll"
          [preSets]="{ getFromCache: 0, saveToCache: 0 }" goBackOnSuccess="true">
          {{ 'plugin.mod_poll.send' | translate }}
        </ion-button>`,
      otherdata: { cmid, comments: getPoll(state).comments },
    }),
  },
  functions: {
    mod_poll_view: (_params, { state }) => ({ views: ++getPoll(state).views }),
    mod_poll_get_result: (_params, { state }) => ({ options: countVotes(state) }),
    mod_poll_vote: ({ answer }: { answer?: string }, { state, user }) => {
      if (!OPTIONS.includes(answer ?? '')) {
        throw new Refusal('noanswer', 'Choose one of the cells first.');
      }
      getPoll(state).votes.set(user.id, answer!);

      // Some functions return little, and others null.
      return true;
    },
    mod_poll_comment: ({ text }: { text: string }, { state }) => {
      getPoll(state).comments.push(text);

      return null;
    },
  },
  modules: [
    {
      course: 2,
      section: 21,
      module: {
        cmid: 190,
        instance: 190,
        modname: 'poll',
        name: 'Which cells shall we look at?',
        description: '<p>We take the winner to the microscope.</p>',
        groupmode: 0,
        files: [],
        completion: 0,
      },
    },
  ],
};
