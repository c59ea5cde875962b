// From HTML, stored or pasted, to the lines of a note.
'use strict';

const {schema, LINE, CODE, valuesOf, attributes} = require('note');
const {parse, lookOf, styleOf} = require('inert');
const {keyOf} = require('pictures');

const BLOCKS = new Set(('ADDRESS ARTICLE ASIDE BLOCKQUOTE CAPTION CENTER DD DETAILS DIV DL DT FIELDSET ' +
    'FIGCAPTION FIGURE FOOTER FORM H1 H2 H3 H4 H5 H6 HEADER HGROUP HR LEGEND LI MAIN MENU NAV OL P PRE ' +
    'SECTION SUMMARY TABLE TBODY TFOOT THEAD TR UL').split(' '));
const MARKS = {B: 'bold', STRONG: 'bold', I: 'italic', EM: 'italic', U: 'underline',
               S: 'strikeThrough', STRIKE: 'strikeThrough', DEL: 'strikeThrough',
               SUB: 'subscript', SUP: 'superscript'};

/** What is kept of the style of letters, lines, and the parts of a table. */
const LETTERS = /^(color|background-color|font|text-decoration|text-transform|vertical-align)/;
const LINES = /^(color|background-color|font|text-(align|decoration|transform)|direction)/;
const CELLS = /^(color|background-color|font|text-align|vertical-align|width|padding|border)/;
const FRAMES_OF_CELLS = /^(color|background-color|font|text-align|border-(collapse|spacing))/;

const ownStyle = node => node.style || {};  // formulas have none
const isRow = ({display, flexDirection}) => /flex/.test(display) && !/^column/.test(flexDirection);

/** Whether it stands below the words before it. What is laid out side by side stays a line. */
function beginsLine(node) {
  const around = ownStyle(node.parentNode);
  if (isRow(around)) return !!node.querySelector('br,div,p,li,table');
  if (/flex|grid/.test(around.display)) return true;
  const {display} = ownStyle(node);
  return display ? !/^(inline|contents|table-cell)/.test(display) : BLOCKS.has(node.tagName);
}

/** Whether there is room between it and the words beside it. */
function isApart(node) {
  const style = ownStyle(node);
  const isGap = !node.firstChild &&
      ['width', 'marginLeft', 'marginRight'].some(name => parseFloat(style[name]) > 0);
  return isGap || style.display === 'table-cell' || isRow(ownStyle(node.parentNode));
}

function marksOf(node, marks) {
  const {tagName: tag} = node;
  const href = tag === 'A' && node.getAttribute('href');
  if (href) marks = schema.mark('link', {href}).addToSet(marks);
  const isAroundPage = tag === 'B' && ownStyle(node).fontWeight === 'normal';
  if (MARKS[tag] && !isAroundPage) marks = schema.mark(MARKS[tag]).addToSet(marks);
  const look = {...valuesOf(node, attributes.format), style: lookOf(node, LETTERS)};
  const isOwn = /^(CODE|MARK|SMALL|BIG|KBD|SAMP|TT|VAR|CITE|DFN|INS|Q)$/.test(tag);
  if (!isOwn && !Object.values(look).some(Boolean)) return marks;
  const made = isOwn || tag === 'FONT' ? tag.toLowerCase() : 'span';
  return schema.mark('format', {tag: made, ...look}).addToSet(marks);
}

/** The number of an item, where it doesn't go on from the line above. */
function numberOf(item, lineAbove, depth) {
  const {parentNode: list, previousElementSibling: former} = item;
  if (item.hasAttribute('value')) return item.value;
  if (list.tagName !== 'OL' || (former && lineAbove?.attrs.depth >= depth)) return null;
  const number = list.start + [...list.children].indexOf(item);
  return number === 1 ? null : number;
}

/**
 * Goes through a page and makes lines of it, whatever boxes they come in. `at` is what surrounds a node:
 * the type and attributes of a line there, the marks of its letters, the item that it belongs to, whether
 * spaces count, and whether something may stand beside it.
 */
class Reader {
  constructor() {
    this.blocks = [];
    this.line = null;  // that takes the next words: {type, attrs, content, isPre}
  }

