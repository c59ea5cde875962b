// From HTML, stored or pasted, to the lines of a note.
'use strict';

const {schema, LINE, CODE, LETTERS, LINES, valuesOf, isInherited, declarationsOf, attributes} = require('note');
const {parse, styleOf} = require('inert');
const {keyOf} = require('pictures');

const BLOCKS = new Set(('ADDRESS ARTICLE ASIDE BLOCKQUOTE CAPTION CENTER DD DETAILS DIV DL DT FIELDSET ' +
    'FIGCAPTION FIGURE FOOTER FORM H1 H2 H3 H4 H5 H6 HEADER HGROUP HR LEGEND LI MAIN MENU NAV OL P PRE ' +
    'SECTION SUMMARY TABLE TBODY TFOOT THEAD TR UL').split(' '));
const MARKS = {B: 'bold', STRONG: 'bold', I: 'italic', EM: 'italic', U: 'underline',
               S: 'strikeThrough', STRIKE: 'strikeThrough', DEL: 'strikeThrough',
               SUB: 'subscript', SUP: 'superscript'};
const BOLD = schema.mark('bold');

/** As cleaned notes have them. */
const ADDRESS = /^(https?:\/\/|mailto:|tel:)/i;

const NUMERALS = {a: 'lower-alpha', A: 'upper-alpha', i: 'lower-roman', I: 'upper-roman'};
/** What older pages say by attributes. */
function lookOfAttributes(node) {
  const side = node.tagName === 'CENTER' ? 'center' : node.getAttribute('align');
  const numerals = node.tagName === 'OL' && NUMERALS[node.type];
  return (side ? `text-align: ${side};` : '') + (node.dir ? `direction: ${node.dir};` : '') +
      (numerals ? `list-style-type: ${numerals};` : '');
}

/** What is kept of the look of pictures, of a table and its parts. */
const PICTURES = ['width', 'min-width', 'height', 'vertical-align'];
const CELLS = /^(color|background-color|font|text-align|vertical-align|width|padding|border)/;
const FRAMES_OF_CELLS = /^(color|background-color|font|text-align|border-(collapse|spacing))/;

const ownStyle = node => node.style || {};  // formulas have none
/** All others become the note's own, which has the accents and signs of all languages. */
const FONTS = /mono|courier|times|(?<!sans-)serif/i;
const fontOf = family => FONTS.test(family) ? family : 'sans-serif';

/** Always in the order of the names, so that what looks the same is the same. */
function lookOf(style, names) {
  if (!style?.length) return '';
  return names.map(name => [name, style.getPropertyValue(name)])
      .filter(([, value]) => value && value !== 'inherit')
      .map(([name, value]) => `${name}: ${name === 'font-family' ? fontOf(value) : value};`).join(' ');
}
function frameOf(node, names) {
  const style = styleOf(node.style.cssText.replaceAll('!important', ''));
  for (const name of [...style]) {
    if (!names.test(name) || /^(normal|inherit)$/.test(style.getPropertyValue(name))) style.removeProperty(name);
  }
  if (style.fontFamily) style.fontFamily = fontOf(style.fontFamily);
  return style.cssText;
}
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
  const isPart = style.display === 'table-cell' || node.tagName === 'LI';
  return isGap || isPart || isRow(ownStyle(node.parentNode));
}

/** What such an element takes over of the look of letters. */
const marksAround = (marks, tag) => marks.map(({type, attrs}) => {
  const style = declarationsOf(attrs.style).filter(each => isInherited(tag, each)).join(' ');
  return type.create({...attrs, style});
}).filter(({attrs}) => attrs.tag !== 'span' || attrs.style);

