/** What a realistic school holds when the development site starts. */

export interface SchoolUser {
  id: number;
  username: string;
  password: string;
  firstname: string;
  lastname: string;
  email: string;
  /** What the account is for, for whoever tries it. */
  note: string;
  /** What stands between the user and the site: a refusal's error code. */
  unfinished?: 'forcepasswordchangenotice' | 'usernotfullysetup' | 'sitepolicynotagreed';
}

export interface SchoolCourse {
  id: number;
  shortname: string;
  fullname: string;
  teachers: number[];
  students: number[];
  groups: { id: number; name: string; members: number[] }[];
  /** Course module ids with their group mode: 0 none, 1 separate, 2 visible groups. */
  activities: { cmid: number; name: string; groupmode: number }[];
}

export const USERS: SchoolUser[] = [
  user(3, 'student', 'Deniz', 'Aydın', 'a student'),
  user(4, 'teacher', 'Maren', 'Holt', 'a teacher'),
  user(5, 'student2', 'Elif', 'Kaya', 'another student'),
  {
    ...user(6, 'newpass', 'Onur', 'Demir', 'has to change the password first'),
    unfinished: 'forcepasswordchangenotice',
  },
  {
    ...user(7, 'policy', 'Selin', 'Çelik', 'has to agree to the site policy first'),
    unfinished: 'sitepolicynotagreed',
  },
  {
    ...user(8, 'newcomer', 'Jonas', 'Brandt', 'has to complete the profile first'),
    unfinished: 'usernotfullysetup',
  },
];

export const COURSES: SchoolCourse[] = [
  {
    id: 2,
    shortname: 'BIO-1',
    fullname: 'Biology: the living cell',
    teachers: [4],
    students: [3, 5, 6, 7, 8],
    groups: [
      { id: 11, name: 'Morning laboratory', members: [3, 6] },
      { id: 12, name: 'Evening laboratory', members: [5, 7, 8] },
    ],
    activities: [
      { cmid: 101, name: 'Laboratory report', groupmode: 1 },
      { cmid: 102, name: 'Reading: membranes', groupmode: 0 },
    ],
  },
  {
    id: 3,
    shortname: 'HIS-2',
    fullname: 'History of the Mediterranean',
    teachers: [4],
    students: [3, 5],
    groups: [{ id: 21, name: 'Debate team', members: [3, 5] }],
    activities: [{ cmid: 201, name: 'Debate', groupmode: 2 }],
  },
  {
    id: 4,
    shortname: 'MAT-3',
    fullname: 'Mathematics: functions and limits',
    teachers: [4],
    students: [3],
    groups: [],
    activities: [{ cmid: 301, name: 'Weekly exercises', groupmode: 0 }],
  },
];

function user(id: number, username: string, firstname: string, lastname: string, note: string): SchoolUser {
  return {
    id,
    username,
    password: username,
    firstname,
    lastname,
    email: `${username}@pelmar.varnholt.example`,
    note,
  };
}
