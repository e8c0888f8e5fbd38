/*
 * Checks which parts of an HTML text are drawn and which are removed, by comparing the markup
 * inside the mounted component with the expected one.
 */
import { expect, test } from 'vitest'
import { mountComponent } from '../testing/mount'
import RichText from './RichText.vue'

// `null` stands for a text that must stay as it is. A `span` keeps its style if that is just a
// colour; with `position` beside it the whole style goes. A picture keeps a width of 50% but loses
// one of 500%. A line break within `javascript:` doesn't save the address.
test.each([
  ['<p onclick="x()" style="color:red">文<b>字</b></p>', '<p>文<b>字</b></p>'],
  ['<img src="/static/a.png" onerror="x()">', '<img src="/static/a.png">'],
  ['<a href="javascript:x()">链接</a>', '<a>链接</a>'],
  ['<a href=" java&#10;script:x()">链接</a>', '<a>链接</a>'],
  ['<a href="https://example.com/a" target="_top">链接</a>', '<a href="https://example.com/a">链接</a>'],
  ['<iframe src="https://example.com"></iframe><script>x()</script><p>完</p>', '<p>完</p>'],
  ['<svg><a xlink:href="javascript:x()"><text>x</text></a></svg><p>完</p>', '<p>完</p>'],
  ['<form action="/x"><input name="a"><p>完</p></form>', '<p>完</p>'],
  ['<span style="color: #2196f3;">#猫咪</span> <img src="/a.png" width="50%">', null],
  ['<span style="color: #2196f3; position: fixed">#猫咪</span>', '<span>#猫咪</span>'],
  ['<p style="color: #2196f3;">文</p><img src="/a.png" width="500%">', '<p>文</p><img src="/a.png">'],
  ['<table><tbody><tr><td colspan="2">格</td></tr></tbody></table>', null],
])('%s', (html, drawn) => {
  const { host } = mountComponent(RichText, { html })
  expect(host.querySelector('.rich-text')!.innerHTML).toBe(drawn ?? html)
})
