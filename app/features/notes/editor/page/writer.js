// From the lines of a note to the HTML that is stored.
'use strict';

const {DOMSerializer} = require('prosemirror-model');
const {schema, LINE, CODE, picturesIn} = require('note');
const {inert, element} = require('inert');
const {sourceOf} = require('pictures');

const BOX = {true: '<input type="checkbox" checked="checked">', false: '<input type="checkbox">', null: ''};

const serializer = DOMSerializer.fromSchema(schema);
const startTag = (name, attributes) => element(name, attributes).outerHTML.replace(/<\/[^>]*>$/, '');

/** In HTML, a space shows only between letters. */
function keepSpaces(holder) {
  const walker = inert.createTreeWalker(holder, NodeFilter.SHOW_TEXT);
  let isAfterSpace = true;
  let last = null;
  while (walker.nextNode()) {
    last = walker.currentNode;
    if (isAfterSpace) last.data = last.data.replace(/^ /, '\xa0');
    last.data = last.data.replace(/ (?= )/g, '\xa0');
    isAfterSpace = last.data.endsWith(' ');
  }
  if (isAfterSpace && last) last.data = last.data.replace(/ $/, '\xa0');
}

function wordsOf(line, nameSource = sourceOf) {
  const holder = inert.createElement('div');
  holder.append(serializer.serializeFragment(line.content, {document: inert}));
  for (const image of holder.querySelectorAll('img')) {
    const source = nameSource(image.getAttribute('src'));
    source ? image.setAttribute('src', source) : image.remove();
  }
  if (line.type === CODE) return holder.innerHTML;
  // At the end, a single one does not show.
  if (line.content.lastChild?.type.name === 'break') holder.append(inert.createElement('br'));
  keepSpaces(holder);
  return holder.innerHTML.replace(/\t+/g, '<span style="white-space: pre;">$&</span>');
}

/** Those around the last line, one in the other. */
class Lists {
  constructor() {
    this.open = [];  // {tag, end}, where `end` is that of its last item, which may hold the next list
  }
  /** What ends and begins in front of a line of that list and depth. */
  goTo(tag, depth) {
    let html = '';
    const isOther = this.open.length >= depth && depth > 0 && this.open[depth - 1].tag !== tag;
    while (this.open.length > (isOther ? depth - 1 : depth)) {
      const list = this.open.pop();
      html += `${list.end}</${list.tag}>`;
    }
    if (depth > 0 && this.open.length === depth) html += this.open.at(-1).end;
    while (this.open.length < depth) {
      this.open.push({tag, end: ''});
      html += `<${tag}>`;
    }
    if (depth > 0) this.open.at(-1).end = '</li>';
    return html;
  }
}

function lineHtml(line, nameSource) {
  const {tag, list, number, box, style} = line.attrs;
  const words = wordsOf(line, nameSource) || (box === null ? '<br>' : '');
  const start = list ? startTag('li', {value: number, style}) : startTag(tag, {style});
  return start + BOX[box] + words + (list ? '' : `</${tag}>`);
}

function cellHtml({attrs: {tag, ...others}, content}, nameSource) {
  const line = content.firstChild;
  const isPlain = content.childCount === 1 && line.eq(LINE.create(null, line.content));
  const inside = isPlain ? wordsOf(line, nameSource) : htmlOf(content, nameSource);
  return `${startTag(tag, others)}${inside}</${tag}>`;
}
function tableHtml(table, nameSource) {
  const partsOf = (node, write) => node.content.content.map(write).join('');
  const rowHtml = row =>
      `${startTag('tr', row.attrs)}${partsOf(row, cell => cellHtml(cell, nameSource))}</tr>`;
  return `${startTag('table', table.attrs)}<tbody>${partsOf(table, rowHtml)}</tbody></table>`;
}

const WRITERS = {
  line: lineHtml,
  /** Readers leave out a line end at its beginning. */
  code: (code, nameSource) => `${startTag('pre', code.attrs)}${
      wordsOf(code, nameSource).replace(/^\n/, '\n\n')}</pre>`,
  table: tableHtml,
  rule: () => '<hr>',
};
/** Of the blocks that have not changed since. Where pictures are stored changes without them. */
const written = new WeakMap();

function blockHtml(block, nameSource) {
  const known = written.get(block);
  if (known) return known;
  const html = WRITERS[block.type.name](block, nameSource);
  if (!picturesIn(block).length) written.set(block, html);
  return html;
}

/** `nameSource` gives what a picture is to be found by. */
function htmlOf(blocks, nameSource = sourceOf) {
  const lists = new Lists();
  let html = '';
  blocks.forEach(block => {
    const {list = '', depth = 0} = block.attrs;
    html += lists.goTo(list, depth) + blockHtml(block, nameSource);
  });
  return html + lists.goTo('', 0);
}

module.exports = {htmlOf, wordsOf};
