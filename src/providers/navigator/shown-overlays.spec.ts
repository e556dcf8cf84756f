import { hideCoveredPages } from './shown-overlays';

it('hides the pages from screen readers while any dialog is open, in whatever order they close', () => {
  const pages = document.createElement('div');
  hideCoveredPages(pages);
  const [menu, notice, toast] = ['ion-popover', 'ion-loading', 'ion-toast'].map(name =>
    document.body.appendChild(document.createElement(name)),
  );
  const tell = (overlay: Element, event: string) => {
    overlay.dispatchEvent(new Event(event, { bubbles: true }));

    return pages.ariaHidden;
  };
  try {
    expect(tell(toast!, 'willPresent')).toBeNull();
    expect(tell(menu!, 'willPresent')).toBe('true');
    expect(tell(notice!, 'willPresent')).toBe('true');
    expect(tell(menu!, 'willDismiss')).toBe('true');
    expect(tell(notice!, 'willDismiss')).toBeNull();
  } finally {
    [menu, notice, toast].forEach(overlay => overlay!.remove());
  }
});
