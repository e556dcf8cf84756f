import { inTwoLanguages } from '../languages';

export interface SchoolWikiPage {
  id: number;
  title: string;
  /** HTML. `[[Title]]` links to another page, "@@PLUGINFILE@@/" stands before the name of a file. */
  content: string;
  /** Ids of its tags. */
  tags: number[];
  /** Increased each time the page is saved. */
  version: number;
  /** The user who is editing it, and the time when the lock ends, in Unix seconds. */
  lock?: { userId: number; until: number };
}

/** A part of a wiki that has pages. */
export interface SchoolSubwiki {
  id: number;
  /** The course module. */
  cmid: number;
  /** 0 for all participants. */
  groupId: number;
  /** 0 for a part that belongs to several people. */
  userId: number;
  pages: SchoolWikiPage[];
}

/** The wikis in which each person has a part of their own. */
export const INDIVIDUAL_WIKIS = [218];

const STUDENT = 3;
const STUDENT_2 = 5;

export const SUBWIKIS: SchoolSubwiki[] = [
  {
    ...subwiki(1, 217),
    pages: [
      page(
        1,
        'Around the sea',
        `<p>Everybody writes about one port. So far we have [[Alexandria]] and [[Ostia]]. Who takes [[Carthage]]?</p>
        <h3>Rules</h3><p>Name your sources.</p>
        <h3>Map</h3><p><img src="@@PLUGINFILE@@/coast.png" alt="The coast, with its ports" width="300"></p>`,
        [7],
      ),
      page(
        2,
        'Alexandria',
        inTwoLanguages(
          '<p>Its <strong>lighthouse</strong> could be seen for a day’s journey.</p>',
          '<p><strong>Feneri</strong> bir günlük yoldan görünürdü.</p>',
        ),
      ),
      page(3, 'Ostia', '<p>The port of Rome. Grain came from [[Alexandria]].</p>'),
      page(4, 'Ödemiş & "figs"', '<p>Not a port, but figs came from there.</p>'),
    ],
  },
  {
    ...subwiki(2, 207, { groupId: 21 }),
    pages: [page(5, 'Timeline', '<h3>800 BC</h3><p>Ships from Tyre.</p><h3>30 BC</h3><p>One empire.</p>')],
  },
  {
    ...subwiki(3, 140, { groupId: 11 }),
    pages: [page(6, 'Monday morning', '<p>Onion skin, 400 times larger.</p>')],
  },
  {
    ...subwiki(4, 218, { userId: STUDENT_2 }),
    pages: [page(7, 'What I will say', '<p>First the trade, then the wars.</p>')],
  },
  {
    ...subwiki(5, 218, { userId: STUDENT }),
    pages: [page(8, 'My arguments', '<p>Ships were faster than roads.</p>')],
  },
];

function subwiki(id: number, cmid: number, { groupId = 0, userId = 0 } = {}): Omit<SchoolSubwiki, 'pages'> {
  return { id, cmid, groupId, userId };
}

function page(id: number, title: string, content: string, tags: number[] = []): SchoolWikiPage {
  return { id, title, content, tags, version: 1 };
}
