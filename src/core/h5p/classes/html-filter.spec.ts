import { filterXss } from './html-filter';

const COLOR = /^color: *#[a-f0-9]{6} *;?$/i;

it.each<[text: string, tags: string[] | undefined, expected: string]>([
  ['<p>1 > 0 < 2</p> <', ['p'], '<p>1 &gt; 0 &lt; 2</p> &lt;'],
  ['a & {b}; c &{d', [], 'a  c '],
  ['&copy; &#169; &#x00a9; & &#x9;', [], '&copy; &#169; &#xa9; &amp; &amp;#x9;'],
  ['<script>x</script><!-- y --><!doctype html>', undefined, 'x'],
  ['<A HREF=\'data:go\' onclick="x()">b</A>', ['a'], '<A href="go">b</A>'],
  ['<a href="java\tscript:x" title="Note: read">', ['a'], '<a href="x" title=" read">'],
  ['<a href="x&quot; onclick=&quot;y">', ['a'], '<a href="x&quot; onclick=&quot;y">'],
  ['<a href="https://a.b/c:d" rel=/e:f x1=y hidden>', ['a'], '<a href="https://a.b/c:d" rel="/e:f" hidden>'],
  ['<span style="color: #aabbcc;">', ['span'], '<span style="color: #aabbcc;">'],
  ['<span style="color: #abc"><b style="color: #aabbcc">', ['span', 'b'], '<span><b>'],
  ['<br/><td colspan=2>', ['br', 'td'], '<br /><td colspan="2">'],
  ['<p class="a" ', ['p'], '<p class="a">'],
  ['<p alt="<img onerror=x">', ['p'], '<p alt="">'],
])('%s with %j allowed', (text, tags, expected) => {
  expect(filterXss(text, tags, [COLOR])).toBe(expected);
});

it.each([
  ['a reference without an end', '&#x'.padEnd(200_000, '0')],
  ['comments without an end', '<!--x>'.repeat(50_000)],
])('the time for %s only depends on its length', (_name, text) => {
  const start = performance.now();
  filterXss(text);
  expect(performance.now() - start).toBeLessThan(1000);
});
