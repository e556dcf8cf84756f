import { getPreventAccessReason } from './rules';

it.each([
  [['passwordprotectedlesson', 'lessonclosed'], false, false, 'lessonclosed'],
  [['noretake', 'passwordprotectedlesson'], false, false, 'passwordprotectedlesson'],
  [['noretake', 'passwordprotectedlesson'], true, false, 'noretake'],
  [['noretake'], false, true, undefined],
  [['dependency', 'noretake'], false, false, 'dependency'],
])(
  'with the reasons %j, the password given: %s, in a review: %s, the message is "%s"',
  (names, given, review, first) => {
    const preventaccessreasons = names.map(reason => ({ reason, message: '' }));
    expect(getPreventAccessReason({ preventaccessreasons }, given, review)?.reason).toBe(first);
  },
);
