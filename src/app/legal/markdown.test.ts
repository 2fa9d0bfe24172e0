import { expect, test } from 'vitest';
import { renderLegalMarkdown } from './markdown';

test.each([
  [undefined, ''],
  ['one\r\ntwo\n \t\nthree', '<p>one two</p>\n<p>three</p>'],
  ['- a\n- b\n\n- c\n\nend', '<ul><li>a</li><li>b</li><li>c</li></ul>\n<p>end</p>'],
  ['- a\nb', '<p>- a b</p>'],
  ['# One\nline\n\n### Three', '<h1>One line</h1>\n<h3>Three</h3>'],
  ['#### four\n\n#none', '<p>#### four</p>\n<p>#none</p>'],
  ['**bold** and *slanted*, not _this_', '<p><strong>bold</strong> and <em>slanted</em>, not _this_</p>'],
  ['<b onclick="x">R&D\'s</b>', '<p>&lt;b onclick=&quot;x&quot;&gt;R&amp;D&#39;s&lt;/b&gt;</p>'],
  [
    '[here](https://a.example/?b=1&c=2)',
    '<p><a href="https://a.example/?b=1&amp;c=2" target="_blank" rel="noopener noreferrer" class="external">here</a></p>',
  ],
  ['[here](javascript:alert) [there](page)', '<p>here there</p>'],
  [
    '[a@b.example](MAILTO:a@b.example), [write](mailto:c.d@e.example) [here](http://f.example).',
    '<p><bdi class="mail-address">a@b.example</bdi>, write (<bdi class="mail-address">c.d@e.example</bdi>) here (http://f.example).</p>',
  ],
  [
    '[me](https://me@a.example)',
    '<p><a href="https://me@a.example" target="_blank" rel="noopener noreferrer" class="external">me</a></p>',
  ],
])('%j', (markdown, html) => {
  expect(renderLegalMarkdown(markdown)).toBe(html);
});
