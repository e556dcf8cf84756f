import {
  AddonModWikiEditPageParams,
  AddonModWikiNewPageParams,
  AddonModWikiPageAnswer,
  AddonModWikiPageContentsAnswer,
  AddonModWikiPageForEditingAnswer,
  AddonModWikiPageForEditingParams,
  AddonModWikiPageParams,
  AddonModWikiSubwikiFilesAnswer,
  AddonModWikiSubwikiPagesAnswer,
  AddonModWikiSubwikiPagesParams,
  AddonModWikiSubwikiParams,
  AddonModWikiSubwikiRecord,
  AddonModWikiSubwikisAnswer,
  AddonModWikiSubwikisParams,
  EDIT_PAGE,
  GET_PAGE_CONTENTS,
  GET_PAGE_FOR_EDITING,
  GET_SUBWIKIS,
  GET_SUBWIKI_FILES,
  GET_SUBWIKI_PAGES,
  GET_WIKIS,
  NEW_PAGE,
  VIEW_PAGE,
  VIEW_WIKI,
} from '../../src/addon/mod/wiki/site-functions';
import { CallContext, Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import type { SchoolCourse, SchoolModule } from '../school/courses';
import { TAGS } from '../school/tags';
import { INDIVIDUAL_WIKIS, SUBWIKIS, SchoolSubwiki, SchoolWikiPage } from '../school/wikis';
import { SiteState, featureState } from '../state';
import { list, view } from './activities';
import { completeModule } from './completion';
import { describeTag } from './tags';
import { noteUpdate } from './updates';

const getSubwikis = featureState((): SchoolSubwiki[] => structuredClone(SUBWIKIS));

/** How long somebody keeps a page without a sign of life, in seconds. */
const LOCK_TIME = 60;

/** A heading, as it begins a section. */
const HEADING = /<h3>(.*?)<\/h3>/g;

/** What a user may see of a wiki. Parts without a page have no id. */
type Place = Omit<AddonModWikiSubwikiRecord, 'wikiid'>;

export const WIKI_FUNCTIONS: UserFunctions = {
  [GET_WIKIS]: list('wiki'),
  [VIEW_WIKI]: view('wiki'),
  [VIEW_PAGE]: ({ pageid }: Sent<AddonModWikiPageParams>, context): object => {
    completeModule(context.state, context.user.id, findPage(pageid, context).subwiki.cmid);

    return { status: true, warnings: [] };
  },
  [GET_SUBWIKIS]: ({ wikiid }: Sent<AddonModWikiSubwikisParams>, context): AddonModWikiSubwikisAnswer => ({
    subwikis: listPlaces(wikiid, context).map(place => ({ ...place, wikiid: Number(wikiid) })),
    warnings: [],
  }),
  [GET_SUBWIKI_PAGES]: (
    params: Sent<AddonModWikiSubwikiPagesParams>,
    context,
  ): AddonModWikiSubwikiPagesAnswer => {
    const { id } = findPlace(params, context);
    const pages = getSubwikis(context.state).find(subwiki => subwiki.id === id)?.pages ?? [];

    return {
      pages: pages.map((page, index) => ({
        id: page.id,
        subwikiid: id,
        title: page.title,
        firstpage: index === 0,
        contentsize: page.content.length,
      })),
      warnings: [],
    };
  },
  [GET_SUBWIKI_FILES]: (params: Sent<AddonModWikiSubwikiParams>, context): AddonModWikiSubwikiFilesAnswer => {
    const { id } = findPlace(params, context);
    const subwiki = getSubwikis(context.state).find(one => one.id === id);
    const names = subwiki?.pages.flatMap(({ content }) => content.match(/(?<=@@PLUGINFILE@@\/)[^"]+/g) ?? []);

    return {
      files: Array.from(new Set(names), name =>
        context.state.files.describe(`${getFolder(subwiki!)}/${name}`, context.root),
      ),
      warnings: [],
    };
  },
  [GET_PAGE_CONTENTS]: (
    { pageid }: Sent<AddonModWikiPageParams>,
    context,
  ): AddonModWikiPageContentsAnswer => {
    const { page, subwiki, module } = findPage(pageid, context);

    return {
      page: {
        id: page.id,
        wikiid: module.instance,
        subwikiid: subwiki.id,
        groupid: subwiki.groupId,
        userid: subwiki.userId,
        title: page.title,
        cachedcontent: render(page, subwiki, context),
        tags: TAGS.filter(({ id }) => page.tags.includes(id)).map(describeTag),
      },
      warnings: [],
    };
  },
  [GET_PAGE_FOR_EDITING]: (
    { pageid, section, lockonly }: Sent<AddonModWikiPageForEditingParams>,
    context,
  ): AddonModWikiPageForEditingAnswer => {
    const { page } = lock(pageid, context);

    return {
      pagesection: {
        version: page.version,
        ...(lockonly === '0' && {
          content: section ? getSection(page, section) : page.content,
          contentformat: 'html',
        }),
      },
      warnings: [],
    };
  },
  [NEW_PAGE]: (params: Sent<AddonModWikiNewPageParams>, context): AddonModWikiPageAnswer => {
    const { state } = context;
    const { module } = findWiki(params.wikiid, state);
    const place = findPlace(params, context);
    if (!place.canedit) {
      throw new Refusal('cannoteditpage', 'You may not write here.');
    }
    let subwiki = getSubwikis(state).find(({ id }) => id === place.id);
    if (!subwiki) {
      const { groupid: groupId, userid: userId } = place;
      subwiki = { id: state.newId(), cmid: module.cmid, groupId, userId, pages: [] };
      getSubwikis(state).push(subwiki);
    }
    const { title, content } = params;
    if (subwiki.pages.some(page => page.title === title)) {
      throw new Refusal('pageexists', 'There is a page with this title already.');
    }
    const page: SchoolWikiPage = { id: state.newId(), title, content, tags: [], version: 1 };
    subwiki.pages.push(page);
    noteUpdate(state, module.cmid, 'pages');

    return { pageid: page.id, warnings: [] };
  },
  [EDIT_PAGE]: (
    { pageid, content, section }: Sent<AddonModWikiEditPageParams>,
    context,
  ): AddonModWikiPageAnswer => {
    const { page, subwiki } = lock(pageid, context);
    page.content = section ? page.content.replace(getSection(page, section), () => content) : content;
    page.version++;
    page.lock = undefined;
    noteUpdate(context.state, subwiki.cmid, 'pages');

    return { pageid: page.id, warnings: [] };
  },
};

function findWiki(instance: string, state: SiteState): { course: SchoolCourse; module: SchoolModule } {
  const cmid = state.courses
    .flatMap(({ sections }) => sections.flatMap(({ modules }) => modules))
    .find(module => module.modname === 'wiki' && module.instance === Number(instance))?.cmid;
  const found = state.findModule(cmid ?? 0);
  if (!found) {
    throw new Refusal('invalidrecord', 'This wiki does not exist.');
  }

  return found;
}

/** The parts of a wiki: of all, of each group, or of each person. Who is no teacher only sees the own one of a person. */
function listPlaces(wikiId: string, { state, user }: UserCallContext): Place[] {
  const { course, module } = findWiki(wikiId, state);
  const isTeacher = course.teachers.includes(user.id);
  const isVisible = isTeacher || module.groupmode === 2;
  const groups = module.groupmode
    ? course.groups.filter(({ members }) => isVisible || members.includes(user.id))
    : [{ id: 0, members: course.students }];

  return groups.flatMap(({ id: groupid, members }) => {
    const isMember = isTeacher || !groupid || members.includes(user.id);
    const people = INDIVIDUAL_WIKIS.includes(module.cmid) ? (isTeacher ? members : [user.id]) : [0];

    return people.map(userid => ({
      id:
        getSubwikis(state).find(
          subwiki => subwiki.cmid === module.cmid && subwiki.groupId === groupid && subwiki.userId === userid,
        )?.id ?? -1,
      groupid,
      userid,
      canedit: isMember,
    }));
  });
}

function findPlace(
  { wikiid, groupid, userid }: Sent<AddonModWikiSubwikiParams>,
  context: UserCallContext,
): Place {
  const place = listPlaces(wikiid, context).find(
    one => one.groupid === Math.max(0, Number(groupid)) && one.userid === Number(userid),
  );
  if (!place) {
    throw new Refusal('cannotviewpage', 'You may not read these pages.');
  }

  return place;
}

function findPage(
  pageId: string,
  context: UserCallContext,
): { page: SchoolWikiPage; subwiki: SchoolSubwiki; module: SchoolModule; canEdit: boolean } {
  for (const subwiki of getSubwikis(context.state)) {
    const page = subwiki.pages.find(({ id }) => id === Number(pageId));
    if (page) {
      const { module } = context.state.findModule(subwiki.cmid)!;
      const place = listPlaces(String(module.instance), context).find(({ id }) => id === subwiki.id);
      if (!place) {
        throw new Refusal('cannotviewpage', 'You may not read this page.');
      }

      return { page, subwiki, module, canEdit: place.canedit };
    }
  }
  throw new Refusal('invalidrecord', 'This page does not exist.');
}

/** Keeps a page for the user. */
function lock(pageId: string, context: UserCallContext): ReturnType<typeof findPage> {
  const found = findPage(pageId, context);
  const { page, canEdit } = found;
  if (!canEdit) {
    throw new Refusal('cannoteditpage', 'You may not change this page.');
  }
  const { state, user } = context;
  if (page.lock && page.lock.userId !== user.id && page.lock.until > state.now()) {
    throw new Refusal('pageislocked', 'Somebody is changing this page. Try again in a minute.');
  }
  page.lock = { userId: user.id, until: state.now() + LOCK_TIME };

  return found;
}

/** A section with its heading, up to the next one. */
function getSection({ content }: SchoolWikiPage, heading: string): string {
  const section = content.split(/(?=<h3>)/).find(part => part.startsWith(`<h3>${heading}</h3>`));
  if (section === undefined) {
    throw new Refusal('invalidsection', 'This section does not exist.');
  }

  return section;
}

function getFolder({ id, cmid }: SchoolSubwiki): string {
  return `/${cmid}/mod_wiki/attachments/${id}`;
}

/** A page as people read it: with links to others, and to the form for each section. */
function render({ id, content }: SchoolWikiPage, subwiki: SchoolSubwiki, { root }: CallContext): string {
  return content
    .replaceAll('@@PLUGINFILE@@', `${root}/webservice/pluginfile.php${getFolder(subwiki)}`)
    .replace(HEADING, (_heading, name: string) => {
      const address = `edit.php?pageid=${id}&amp;section=${encodeURIComponent(name)}`;

      return `<h3>${name} <a href="${address}">[edit]</a></h3>`;
    })
    .replace(/\[\[(.*?)\]\]/g, (_link, title: string) => {
      const page = subwiki.pages.find(one => one.title === title);
      const address = page
        ? `view.php?pageid=${page.id}`
        : `create.php?swid=${subwiki.id}&amp;title=${encodeURIComponent(title)}`;

      return `<a href="${root}/mod/wiki/${address}">${title}</a>`;
    });
}
