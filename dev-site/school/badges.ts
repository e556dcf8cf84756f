import type { AddonBadgesBadgeRecord } from '../../src/addon/badges/site-functions';

/** Somebody's badge. Days count from today. */
export interface SchoolBadge extends Omit<AddonBadgesBadgeRecord, 'badgeurl' | 'dateexpire' | 'dateissued'> {
  userId: number;
  /** Absent for a badge of the whole site. */
  courseId?: number;
  /** The name of its picture. */
  picture?: string;
  issuedIn: number;
  expiresIn?: number;
}

const ISSUER = { issuername: 'Varnholt Pelmar College', issuercontact: 'badges@pelmar.varnholt.example' };

export const BADGES: SchoolBadge[] = [
  {
    ...ISSUER,
    userId: 3,
    name: 'Explorer of cells',
    uniquehash: 'f8a1c0',
    courseId: 2,
    picture: 'explorer.png',
    issuedIn: -3,
    version: '2.1',
    language: 'English',
    description: 'Has drawn ten kinds of cells from life, and named their parts.',
    imageauthorname: 'Seán O’Brien-Murphy',
    imageauthoremail: 'sean@pelmar.varnholt.example',
    imageauthorurl: 'https://drawings.varnholt.example/',
    imagecaption: 'An onion cell under a lens',
    endorsement: {
      issuername: 'Society for Microscopy',
      issueremail: 'office@microscopy.example',
      issuerurl: 'https://microscopy.example/',
      dateissued: 1767225600,
      claimid: 'https://microscopy.example/claims/17',
      claimcomment: 'We accept it in place of our first examination.',
    },
    relatedbadges: [{ name: 'Friend of plants & animals' }],
    alignment: [
      { targetname: 'Biology, first year: cells', targeturl: 'https://standards.varnholt.example/b1' },
    ],
  },
  {
    ...ISSUER,
    userId: 3,
    name: 'İlk yardım ve güvenlik',
    uniquehash: '07dd12',
    picture: 'first-aid.png',
    issuedIn: -800,
    expiresIn: -70,
    description: 'Knows what to do when somebody falls overboard.',
    relatedbadges: [],
    alignment: [],
  },
  { ...ISSUER, userId: 5, name: 'Rower', uniquehash: '5b10aa', issuedIn: -20 },
];
