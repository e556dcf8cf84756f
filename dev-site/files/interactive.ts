/** A library of the small interactive contents: its description, and its files by path. */
interface Library {
  needs?: string[];
  semantics: object[];
  files: Record<string, string>;
}

const TEXT = 'H5P.SmallText';
const QUESTION = 'H5P.SmallQuestion';
const SET = 'H5P.SmallSet';
const FAILING = 'H5P.SmallFailure';
const LARGE = 'H5P.Large';
/** As many libraries as a course presentation needs, each with ten files and 24 translations. */
const PARTS = Array.from({ length: 50 }, (_, i) => `H5P.Part${i}`);

const LIBRARIES: Record<string, Library> = {
  [TEXT]: {
    semantics: [{ name: 'text', type: 'text', tags: ['p', 'em'] }],
    files: {
      'scripts/text.js': `H5P.SmallText = function ({ text }) {
  this.attach = container => container.addClass('small-text').html(text + '<p>Version PATCH</p>');
}`,
      'styles/text.css': `.small-text { padding-inline-start: 48px; background: url("../pictures/rope.svg") no-repeat }`,
      'pictures/rope.svg':
        '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><circle cx="20" cy="20" r="16" fill="#b98b62"/></svg>',
    },
  },
  [QUESTION]: {
    needs: [TEXT],
    semantics: [
      { name: 'question', type: 'text' },
      { name: 'picture', type: 'image' },
      {
        name: 'answers',
        type: 'list',
        field: {
          type: 'group',
          fields: [
            { name: 'text', type: 'text' },
            { name: 'isRight', type: 'boolean' },
          ],
        },
      },
    ],
    files: {
      'question.js': `H5P.SmallQuestion = function ({ question, picture, answers }, id) {
  this.attach = container => {
    container.html('<p>' + question + '</p>');
    if (picture) {
      container.append(H5P.jQuery('<img>', { src: H5P.getPath(picture.path, id), alt: 'A knot' }));
    }
    for (const { text, isRight } of answers) {
      H5P.jQuery('<button>', { html: text, type: 'button' }).appendTo(container).on('click', () => {
        container.append(isRight ? '<p style="padding-block: 100px">Right!</p>' : '<p>Try again.</p>');
        this.triggerXAPIScored(Number(isRight), 1, 'answered');
        this.trigger('resize');
      });
    }
  };
}
// There is no line behind this one`,
    },
  },
  [FAILING]: { semantics: [], files: { 'failure.js': 'throw new Error("This package is broken.")' } },
  [LARGE]: {
    needs: PARTS,
    semantics: [],
    files: {
      'large.js': `H5P.Large = function () {
  this.attach = container => container.html('<p>There is more to it than you see.</p>');
}`,
    },
  },
  ...Object.fromEntries(
    PARTS.map(name => [
      name,
      {
        semantics: [],
        files: {
          'part.js': `${name} = function () {}\n${'// A long script.\n'.repeat(1000)}`,
          ...Object.fromEntries(
            Array.from({ length: 7 }, (_, i) => [
              `pictures/${i}.svg`,
              `<svg xmlns="http://www.w3.org/2000/svg" width="${i}"/>`,
            ]),
          ),
        },
      },
    ]),
  ),
  [SET]: {
    needs: [TEXT],
    semantics: [{ name: 'contents', type: 'list', field: { type: 'library', options: [] } }],
    files: {
      'set.js': `H5P.SmallSet = function ({ contents }, id) {
  this.attach = container => contents.forEach(content => {
    const instance = H5P.newRunnable(content, id, H5P.jQuery('<div>').appendTo(container), false, { parent: this });
    instance.on('resize', () => this.trigger('resize'));
  });
}`,
    },
  },
};

const QUESTION_PARAMS = {
  // Authors' tools escape what has no markup.
  question: 'Which knot holds &amp; opens easily?',
  answers: [
    { text: 'The bowline', isRight: true },
    { text: 'The sailor&#039;s &quot;düğüm&quot;', isRight: false },
  ],
};

