import {
  CoreTagCloud,
  CoreTagCloudParams,
  CoreTagCollectionsAnswer,
  CoreTagIndexArea,
  CoreTagIndexPerAreaParams,
  CoreTagItem,
  GET_TAG_CLOUD,
  GET_TAG_COLLECTIONS,
  GET_TAG_INDEX_PER_AREA,
} from '../../src/core/tag/site-functions';
import { CallContext, Refusal, Sent, UserFunctions } from '../call';
import { escape, escapeName } from '../escape';
import { makeBlog } from '../school/blog';
import { SchoolTag, TAGS, TAG_COLLECTIONS } from '../school/tags';
import { makeGlossaries } from '../school/glossaries';
import { SUBWIKIS } from '../school/wikis';
import { fullName } from './site';

const PER_PAGE = 10;
const MAX_SIZE = 20;

/** The items of an area that have a tag, as HTML. */
interface TagArea {
  id: number;
  component: string;
  itemtype: string;
  list(tag: SchoolTag, context: CallContext): string[];
  wrap?(items: string): string;
}

const AREAS: TagArea[] = [
  {
    id: 1,
    component: 'core',
    itemtype: 'course',
    list: ({ courses = [] }, { state, root }) =>
      state.courses
        .filter(({ id }) => courses.includes(id))
        .map(
          ({ id, fullname }) =>
            `<div class="coursebox clearfix" data-courseid="${id}">
              <h3 class="coursename"><a href="${root}/course/view.php?id=${id}">${escapeName(fullname)}</a></h3>
              <div class="coursecat">Category: <a href="${root}/course/index.php?categoryid=1">Sciences</a></div>
            </div>`,
        ),
  },
  {
    id: 2,
    component: 'core',
    itemtype: 'course_modules',
    list: ({ modules = [] }, { state, root }) =>
      modules.flatMap(cmid => {
        const { course, module } = state.findModule(cmid) ?? {};

        return course && module
          ? `<li class="media">
              <div class="itemimage"><img src="${root}/theme/image.php/sea/${module.modname}/1/icon" alt=""></div>
              <div class="media-body">
                <div class="itemheading">
                  <a href="${root}/mod/${module.modname}/view.php?id=${cmid}">${escapeName(module.name)}</a>
                </div>
                <div class="itemdetails">
                  <a href="${root}/course/view.php?id=${course.id}">${escapeName(course.fullname)}</a>
                </div>
              </div>
            </li>`
          : [];
      }),
    wrap: items => `<ul class="tag_feed media-list">${items}</ul>`,
  },
  {
    id: 3,
    component: 'core',
    itemtype: 'user',
    list: ({ people = [] }, { state, root }) =>
      state.users
        .filter(({ id }) => people.includes(id))
        .map(
          user =>
            `<div class="user-box"><a href="${root}/user/profile.php?id=${user.id}">
              <img class="userpicture" src="${root}/theme/image.php/sea/core/1/u/f1" alt=""></a>
              ${escape(fullName(user))}</div>`,
        ),
  },
  {
    id: 5,
    component: 'mod_book',
    itemtype: 'book_chapters',
    list: ({ chapters = [] }, { state, root }) =>
      chapters.flatMap(path => {
        const [cmid, chapter] = path.split('/');
        const { module } = state.findModule(Number(cmid)) ?? {};
        const title = module?.toc
          ?.flatMap(item => [item, ...(item.below ?? [])])
          .find(({ href }) => `${cmid}/${href}` === path)?.title;

        return module && title
          ? `<li><div class="itemheading">
              <a href="${root}/mod/book/view.php?b=${module.instance}&amp;chapterid=${chapter}">${escapeName(title)}</a>
            </div><div class="itemdetails">${escapeName(module.name)}</div></li>`
          : [];
      }),
    wrap: items => `<ul class="tag_feed">${items}</ul>`,
  },
  {
    id: 6,
    component: 'mod_wiki',
    itemtype: 'wiki_pages',
    list: ({ id: tagId }, { root }) =>
      SUBWIKIS.flatMap(({ pages }) => pages)
        .filter(({ tags }) => tags.includes(tagId))
        .map(
          ({ id, title }) =>
            `<li><div class="itemheading">
              <a href="${root}/mod/wiki/view.php?pageid=${id}">${escapeName(title)}</a>
            </div></li>`,
        ),
    wrap: items => `<ul class="tag_feed">${items}</ul>`,
  },
  {
    id: 7,
    component: 'mod_glossary',
    itemtype: 'glossary_entries',
    list: ({ id: tagId }, { root }) =>
      makeGlossaries()
        .flatMap(({ entries }) => entries)
        .filter(({ tags }) => tags.includes(tagId))
        .map(
          ({ id, concept }) =>
            `<li><div class="itemheading">
              <a href="${root}/mod/glossary/showentry.php?eid=${id}">${escapeName(concept)}</a>
            </div></li>`,
        ),
    wrap: items => `<ul class="tag_feed">${items}</ul>`,
  },
  {
    id: 8,
    component: 'core',
    itemtype: 'post',
    list: ({ id: tagId }, { root }) =>
      makeBlog()
        .filter(({ state, tags = [] }) => state !== 'draft' && tags.includes(tagId))
        .map(
          ({ id, subject }) =>
            `<li><div class="itemheading">
              <a href="${root}/blog/index.php?entryid=${id}">${escapeName(subject)}</a>
            </div></li>`,
        ),
    wrap: items => `<ul class="tag_feed">${items}</ul>`,
  },
  {
    // The app can't show this area, and says so.
    id: 4,
    component: 'mod_plan',
    itemtype: 'plan_pages',
    list: ({ plan }) => (plan ? ['<p>Plan of the laboratory</p>'] : []),
  },
];

