import { TestDesktop } from '@testing/desktop';
import { InAppBrowserMock } from './in-app-browser';

describe('windows for web pages in a desktop program', () => {
  const desktop = new TestDesktop(async () => undefined);
  const browser = new InAppBrowserMock(desktop);
  const open = (url: string, options?: string | Record<string, string>) => {
    const opened = browser.create(url, '_blank', options);

    return { opened, window: desktop.windows.at(-1)! };
  };

  it.each([
    [undefined, { isShown: true, hasFrame: true, isFullScreen: false }],
    ['location=no,hidden=yes', { isShown: false, hasFrame: false, isFullScreen: false }],
    [
      { fullscreen: 'yes', hidden: 'no' },
      { isShown: true, hasFrame: true, isFullScreen: true },
    ],
  ])('have the requested options: %o', (options, look) => {
    expect(open('https://school.example/', options).window.options).toMatchObject({
      ...look,
      width: 1920,
      height: 600,
    });
  });

  it.each([
    ['https://school.example/launch.php?service=app&passport=1', true],
    ['https://school.example/admin/launch.php?service=app&x=2&passport=1', true],
    ['https://school.example/launch.php?service=&passport=1', false],
    ['https://school.example/launch.php?passport=1&service=app', false],
  ])('pretend to be a tablet for logins: %s', (url, isTablet) => {
    expect(!!open(url).window.options.userAgent?.includes('iPad')).toBe(isTablet);
  });

  it('load nothing before the cookies of the previous user are deleted', async () => {
    let cleared = () => {};
    desktop.cookiesCleared = new Promise(resolve => (cleared = resolve));
    const { window } = open('https://school.example/', { clearsessioncache: 'yes' });
    await Promise.resolve();
    expect(window.loaded).toEqual([]);

    cleared();
    await vi.waitFor(() => expect(window.loaded).toEqual(['https://school.example/']));
  });

  it('report the pages that they load, and once that they were closed', () => {
    const { opened, window } = open('https://school.example/');
    const heard: unknown[] = [];
    opened.on('loadstart').subscribe(event => heard.push(event));
    opened.on('exit').subscribe(({ type }) => heard.push(type));
    window.tell('loadstop', 'https://school.example/');
    window.tell('loadstart', 'orvanemobile://token=x');
    opened.close();
    opened.close();

    expect(heard).toEqual([{ type: 'loadstart', url: 'orvanemobile://token=x' }, 'exit']);
  });
});