/** The packages by name: their libraries, the main one first, and its parameters. */
const PACKAGES: Record<string, [libraries: string[], params: object]> = {
  text: [[TEXT], { text: '<p>A rope has <em>two</em> ends.</p><script>alert(1)</script>', unknown: 1 }],
  question: [[QUESTION, TEXT], QUESTION_PARAMS],
  knots: [
    [SET, QUESTION, TEXT],
    {
      contents: [
        { library: `${TEXT} 1.0`, params: { text: '<p>Every sailor knows this knot.</p>' } },
        {
          library: `${QUESTION} 1.0`,
          params: { ...QUESTION_PARAMS, picture: { path: 'images/knot.svg', mime: 'image/svg+xml' } },
          subContentId: '5a1ce2a0-0b0c-4d3e-9f10-aa32bb54cc76',
        },
      ],
    },
  ],
  // 1,700 files. Most are translations that only editors read.
  large: [[LARGE, ...PARTS], {}],
  // It fails before it shows anything.
  failing: [[FAILING], {}],
  // A library is missing.
  broken: [[QUESTION], QUESTION_PARAMS],
  // A library that reaches out of its folder.
  evil: [[TEXT], {}],
};

/**
 * The files of a small interactive content, by path in its package. A later revision has newer versions of all its
 * libraries.
 */
export function packageFiles(name: string, revision: number): Record<string, string> {
  const [libraries, params] = PACKAGES[name] ?? PACKAGES['text'];

  return {
    'h5p.json': JSON.stringify({
      title: `A small ${name}`,
      mainLibrary: libraries[0],
      preloadedDependencies: libraries.map(nameLibrary),
    }),
    'content/content.json': JSON.stringify(params),
    'content/images/knot.svg':
      '<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40"><path d="M5 20h70" stroke="#b98b62" stroke-width="8"/></svg>',
    ...Object.assign({}, ...libraries.map(library => libraryFiles(library, revision, name === 'evil'))),
    ...Object.assign({}, ...libraries.map(library => translate(library, name === 'large' ? 24 : 3))),
  };
}

/** The texts of a library's editor in other languages. */
function translate(library: string, count: number): Record<string, string> {
  return Object.fromEntries(
    Array.from({ length: count }, (_, i) => [
      `${library}-1.0/language/${['fr', 'tr', 'ar'][i] ?? `x-${i}`}.json`,
      '{"semantics":[{"label":"L\'énoncé"}]}',
    ]),
  );
}

function libraryFiles(name: string, revision: number, isEvil: boolean): Record<string, string> {
  const { needs = [], semantics, files } = LIBRARIES[name];
  const paths = (extension: string): { path: string }[] =>
    Object.keys(files)
      .filter(path => path.endsWith(extension))
      .map(path => ({ path }));
  const description = {
    ...nameLibrary(name),
    title: name,
    patchVersion: revision,
    runnable: 1,
    fullscreen: 1,
    preloadedJs: isEvil ? [{ path: '../../../../secret.js' }] : paths('.js'),
    preloadedCss: paths('.css'),
    preloadedDependencies: needs.map(nameLibrary),
    // Packages don't contain the libraries that only editors need.
    editorDependencies: [nameLibrary('H5PEditor.Small')],
  };
  const all = {
    'library.json': JSON.stringify(description),
    'semantics.json': JSON.stringify(semantics),
    ...files,
  };

  return Object.fromEntries(
    Object.entries(all).map(([path, text]) => [
      `${name}-1.0/${path}`,
      text.replace('PATCH', String(revision)),
    ]),
  );
}

function nameLibrary(machineName: string): {
  machineName: string;
  majorVersion: number;
  minorVersion: number;
} {
  return { machineName, majorVersion: 1, minorVersion: 0 };
}