function marksOf(node, marks) {
  const {tagName: tag} = node;
  const {fontWeight, fontStyle} = ownStyle(node);
  const isUndone = {bold: /^(normal|[1-5]00)$/.test(fontWeight), italic: fontStyle === 'normal'};
  marks = marks.filter(({type}) => !isUndone[type.name]);
  const style = lookOf(node.style, LETTERS);
  const href = tag === 'A' && node.getAttribute('href');
  if (ADDRESS.test(href)) return schema.mark('link', {href, style}).addToSet(marks);
  if (tag === 'B' && isUndone.bold) return marks;  // some programs put it around a page
  const name = MARKS[tag];
  if (name && !isUndone[name]) marks = schema.mark(name).addToSet(marks);
  const look = {...valuesOf(node, attributes.format), style};
  if (!FONTS.test(look.face)) look.face = '';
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
  return number === 1 && !(lineAbove?.attrs.depth >= depth) ? null : number;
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
    const {tagName: tag} = node;
    if (node.nodeType !== Node.ELEMENT_NODE || tag === 'RP' || ownStyle(node).display === 'none') return;
    const {whiteSpace} = ownStyle(node);
    if (whiteSpace) at = {...at, isPre: /^(pre|break)/.test(whiteSpace)};
    if (tag === 'BR') this.breakLine(at);
    else if (/^(IMG|VIDEO|AUDIO)$/.test(tag)) this.media(node, at);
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
    const inherited = declarationsOf(at.attrs.style).filter(each => isInherited(name, each));
    const own = lookOf(styleOf(lookOfAttributes(node) + node.style.cssText), LINES);
    const style = lookOf(styleOf(inherited.join('') + own), LINES);
    if (tag === 'PRE') return {type: CODE, attrs: {style}, marks: []};
    const attrs = {...at.attrs, style};
    const inside = {...at, attrs, isInRow: at.isInRow || tag === 'LI' || isRow(ownStyle(node))};
    if (!BLOCKS.has(tag)) inside.marks = marksOf(node, at.marks);
    if (/^H[1-6]$/.test(tag)) inside.marks = attrs.list ? BOLD.addToSet(at.marks) : marksAround(at.marks, name);
    const isQuoted = tag === 'P' && attrs.tag === 'blockquote';
    if (/^(H[1-6]|P|BLOCKQUOTE)$/.test(tag) && !attrs.list && !isQuoted) attrs.tag = name;
    if (/^[UO]L$/.test(tag)) {
      Object.assign(attrs, {tag: 'div', list: name, depth: (attrs.depth || 0) + 1});
      inside.item = null;
    }
    if (tag === 'LI') {
      if (!attrs.list) Object.assign(attrs, {list: 'ul', depth: 1});
      attrs.number = numberOf(node, this.blocks.at(-1), attrs.depth);
      inside.item = {};
    }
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
    if (at.attrs.list && !at.item && !this.line && !data.trim()) return;  // between the items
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
    const isAbove = node.tagName === 'RT';  // other words, as the sound of Chinese ones does
    const hasWords = /[^ \r\n]/.test(node.textContent) || node.querySelector('img,video');
    if (isAbove) this.text('(', at);
    this.children(node, hasWords ? {...at, marks: marksOf(node, at.marks)} : at);
    if (isAbove) this.text(')', at);
    if (isOwnWord && node.firstChild) this.setApart(at);
  }
  setApart(at) {
    if (!this.isBehindSpace()) this.add(schema.text(' ', at.marks), at);
  }
  isBehindSpace() {
    const last = this.line?.content.at(-1);
    return !last || last.type.name === 'break' || (last.isText && last.text.endsWith(' '));
  }

  /** A video plays sound alone, too. */
  media(node, at) {
    const type = node.tagName === 'IMG' ? 'picture' : 'video';
    const attrs = valuesOf(node, attributes[type]);
    const style = lookOf(node.style, PICTURES);
    if (type === 'picture') Object.assign(attrs, {src: keyOf(attrs.src), style});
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
    const style = frameOf(node, hasFrames ? FRAMES_OF_CELLS : CELLS);
    this.blocks.push(schema.node('table', {...valuesOf(node, attributes.table), style}, rows));
  }
  row(node, widths) {
    const cells = [...node.cells].map((cell, i) => {
      const attrs = {tag: cell.localName, ...valuesOf(cell, attributes.cell), style: frameOf(cell, CELLS)};
      return schema.node('cell', {...attrs, width: attrs.width || widths[i] || ''}, linesOf(cell));
    });
    const attrs = {...valuesOf(node, attributes.row), style: frameOf(node, CELLS)};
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
