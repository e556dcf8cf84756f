import { followReturns } from './browser-leaving';

const SECOND = 1000;

it.each([
  ['after a minute in another program', 60 * SECOND, false, 1],
  ['but not after a file dialog', 50 * SECOND, false, 0],
  ['but not after a minute in a frame of the app', 60 * SECOND, true, 0],
])('the user returns to a visible window %s', (_name, time, isInFrame, returns) => {
  const onReturn = vi.fn();
  followReturns(onReturn);
  vi.spyOn(document, 'hasFocus').mockReturnValue(isInFrame);
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0);
  window.dispatchEvent(new Event('blur'));
  clock.mockReturnValue(time);
  window.dispatchEvent(new Event('focus'));
  expect(onReturn).toHaveBeenCalledTimes(returns);
});
