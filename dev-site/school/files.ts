/** A folder that people can look through. */
export interface SchoolFolder {
  /** The context, component and area. They are empty for folders that only contain other folders. */
  contextid: number;
  component: string;
  filearea: string;
  filepath: string;
  name: string;
  /** Names of files that the site can make. */
  files: string[];
  folders: SchoolFolder[];
}

/** Private files by user id. Uploaded files are added. */
export const PRIVATE_FILES: Record<number, { files: string[]; folders: Record<string, string[]> }> = {
  3: {
    files: ['timetable.pdf', 'Ödev #2 %50.docx'],
    folders: { 'Old essays': ['ports.docx', 'winds.docx'], Empty: [] },
  },
};

const area = (contextid: number, name: string, files: string[]): SchoolFolder => ({
  contextid,
  component: 'course',
  filearea: 'summary',
  filepath: '/',
  name,
  files,
  folders: [],
});

export const SITE_FILES: SchoolFolder = {
  contextid: 0,
  component: '',
  filearea: '',
  filepath: '',
  name: 'Varnholt Pelmar College',
  files: [],
  folders: [
    {
      ...area(301, 'Sciences', []),
      component: '',
      filearea: '',
      filepath: '',
      folders: [area(302, 'Biology: the living cell', ['poster.pdf'])],
    },
    area(303, 'House rules', ['rules.pdf', 'campus-map.png']),
  ],
};
