import { readFileSync } from 'node:fs';

/** The wrapper through which most packages call their player. */
const WRAPPER = 'node_modules/pipwerks-scorm-api-wrapper/index.js';

const LESSON = `<p id="place"></p><button id="next">Next page</button><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  let page = Number(scorm.get('cmi.core.lesson_location')) || 1;
  // Many are complete as soon as somebody has opened them.
  const isSeen = location.search.includes('stain');
  if (isSeen) {
    scorm.set('cmi.core.lesson_status', 'completed');
    scorm.save();
  }
  const show = () => (document.getElementById('place').textContent = 'Page ' + page + ' of 3');
  document.getElementById('next').onclick = () => {
    page = Math.min(3, page + 1);
    scorm.set('cmi.core.lesson_location', String(page));
    scorm.set('cmi.core.lesson_status', page === 3 || isSeen ? 'completed' : 'incomplete');
    scorm.save();
    show();
  };
  show();
</script>`;

/** The pages of the school's packages, by the names of their files. */
const PACKAGES: Record<string, Record<string, string>> = {
  'fire.zip': {
    'index.html': page(
      'When there is a fire',
      `<p>What do you do first?</p>
<button data-score="100">Warn the others</button> <button data-score="20">Look for the cat</button>
<p id="result"></p><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  const show = () => {
    const score = scorm.get('cmi.core.score.raw');
    document.getElementById('result').textContent = score ? 'Your score: ' + score : 'Not answered yet';
  };
  document.querySelectorAll('button').forEach(button => (button.onclick = () => {
    scorm.set('cmi.core.score.raw', button.dataset.score);
    scorm.set('cmi.core.lesson_status', 'completed');
    scorm.set('cmi.core.lesson_location', 'answered');
    scorm.save();
    show();
  }));
  addEventListener('beforeunload', () => scorm.quit());
  show();
</script>`,
    ),
  },
  'microscope.zip': {
    'parts.html': page('Parts of a microscope', '<p>Eyepiece, stage, lamp.</p>'),
    'lesson.html': page('A lesson', LESSON),
    'test.html': page(
      'Test',
      `<button id="end">Hand in</button><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  document.getElementById('end').onclick = () => {
    scorm.set('cmi.core.score.raw', '80');
    scorm.quit();
  };
</script>`,
    ),
  },
  'tides.zip': {
    'index.html': page(
      'Tides',
      `<label>What have you learned? <input id="note"></label><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  const note = document.getElementById('note');
  note.value = scorm.get('cmi.suspend_data');
  addEventListener('beforeunload', () => scorm.set('cmi.core.exit', 'suspend'));
  addEventListener('unload', () => {
    scorm.set('cmi.suspend_data', note.value);
    scorm.set('cmi.core.lesson_status', 'incomplete');
    scorm.quit();
  });
</script>`,
    ),
  },
  'knots.zip': {
    'index.html': page(
      'Knots for sailors',
      `<script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  scorm.set('cmi.core.lesson_status', 'completed');
  scorm.set('cmi.core.exit', 'suspend');
  let slide = Number(scorm.get('cmi.core.lesson_location')) || 1;
  addEventListener('load', () => {
    const stage = document.createElement('div');
    stage.style.cssText = 'display: flex; justify-content: space-between; width: 940px; height: 500px; background: #cde';
    stage.innerHTML = '<p></p><button>Next slide</button>';
    document.body.append(stage);
    const show = () => {
      stage.firstChild.textContent = 'Slide ' + slide + ' of 9';
      scorm.set('cmi.core.lesson_location', String(slide));
      scorm.save();
    };
    stage.lastChild.onclick = () => {
      slide = Math.min(9, slide + 1);
      show();
    };
    show();
  });
</script>`,
    ),
  },
  'museum.zip': {
    'index.html': page(
      'Through the museum',
      `<p id="state">The museum is closed.</p><button id="open">Go in</button><script>
  document.getElementById('open').onclick = () => {
    const museum = open('hall.html', 'museum', 'width=600,height=400');
    museum.focus();
    document.getElementById('state').textContent = 'You are in the museum.';
  };
</script>`,
    ),
    'hall.html': page(
      'The hall',
      `<button id="leave">Leave the museum</button><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  document.getElementById('leave').onclick = () => {
    scorm.set('cmi.core.lesson_status', 'completed');
    scorm.quit();
    opener.document.getElementById('state').textContent = 'Come back soon.';
    close();
  };
</script>`,
    ),
  },
  'everything.zip': {
    'index.html': page(
      'All that a package asks',
      `<dl id="all"></dl><script>
  const scorm = pipwerks.SCORM;
  scorm.version = '1.2';
  scorm.init();
  const all = document.getElementById('all');
  for (const group of ['core', 'student_data', 'student_preference', 'objectives', 'interactions']) {
    for (const name of scorm.get('cmi.' + group + '._children').split(',')) {
      all.append(Object.assign(document.createElement('dt'), { textContent: 'cmi.' + group + '.' + name }));
      all.append(Object.assign(document.createElement('dd'), { textContent: scorm.get('cmi.' + group + '.' + name) }));
    }
  }
  const place = scorm.get('cmi.interactions._count');
  const values = {
    'cmi.core.lesson_status': 'incomplete', 'cmi.core.exit': 'suspend', 'cmi.suspend_data': 'a=1&b=ö',
    'cmi.comments': 'Good.', 'cmi.student_preference.language': 'tr', 'cmi.objectives.0.id': 'READ',
    'cmi.objectives.0.status': 'passed', 'cmi.objectives.0.score.raw': '40',
    ['cmi.interactions.' + place + '.id']: 'Q' + place, ['cmi.interactions.' + place + '.type']: 'choice',
    ['cmi.interactions.' + place + '.student_response']: 'b', ['cmi.interactions.' + place + '.result']: 'wrong',
    ['cmi.interactions.' + place + '.correct_responses.0.pattern']: 'a',
  };
  Object.entries(values).forEach(([name, value]) => scorm.set(name, value));
  scorm.save();
</script>`,
    ),
  },
};

/** Returns `undefined` for a file that isn't a package. */
export function getScormFiles(name: string, revision: number): Record<string, string> | undefined {
  const pages = PACKAGES[name];

  return (
    pages && {
      ...pages,
      'imsmanifest.xml': '<manifest xmlns="http://www.imsproject.org/xsd/imscp_rootv1p1p2"/>',
      'lib/scorm.js': `var pipwerks = {}; (exports => {${readFileSync(WRAPPER, 'utf8')}\n})(pipwerks);`,
      'revision.txt': String(revision),
    }
  );
}

function page(title: string, content: string): string {
  return `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>
<script src="lib/scorm.js"></script><h1>${title}</h1>${content}</html>`;
}