  read(node, at) {
    if (node.nodeType === Node.TEXT_NODE) return this.text(node.data, at);
    if (node.nodeType !== Node.ELEMENT_NODE || ownStyle(node).display === 'none') return;
    const {tagName: tag} = node;
    const {whiteSpace} = ownStyle(node);
    if (whiteSpace) at = {...at, isPre: /^(pre|break)/.test(whiteSpace)};
    if (tag === 'BR') this.breakLine(at);
    else if (tag === 'IMG' || tag === 'VIDEO') this.media(node, at);
    else if (tag === 'INPUT') this.box(node.hasAttribute('checked'), at);
    else if (beginsLine(node)) this.block(node, at);
    else this.words(node, at);
  }
  children(node, at) {
    node.childNodes.forEach(child => this.read(child, at));
  }

  // --- Lines ---

  block(node, at) {
    const {tagName: tag} = node;
    this.leaveLine(tag, at);
    if (tag === 'HR') return void this.blocks.push(schema.node('rule'));
    if (tag === 'TABLE') return this.table(node, at);
    const count = this.blocks.length;
    const inside = this.within(node, at);
    this.children(node, inside);
    this.leaveLine(tag, at);
    if (tag === 'LI' && this.blocks.length === count) this.open(inside), this.end();
  }

  within(node, at) {
    const {tagName: tag} = node;
    const name = tag.toLowerCase();
    if (tag === 'PRE') return {type: CODE, attrs: {style: lookOf(node, LINES)}, marks: []};
    const attrs = {...at.attrs};
    const inside = {...at, attrs, isInRow: at.isInRow || tag === 'LI' || isRow(ownStyle(node))};
    if (!BLOCKS.has(tag)) inside.marks = marksOf(node, at.marks);
    const isQuoted = tag === 'P' && attrs.tag === 'blockquote';
    if (/^(H[1-6]|P|BLOCKQUOTE)$/.test(tag) && !attrs.list && !isQuoted) attrs.tag = name;
    // It is bigger than the text around it, whose size the page has said.
    if (/^H[1-6]$/.test(tag)) attrs.style = styleOf(attrs.style || '', property => !/^font/.test(property));
    if (/^[UO]L$/.test(tag)) {
      Object.assign(attrs, {tag: 'div', list: name, depth: (attrs.depth || 0) + 1});
      inside.item = null;
    }
    if (tag === 'LI') {
      if (!attrs.list) Object.assign(attrs, {list: 'ul', depth: 1});
      attrs.number = numberOf(node, this.blocks.at(-1), attrs.depth);
      inside.item = {};
    }
    const look = lookOf(node, LINES);
    if (look) attrs.style = styleOf(`${attrs.style || ''} ${look}`);
    return inside;
  }

  /** A later paragraph of an item goes on in it. */
  open({type, attrs, item}) {
    if (this.line) return this.line;
    this.line = {type, attrs, content: []};
    if (item?.end && item.end === this.blocks.length) {
      const former = this.blocks.pop();
      this.line.attrs = former.attrs;
      this.line.content = [...former.content.content, schema.node('break')];
    }
    if (item) item.end = this.blocks.length + 1;
    return this.line;
  }
  add(node, at) {
    this.open(at).content.push(node);
  }

  /** The space behind its last word stays where more is to follow. */
  end(goesOn = false) {
    if (!this.line) return;
    const {type, attrs, content, isPre} = this.line;
    this.line = null;
    const last = content.at(-1);
    if (last?.isText && type === LINE && !isPre && !goesOn) {
      const text = last.text.replace(/ $/, '');
      content.splice(-1, 1, ...text ? [schema.text(text, last.marks)] : []);
    }
    if (content.at(-1)?.type.name === 'break') content.pop();
    // The page shows each space, so only those between words need not break.
    const shown = ({text, marks}) =>
        schema.text(text.replace(/\xa0(?=\s|$)|(?<=^|\s)\xa0/g, ' '), marks);
    const words = content.map(node => node.isText && type === LINE ? shown(node) : node);
    this.blocks.push(type.create(attrs, words));
  }

  hasBox() {
    return typeof this.line?.attrs.box === 'boolean';
  }
  /** A check box waits for the first of the lines beside it. */
  leaveLine(tag, {isInRow}) {
    const waits = isInRow && this.hasBox() && !this.line.content.length;
    if (!waits || /^([OU]L|LI|PRE|HR|TABLE)$/.test(tag)) this.end();
  }

