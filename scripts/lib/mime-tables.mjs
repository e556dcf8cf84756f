import mimeDb from 'mime-db';

// The icon, kind and groups of the file types that schools use. Other types get the icon of their general type.
// [extensions, icon, kind, groups]
const KNOWN = [
  ['bmp', 'bmp', 'image', 'image'],
  ['gif', 'gif', 'image', 'image web_image'],
  ['jpe jpeg jpg', 'jpeg', 'image', 'image web_image'],
  ['png', 'png', 'image', 'image web_image'],
  ['svg svgz', 'image', 'image', 'image web_image'],
  ['webp avif', 'image', 'image', 'image web_image'],
  ['heic heif ico', 'image', 'image', 'image'],
  ['tif tiff', 'tiff', 'image', 'image'],
  ['psd', 'psd', 'image', 'image'],
  ['eps ps ai', 'eps', '', ''],

  ['aac flac m4a oga ogg', 'audio', 'audio', 'audio html_audio web_audio'],
  ['mp3', 'mp3', 'audio', 'audio html_audio web_audio'],
  ['wav', 'wav', 'audio', 'audio html_audio web_audio'],
  ['weba opus', 'audio', 'audio', 'audio html_audio web_audio'],
  ['aif aiff aifc au amr mid midi wma ra ram', 'audio', 'audio', 'audio'],

  ['mp4 m4v', 'mpeg', 'video', 'video html_video web_video'],
  ['webm ogv', 'video', 'video', 'video html_video web_video'],
  ['mov qt', 'quicktime', 'video', 'video html_video web_video'],
  ['avi', 'avi', 'video', 'video'],
  ['mpeg mpe mpg', 'mpeg', 'video', 'video'],
  ['wmv asf', 'wmv', 'video', 'video'],
  ['3gp flv f4v mkv', 'video', 'video', 'video'],

  ['7z bz2 gtar gz gzip rar tar tgz zip', 'archive', 'archive', 'archive'],
  ['h5p', 'h5p', 'archive', 'archive'],
  ['mbz', 'orvane', 'archive', 'archive'],
  ['epub', 'epub', '', 'document'],

  ['pdf', 'pdf', '', 'document'],
  ['doc docx docm dot dotx rtf pages', 'document', '', 'document'],
  ['odt ott', 'writer', '', 'document'],
  ['txt log md', 'text', '', 'document'],
  ['xls xlsx xlsm xltx numbers', 'spreadsheet', '', 'spreadsheet'],
  ['csv', 'spreadsheet', '', 'spreadsheet'],
  ['ods ots', 'calc', '', 'spreadsheet'],
  ['ppt pptx pptm pps ppsx potx key', 'powerpoint', '', 'presentation'],
  ['odp otp', 'impress', '', 'presentation'],
  ['odg otg', 'draw', '', ''],
  ['odc', 'chart', '', ''],
  ['odf', 'math', '', ''],
  ['odb', 'base', '', ''],
  ['mdb accdb', 'database', '', ''],
  ['pub', 'publisher', '', ''],
  ['isf', 'isf', '', ''],
  ['swf', 'flash', '', ''],

  ['htm html xhtml', 'html', '', 'web_file'],
  ['css js json xml', 'markup', '', 'web_file'],
  ['c cpp cs h java m php py rb sh sql ts', 'sourcecode', '', ''],
  ['vtt srt', 'text', '', 'html_track'],
];

// Types that the general list doesn't have, or for which its first extension is the wrong one.
const OWN_TYPES = {
  h5p: 'application/zip.h5p',
  isf: 'application/inspiration',
  mp4: 'video/mp4',
  mbz: 'application/vnd.orvane.backup',
  ts: 'text/x-typescript',
  py: 'text/x-python',
  weba: 'audio/webm',
};

// The usual extension of a type, where the general list begins with a rarer one.
const USUAL_EXTENSION = {
  'application/zip': 'zip',
  'audio/aac': 'aac',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg',
  'image/jpeg': 'jpg',
  'text/html': 'html',
  'text/plain': 'txt',
  'video/mp4': 'mp4',
  'video/mpeg': 'mpeg',
  'video/quicktime': 'mov',
};

/** The two tables for file types: from extension to type, and from type to extensions. */
export function mimeTables() {
  const extToMime = {};
  const mimeToExt = {};

  for (const [type, { extensions = [] }] of Object.entries(mimeDb)) {
    for (const extension of extensions) {
      // If two types have the same extension, a registered one takes precedence over a private one.
      const rival = extToMime[extension];
      if (!rival || isBetter(type, rival.type)) {
        extToMime[extension] = { type };
      }
    }
    if (extensions.length) {
      const usual = USUAL_EXTENSION[type];
      mimeToExt[type] = usual ? [usual, ...extensions.filter(item => item !== usual)] : [...extensions];
    }
  }
  for (const [extension, type] of Object.entries(OWN_TYPES)) {
    extToMime[extension] = { type };
    mimeToExt[type] = [extension, ...(mimeToExt[type] ?? []).filter(item => item !== extension)];
  }
  for (const [extensions, icon, kind, groups] of KNOWN) {
    for (const extension of extensions.split(' ')) {
      const entry = (extToMime[extension] ??= { type: 'application/octet-stream' });
      entry.icon = icon;
      if (kind) {
        entry.string = kind;
      }
      if (groups) {
        entry.groups = groups.split(' ');
      }
    }
  }

  return { extToMime, mimeToExt };
}

function isBetter(type, rival) {
  const rank = name => (mimeDb[name]?.source === 'iana' ? 2 : 0) + (/\/x-/.test(name) ? 0 : 1);

  return rank(type) > rank(rival);
}