export const TAG_FUNCTIONS: UserFunctions = {
  [GET_TAG_COLLECTIONS]: (): CoreTagCollectionsAnswer => ({ collections: TAG_COLLECTIONS, warnings: [] }),
  [GET_TAG_CLOUD]: (
    { tagcollid, isstandard, limit, search }: Sent<CoreTagCloudParams>,
    { root },
  ): CoreTagCloud => {
    const found = TAGS.filter(
      ({ name, collection, isStandard }) =>
        [0, collection].includes(Number(tagcollid)) &&
        (isstandard !== '1' || isStandard) &&
        name.toLowerCase().includes(search.toLowerCase()),
    ).sort((a, b) => a.name.localeCompare(b.name));
    const tags = found.slice(0, Number(limit)).map(tag => ({
      id: tag.id,
      name: tag.name,
      rawname: tag.name,
      isstandard: !!tag.isStandard,
      tagcollid: tag.collection,
      count: countItems(tag),
      size: Math.min(MAX_SIZE, countItems(tag)),
      viewurl: `${root}/tag/index.php?tc=${tag.collection}&tag=${encodeURIComponent(tag.name)}`,
    }));

    return { tags, tagscount: tags.length, totalcount: found.length };
  },
  [GET_TAG_INDEX_PER_AREA]: ({ tagindex }: Sent<CoreTagIndexPerAreaParams>, context): CoreTagIndexArea[] => {
    const { id, tag: name, tc, ta } = tagindex;
    const tag = TAGS.find(one =>
      Number(id) ? one.id === Number(id) : one.name === name && one.collection === Number(tc),
    );
    if (!tag) {
      throw new Refusal('tagnotfound', 'This tag does not exist.');
    }
    const first = Number(tagindex.page) * PER_PAGE;

    return AREAS.filter(area => [0, area.id].includes(Number(ta))).flatMap(
      ({ id: areaId, component, itemtype, list, wrap = items => items }) => {
        const items = list(tag, context);

        return items.length
          ? {
              tagid: tag.id,
              ta: areaId,
              component,
              itemtype,
              content: wrap(items.slice(first, first + PER_PAGE).join('')),
              ...(items.length > first + PER_PAGE && { nextpageurl: `${context.root}/tag/index.php` }),
            }
          : [];
      },
    );
  },
};

/** Describes a tag as part of an item. */
export function describeTag({ id, name, collection, isStandard }: SchoolTag): CoreTagItem {
  return {
    id,
    name,
    rawname: name,
    isstandard: !!isStandard,
    tagcollid: collection,
    taginstanceid: id,
    taginstancecontextid: 0,
    itemid: 0,
    ordering: 0,
    flag: 0,
  };
}

function countItems({ courses = [], modules = [], people = [], chapters = [] }: SchoolTag): number {
  return courses.length + modules.length + people.length + chapters.length;
}