  breakLine(at) {
    if (at.type === CODE) return this.add(schema.text('\n'), at);
    if (this.line && at.item) return this.add(schema.node('break'), at);
    this.open(at);
    this.end();
  }

  // --- Words ---

  text(data, at) {
    if (at.type === CODE) return void (data && this.add(schema.text(data, at.marks), at));
    if (at.attrs.list && !at.item && !data.trim()) return;  // between the items
    if (at.isPre) return this.preformatted(data, at);
    const text = data.replace(/[ \t\r\n]+/g, ' ').replace(this.isBehindSpace() ? /^ / : '', '');
    if (text) this.add(schema.text(text, at.marks), at);
  }
  preformatted(data, at) {
    data.split('\n').forEach((text, i) => {
      if (i) this.open(at), this.end();
      if (!text) return;
      this.add(schema.text(text, at.marks), at);
      this.line.isPre = true;
    });
  }

  words(node, at) {
    const isOwnWord = isApart(node);
    if (isOwnWord) this.setApart(at);
    const hasWords = /[^ \r\n]/.test(node.textContent) || node.querySelector('img,video');
    this.children(node, hasWords ? {...at, marks: marksOf(node, at.marks)} : at);
    if (isOwnWord && node.firstChild) this.setApart(at);
  }
  setApart(at) {
    if (!this.isBehindSpace()) this.add(schema.text(' ', at.marks), at);
  }
  isBehindSpace() {
    const last = this.line?.content.at(-1);
    return !last || last.type.name === 'break' || (last.isText && last.text.endsWith(' '));
  }

  media(node, at) {
    const type = node.tagName === 'IMG' ? 'picture' : 'video';
    const attrs = valuesOf(node, attributes[type]);
    if (type === 'picture') attrs.src = keyOf(attrs.src);
    else attrs.src ||= node.querySelector('source')?.getAttribute('src');
    if (attrs.src) this.add(schema.node(type, attrs, null, at.marks), at);
  }

  /** One that begins a line is that of the line. */
  box(checked, at) {
    if (this.line?.content.at(-1)?.type.name === 'break') this.end();
    const isWithin = at.type === CODE || this.line?.content.length || this.hasBox();
    if (isWithin) return this.add(schema.node('box', {checked}), at);
    this.end();
    this.open({...at, attrs: {...at.attrs, box: checked}, item: null});
    if (at.item) at.item.end = this.blocks.length + 1;
  }

  // --- Tables ---

  table(node, at) {
    if (node.caption) this.children(node.caption, at), this.end();
    const columns = [...node.querySelectorAll(':scope > col, :scope > colgroup > col')]
        .flatMap(({span, width}) => Array(span).fill(width));
    const rows = [...node.rows].map((row, i) => this.row(row, i ? [] : columns)).filter(Boolean);
    if (!rows.length) return;
    // A table scrolls by itself, so its own frame would be a second one around that of its cells.
    const hasFrames = node.querySelector('td[style*="border"],th[style*="border"]');
    const style = lookOf(node, hasFrames ? FRAMES_OF_CELLS : CELLS);
    this.blocks.push(schema.node('table', {...valuesOf(node, attributes.table), style}, rows));
  }
  row(node, widths) {
    const cells = [...node.cells].map((cell, i) => {
      const attrs = {tag: cell.localName, ...valuesOf(cell, attributes.cell), style: lookOf(cell, CELLS)};
      return schema.node('cell', {...attrs, width: attrs.width || widths[i] || ''}, linesOf(cell));
    });
    const attrs = {...valuesOf(node, attributes.row), style: lookOf(node, CELLS)};
    return cells.length ? schema.node('row', attrs, cells) : null;
  }
}

/** Of a page that ends with a space, more words may follow. */
function linesOf(page) {
  const reader = new Reader();
  reader.children(page, {type: LINE, attrs: {}, marks: []});
  reader.end(/[^\r\n]$/.test(page.lastChild?.data));
  return reader.blocks.length ? reader.blocks : [LINE.create()];
}
const noteOf = html => schema.node('doc', null, linesOf(parse(html)));

module.exports = {linesOf, noteOf};
