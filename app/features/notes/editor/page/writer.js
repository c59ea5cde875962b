// From the lines of a note to the HTML that is stored.
'use strict';

const {DOMSerializer} = require('prosemirror-model');
const {schema, LINE, CODE, isInherited, declarationsOf, picturesIn} = require('note');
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

const tagOf = ({type, attrs}) => type === CODE ? 'pre' : attrs.list || attrs.tag;
/** What a line says of its look beside what is said around it. */
const ownLook = (block, around) => declarationsOf(block.attrs.style)
    .filter(each => !around.includes(each) || !isInherited(tagOf(block), each)).join(' ');

function lineHtml(line, nameSource, around) {
  const {tag, list, number, box} = line.attrs;
  const style = ownLook(line, around);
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
  const inside = (node, write) => node.content.content.map(write).join('');
  const rowHtml = row =>
      `${startTag('tr', row.attrs)}${inside(row, cell => cellHtml(cell, nameSource))}</tr>`;
  return `${startTag('table', table.attrs)}<tbody>${inside(table, rowHtml)}</tbody></table>`;
}

const WRITERS = {
  line: lineHtml,
  /** Readers leave out a line end at its beginning. */
  code: (code, nameSource, around) => `${startTag('pre', {style: ownLook(code, around)})}${
      wordsOf(code, nameSource).replace(/^\n/, '\n\n')}</pre>`,
  table: tableHtml,
  rule: () => '<hr>',
};
/** Of the blocks that have not changed since. Where pictures are stored changes without them. */
const written = new WeakMap();

function blockHtml(block, nameSource, around) {
  const known = written.get(block);
  if (known?.around === around.join()) return known.html;
  const html = WRITERS[block.type.name](block, nameSource, around);
  if (!picturesIn(block).length) written.set(block, {around: around.join(), html});
  return html;
}

/** Whether a block is the same below an element that says this. */
const canStandIn = (declaration, block) => !block.isTextblock || !isInherited(tagOf(block), declaration) ||
    declarationsOf(block.attrs.style).includes(declaration);

/**
 * A page says once what its lines look like, and so does a note, which else could get too long: {look, blocks}
 * of each such part.
 */
function partsOf(blocks) {
  const parts = [];
  let former = null;
  for (const block of blocks) {
    const part = parts.at(-1);
    const look = block.isTextblock ? declarationsOf(block.attrs.style) : part?.look || [];
    const shared = part?.look.filter(each => canStandIn(each, block));
    const isAlike = part && 2 * shared.length >= Math.max(part.look.length, look.length);
    if (isAlike || (former?.attrs.list && block.attrs.list)) {
      part.look = shared;
      part.blocks.push(block);
    } else {
      parts.push({look, blocks: [block]});
    }
    former = block;
  }
  return parts;
}

function partHtml({look, blocks}, nameSource) {
  const isLong = look.length > 1 && blocks.length > 1;
  const lists = new Lists();
  let html = '';
  for (const block of blocks) {
    const {list = '', depth = 0} = block.attrs;
    html += lists.goTo(list, depth) + blockHtml(block, nameSource, isLong ? look : []);
  }
  html += lists.goTo('', 0);
  return isLong ? `${startTag('div', {style: look.join(' ')})}${html}</div>` : html;
}

/** `nameSource` gives what a picture is to be found by. */
const htmlOf = (blocks, nameSource = sourceOf) =>
    partsOf(blocks.content).map(part => partHtml(part, nameSource)).join('');

module.exports = {htmlOf, wordsOf};
