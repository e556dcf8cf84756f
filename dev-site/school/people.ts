export interface SchoolUser {
  id: number;
  username: string;
  password: string;
  firstname: string;
  lastname: string;
  email: string;
  city: string;
  /** Two letters. */
  country: string;
  /** What the account is for, for whoever tries it. Accounts without a note are only there to be seen. */
  note?: string;
  /** What stands between the user and the site: a refusal's error code. */
  unfinished?: 'forcepasswordchangenotice' | 'usernotfullysetup' | 'sitepolicynotagreed';
  /** Whether the user still has to follow the link in the site's first message. */
  unconfirmed?: boolean;
  /** Whether the user has a picture of their own. */
  picture?: boolean;
}

export const USERS: SchoolUser[] = [
  { ...user(3, 'student', 'Deniz', 'Aydın'), note: 'a student', picture: true },
  { ...user(4, 'teacher', 'Maren', 'Holt', 'Pelmar', 'DE'), note: 'a teacher', picture: true },
  { ...user(5, 'student2', 'Elif', 'Kaya'), note: 'another student' },
  {
    ...user(6, 'newpass', 'Onur', 'Demir'),
    note: 'has to change the password first',
    unfinished: 'forcepasswordchangenotice',
  },
  {
    ...user(7, 'policy', 'Selin', 'Çelik'),
    note: 'has to agree to the site policy first',
    unfinished: 'sitepolicynotagreed',
  },
  {
    ...user(8, 'newcomer', 'Jonas', 'Brandt', 'Kiel', 'DE'),
    note: 'has to complete the profile first',
    unfinished: 'usernotfullysetup',
  },
  { ...user(9, 'irem', 'İrem', 'Işık', 'Iğdır'), picture: true },
  { ...user(10, 'layla', 'ليلى', 'حدّاد', 'بيروت', 'LB'), note: 'writes from right to left', picture: true },
  user(11, 'noam', 'נועם', 'לוי', 'חיפה', 'IL'),
  user(12, 'sean', 'Seán', "O'Brien-Murphy", 'Galway', 'IE'),
  { ...user(13, 'xiaoming', '晓明', '陈', '杭州', 'CN'), picture: true },
  user(14, 'amara', 'Amara Ngozi', 'Okonkwo-Adebayo', 'Enugu', 'NG'),
  user(15, 'soren', 'Søren', 'Ångström', 'Malmö', 'SE'),
  user(16, 'cher', 'Cher', '', '', ''),
  { ...user(17, 'kemal', 'Kemal', 'Arslan'), note: 'a second teacher' },
];

export const TEACHERS = [4, 17];
export const STUDENTS = USERS.map(({ id }) => id).filter(id => !TEACHERS.includes(id));

function user(
  id: number,
  username: string,
  firstname: string,
  lastname: string,
  city = 'Pelmar',
  country = 'TR',
): SchoolUser {
  const email = `${username}@pelmar.varnholt.example`;

  return { id, username, password: username, firstname, lastname, email, city, country };
}
