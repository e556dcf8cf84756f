export interface SchoolTag {
  id: number;
  name: string;
  collection: number;
  isStandard?: boolean;
  /** The items with this tag: ids of courses, course modules and people. */
  courses?: number[];
  modules?: number[];
  people?: number[];
  /** Pages of books: the course module and the path of the file. */
  chapters?: string[];
  /** Whether a page of a learning plan has this tag. */
  plan?: boolean;
}

export const TAG_COLLECTIONS = [
  { id: 1, name: '' },
  { id: 2, name: 'Interests' },
];

export const TAGS: SchoolTag[] = [
  {
    ...tag(1, 'laboratory'),
    isStandard: true,
    courses: [2, 6],
    modules: [101, 103, 109, 420],
    people: [3, 4],
    plan: true,
  },
  { ...tag(2, 'cell'), courses: [2], modules: [102, 105, 106, 107, 108, 110, 111, 112] },
  // The material of the course with 1,000 activities.
  { ...tag(3, 'exam'), isStandard: true, modules: Array.from({ length: 100 }, (_, i) => 20_000 + i) },
  { ...tag(4, 'C++ & <templates>'), modules: [304] },
  { ...tag(5, 'البحر'), courses: [3], modules: [208, 209], chapters: ['202/13/index.html'] },
  { ...tag(6, 'satranç', 2), courses: [7], people: [3, 5, 9, 13] },
  { ...tag(7, 'sailing', 2), people: [4, 10] },
  // More tags than a cloud shows.
  ...Array.from({ length: 160 }, (_, i) => ({ ...tag(100 + i, `topic ${i + 1}`), modules: [20_100 + i] })),
];

function tag(id: number, name: string, collection = 1): SchoolTag {
  return { id, name, collection };
}
