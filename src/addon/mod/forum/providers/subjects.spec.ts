import { getReplySubject, isReplySubject } from './subjects';

describe('subjects of replies', () => {
  it.each([
    ['Osmosis', 'Re:', 'Re: Osmosis'],
    ['Re: Osmosis', 'Re:', 'Re: Osmosis'],
    ['RE: Osmosis', 'Ynt:', 'RE: Osmosis'],
    ['Ynt: Geçişme', 'Re:', 'Ynt: Geçişme'],
    ['Salt &amp; water: a &lt; b', 'Re:', 'Re: Salt & water: a < b'],
    ['Really: why?', 'Re:', 'Re: Really: why?'],
  ])('%s answered with %s', (subject, prefix, answer) => {
    expect(getReplySubject(subject, prefix)).toBe(answer);
  });

  it.each([
    ['Re: Osmosis', 'Osmosis', true],
    ['Ynt: Re: Osmosis', 'Re: Osmosis', true],
    ['Re: Diffusion', 'Osmosis', false],
  ])('%s below %s', (subject, parentSubject, isReply) => {
    expect(isReplySubject(subject, parentSubject, 'Ynt:')).toBe(isReply);
  });
});
