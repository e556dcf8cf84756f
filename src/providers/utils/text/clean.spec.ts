import { cleanHtml, cleanToElement } from './clean';

const SCRIPTS = [
  '<script>run()</script>',
  '<img src=x onerror="run()">',
  '<a href="java&#10;script:run()">x</a>',
  '<a href="data:text/html,<script>run()</script>">x</a>',
  '<form action="javascript:run()"><button formaction="javascript:run()">x</button></form>',
  '<iframe srcdoc="<script>run()</script>"></iframe>',
  '<iframe src=" JavaScript:run()"></iframe>',
  '<object data="javascript:run()"></object>',
  '<embed src="data:text/html,run()">',
  '<svg><script>run()</script><a xlink:href="javascript:run()"><text>x</text></a></svg>',
  '<svg><animate attributeName="href" to="javascript:run()"/></svg>',
  '<math><mtext></mtext><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=run()&gt;">',
  '<link rel="import" href="run"><meta http-equiv="refresh" content="0;url=run"><base href="run">',
];

describe('texts of a site', () => {
  it.each(SCRIPTS)('lose everything that could run scripts: %s', html => {
    const names = 'script, link, meta, base, [srcdoc], [formaction], [onerror]';
    for (const element of [
      cleanToElement(html),
      new DOMParser().parseFromString(cleanHtml(html), 'text/html'),
    ]) {
      expect(element.querySelector(names)).toBeNull();
      const addresses = [...element.querySelectorAll('*')].flatMap(({ attributes }) =>
        [...attributes].map(({ value }) => value.replace(/\s/g, '').toLowerCase()),
      );
      expect(addresses.filter(value => /^(javascript|data):/.test(value))).toEqual([]);
    }
  });

  it.each([
    '<iframe src="https://video.example/1" width="560" allow="fullscreen" allowfullscreen="" sandbox="allow-scripts"></iframe>',
    '<video controls="" poster="a.png" data-setup="{&quot;a&quot;:1}"><source src="a.mp4" type="video/mp4"><track src="a.vtt" kind="captions"></video>',
    '<object data="https://site.example/a.pdf" type="application/pdf" width="50%"></object>',
    '<a href="orvanemobile://link=https://site.example" target="_blank" class="btn" id="c3">x</a>',
    '<img src="data:image/png;base64,AAAA" class="kelm_image_button_right" style="float: right;">',
    '<input type="radio" name="q1:2_answer" value="0" checked="checked" data-x="1" aria-label="y">',
    '<span class="nolink" lang="tr">ı</span><nolink>x</nolink><tex>x</tex>',
  ])('keep what they need: %s', html => {
    expect(cleanToElement(html).innerHTML).toBe(html);
  });

  it('are shown completely, whatever their HTML is like', () => {
    const text = cleanToElement(
      'one</div></p>two<iframe src="https://x.example"><a href="x">three</a></iframe>four',
    );

    expect(text.textContent).toBe('onetwofour');
    expect(text.querySelector('iframe')).not.toBeNull();
    expect(cleanToElement('').childNodes).toHaveLength(0);
    expect(cleanToElement('<style>p {}</style>x').innerHTML).toBe('<style>p {}</style>x');
  });

  it.each([
    ['<iframe src="https://x.example" allow="microphone; fullscreen *"></iframe>', 'allow="fullscreen *"'],
    [
      '<button popovertarget="x">Read more</button><div id="x" popover="">Log in</div>',
      '<div id="x">Log in</div>',
    ],
    ['<frameset><frame src="x">text</frameset>', 'text'],
  ])('can’t record or cover anything, and stay visible: %s', (html, left) => {
    const cleaned = cleanToElement(html).innerHTML;
    expect(cleaned).toContain(left);
    expect(cleaned.replace(/data-original-\S+/g, '')).not.toMatch(/microphone|popover/);
  });

  it('contain a formula once for screen readers', () => {
    const html =
      '<math><semantics><mi>x</mi><annotation encoding="application/x-tex">x</annotation></semantics></math>';

    expect(cleanToElement(html).innerHTML).toBe('<math><mi>x</mi></math>');
  });

  it('don’t freeze the browser with a style sheet', () => {
    const html = `<b>x</b><style>${'a {'.repeat(20_000)}</style>`;

    expect(cleanToElement(html).innerHTML).toBe('<b>x</b>');
    expect(cleanHtml(html)).toBe('<b>x</b>');
  });

  it('can’t open anything outside of the app from a dialog', () => {
    expect(
      cleanHtml(`<b>x</b><form action="https://x.example"><style>b {}</style></form><svg><a
        xlink:href="https://x.example"><text>y</text></a></svg><math href="https://x.example"><mi>z</mi></math>`),
    ).toBe('<b>x</b>');
  });
});
