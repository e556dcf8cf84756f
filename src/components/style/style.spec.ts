import { scopeStyles } from './scope-styles';

describe('a style sheet of a site', () => {
  let page: HTMLElement;
  const color = (id: string) => getComputedStyle(page.querySelector(`#${id}`)!).color;
  const RED = 'rgb(255, 0, 0)';

  beforeEach(() => {
    page = document.createElement('div');
    page.style.color = 'black';
    page.innerHTML = `
      <p id="outside" class="x">x</p>
      <div class="part" id="part"><style></style><p id="inside" class="x">x</p></div>`;
    document.body.append(page);
  });

  afterEach(() => page.remove());

  it.each([
    ['.x { color: red }', ['inside']],
    ['a, p.x { color: red }', ['inside']],
    ['body { color: red }', ['part', 'inside']],
    ['html body .x { color: red }', ['inside']],
    ['@media (min-width: 1px) { @supports (color: red) { p { color: red } } }', ['inside']],
    // Attempts to get out of the part.
    ['} } } .x { color: red }', []],
    ['.x:not(&) { color: red }', ['inside']],
    [':is(&, *) { color: red }', ['part', 'inside']],
    ['@import "x.css"; @layer a { .x { color: red } }', ['inside']],
  ])('reaches only its part of the page: %s', (css, reached) => {
    for (const selector of ['.part', undefined]) {
      page.querySelector('style')!.textContent = scopeStyles(css, selector);

      expect(['outside', 'part', 'inside'].filter(id => color(id) === RED)).toEqual(reached);
    }
  });

  it.each(['.part', undefined])('can have animations and fonts: %s', selector => {
    page.querySelector('style')!.textContent = scopeStyles(
      `@keyframes turn { to { rotate: 1turn } } @font-face { font-family: My Font; src: local(x) }
        @media all { #inside { animation: fade, turn 1s; font: 12px 'My Font', serif } }`,
      selector,
    );
    const inside = page.querySelector('#inside')!;

    expect(inside.getAnimations()).toHaveLength(1);
    expect(
      [...document.fonts].some(({ family }) => getComputedStyle(inside).fontFamily.includes(family)),
    ).toBe(true);
  });
});
