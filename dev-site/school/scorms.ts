import type {
  AddonModScormExtraData,
  AddonModScormScoRecord,
} from '../../src/addon/mod/scorm/site-functions';

/** A SCORM package of the school. Its pages are in `files/scorm.ts`. */
export interface SchoolScorm {
  /** The name of its file. */
  file: string;
  settings?: object;
  /** The organisation comes first. */
  scos: AddonModScormScoRecord[];
}

interface Item {
  title: string;
  launch: string;
  type?: 'sco' | 'asset';
  /** Other elements of the manifest, by name. */
  more?: Record<string, string>;
}

/** By their course modules. */
const SCORMS: Record<number, { file: string; settings?: object; items: Record<string, Item> }> = {
  250: { file: 'fire.zip', items: { FIRE: { title: 'When there is a fire', launch: 'index.html' } } },
  251: {
    file: 'microscope.zip',
    settings: { auto: 1, displaycoursestructure: true, displayattemptstatus: 1, maxattempt: 3 },
    items: {
      PARTS: { title: 'Parts of a microscope', launch: 'parts.html', type: 'asset' },
      LENS: { title: 'Lenses', launch: 'lesson.html?part=lens', more: { prerequisites: 'PARTS' } },
      STAIN: { title: 'Stains', launch: 'lesson.html', more: { parameters: '?part=stain' } },
      TEST: {
        title: 'Test',
        launch: 'test.html',
        more: { prerequisites: 'LENS & (STAIN = c | STAIN = p)', masteryscore: '60' },
      },
    },
  },
  // It reports its results only when it is closed.
  252: { file: 'tides.zip', items: { TIDES: { title: 'Tides', launch: 'index.html' } } },
  // It plays in a window of its own.
  253: {
    file: 'museum.zip',
    settings: { popup: 1, width: 100, height: 500 },
    items: { MUSEUM: { title: 'Through the museum', launch: 'index.html' } },
  },
  // It uses every function and element that packages can use.
  254: {
    file: 'everything.zip',
    settings: { autocommit: true },
    items: {
      ALL: {
        title: 'All that a package asks',
        launch: 'index.html',
        more: {
          datafromlms: 'colour=green',
          masteryscore: '50',
          maxtimeallowed: '01:00:00',
          timelimitaction: 'continue,message',
        },
      },
    },
  },
  // Like many courses from authoring tools, it has a fixed width, and reports on its first page that it is completed.
  255: { file: 'knots.zip', items: { KNOTS: { title: 'Knots for sailors', launch: 'index.html' } } },
};

/** @param revision Of its file. Authoring tools name the parts anew each time, so a replaced package has other ids. */
export function makeScorm(cmid: number, revision: number): SchoolScorm {
  const { file, settings, items } = SCORMS[cmid] ?? SCORMS[250];
  const organization = 'ORG';
  const getId = (place: number): number => cmid * 100 + (revision - 1) * 10 + place;

  return {
    file,
    settings,
    scos: [
      {
        id: getId(0),
        identifier: organization,
        title: 'Contents',
        organization: '',
        parent: '/',
        scormtype: '',
        sortorder: 0,
        launch: '',
      },
      ...Object.entries(items).map(([identifier, { title, launch, type = 'sco', more = {} }], index) => ({
        id: getId(index + 1),
        identifier,
        title,
        organization,
        parent: organization,
        scormtype: type,
        sortorder: index + 1,
        launch,
        extradata: Object.entries(more).map(([element, value]): AddonModScormExtraData => ({
          element,
          value,
        })),
      })),
    ],
  };
}
