// What a note can hold: a row of lines, with code, tables and rules between them. Whatever is loaded,
// typed or pasted has this form, so that no command has to know another.
'use strict';

const {Schema} = require('prosemirror-model');

const PICTURE = ['src', 'alt', 'title', 'width', 'height', 'style'];
const VIDEO = ['src', 'poster', 'title'];
const TABLE = ['style', 'width', 'border', 'cellpadding', 'cellspacing', 'bgcolor'];
const ROW = ['style', 'bgcolor'];
const CELL = ['colspan', 'rowspan', 'style', 'width', 'align', 'valign', 'bgcolor'];
const FORMAT = ['style', 'color', 'face', 'size'];

/** What is kept of the look of letters, and of lines. */
const LETTERS = ['color', 'background-color', 'font-family', 'font-size', 'font-style', 'font-weight',
                 'font-variant-caps', 'text-transform', 'text-decoration-line', 'vertical-align'];
const LINES = [...LETTERS.slice(0, -1), 'list-style-type', 'direction', 'text-align'];

const valuesOf = (node, names) =>
    Object.fromEntries(names.map(name => [name, node.getAttribute(name) || '']));
const withoutEmpty = attributes =>
    Object.fromEntries(Object.entries(attributes).filter(([, value]) => value));
const optional = names => Object.fromEntries(names.map(name => [name, {default: ''}]));

const media = (tag, names, more = {}) => ({
  inline: true,
  group: 'inline',
  attrs: optional(names),
  parseDOM: [{tag, getAttrs: node => valuesOf(node, names)}],
  toDOM: ({attrs}) => [tag, {...withoutEmpty(attrs), ...more}],
});
const mark = (tag, ...others) => ({
  parseDOM: [tag, ...others].map(each => ({tag: each})),
  toDOM: () => [tag, 0],
});

/** Items stand beside the other lines, so the page indents and counts them itself, each depth by itself. */
function itemStyle({list, depth, number, style}) {
  const counter = `item${depth}`;
  const [, numerals = 'decimal'] = style.match(/list-style-type: ([\w-]+)/) || [];
  const sign = numerals === 'none' ? '""' : `counter(${counter}, ${numerals}) ". "`;
  const count = list === 'ol' && number === null ? `counter-increment: ${counter};`
      : `counter-set: ${counter} ${number || 0};`;
  return `--depth: ${depth}; --number: ${sign}; counter-reset: item${depth + 1}; ${count}`;
}
function lineToDOM({attrs}) {
  const {tag, list, box, style} = attrs;
  return [tag, withoutEmpty({
    style: list ? `${style} ${itemStyle(attrs)}` : style,
    class: box === null ? '' : 'task',
    'data-checked': box ? 'true' : '',
    'data-list': list,
  }), 0];
}

const nodes = {
  doc: {content: 'block+'},
  /**
   * A paragraph, heading, quotation or item. Its list and its check box are neither elements around
   * it nor letters in it, but facts of the line: `box` is null, false, or true when ticked. `number`
   * is that of an item which doesn't go on from the one above.
   */
  line: {
    group: 'block',
    content: 'inline*',
    attrs: {
      tag: {default: 'div'},
      list: {default: ''},
      depth: {default: 0},
      number: {default: null},
      box: {default: null},
      style: {default: ''},
    },
    parseDOM: [{tag: 'div'}, {tag: 'p', attrs: {tag: 'p'}}],
    toDOM: lineToDOM,
  },
  code: {
    group: 'block',
    content: 'inline*',
    code: true,
    attrs: optional(['style']),
    parseDOM: [{tag: 'pre', preserveWhitespace: 'full', getAttrs: node => valuesOf(node, ['style'])}],
    toDOM: ({attrs}) => ['pre', withoutEmpty(attrs), 0],
  },
  rule: {group: 'block', parseDOM: [{tag: 'hr'}], toDOM: () => ['hr']},
  table: {
    group: 'block',
    content: 'row+',
    isolating: true,
    attrs: optional(TABLE),
    parseDOM: [{tag: 'table', getAttrs: node => valuesOf(node, TABLE)}],
    toDOM: ({attrs}) => ['table', withoutEmpty(attrs), ['tbody', 0]],
  },
  row: {
    content: 'cell+',
    attrs: optional(ROW),
    parseDOM: [{tag: 'tr', getAttrs: node => valuesOf(node, ROW)}],
    toDOM: ({attrs}) => ['tr', withoutEmpty(attrs), 0],
  },
  cell: {
    content: 'block+',
    isolating: true,
    attrs: {tag: {default: 'td'}, ...optional(CELL)},
    parseDOM: ['td', 'th'].map(tag => ({tag, getAttrs: node => ({tag, ...valuesOf(node, CELL)})})),
    toDOM: ({attrs: {tag, ...others}}) => [tag, withoutEmpty(others), 0],
  },
  text: {group: 'inline'},
  break: {inline: true, group: 'inline', parseDOM: [{tag: 'br'}], toDOM: () => ['br']},
  /** A check box between words. */
  box: {
    inline: true,
    group: 'inline',
    attrs: {checked: {default: false}},
    toDOM: ({attrs: {checked}}) => ['input', {type: 'checkbox', ...checked && {checked: 'checked'}}],
  },
  picture: media('img', PICTURE),
  video: media('video', VIDEO, {controls: ''}),
};
/** One selects letters, and never an element as such. */
for (const node of Object.values(nodes)) node.selectable = false;

const marks = {
  link: {
    attrs: {href: {}, ...optional(['style'])},
    inclusive: false,
    parseDOM: [{tag: 'a[href]', getAttrs: node => valuesOf(node, ['href', 'style'])}],
    toDOM: ({attrs}) => ['a', withoutEmpty(attrs), 0],
  },
  /** What the toolbar cannot make, as it came. */
  format: {
    attrs: {tag: {}, ...optional(FORMAT)},
    excludes: '',
    parseDOM: [{
      tag: 'font,span[style],code,mark,small,big,kbd,samp,tt,var,cite,dfn,ins,q',
      getAttrs: node => ({tag: node.localName, ...valuesOf(node, FORMAT)}),
    }],
    toDOM: ({attrs: {tag, ...others}}) => [tag, withoutEmpty(others), 0],
  },
  bold: mark('b', 'strong'),
  italic: mark('i', 'em'),
  underline: mark('u'),
  strikeThrough: mark('s', 'strike', 'del'),
  subscript: mark('sub'),
  superscript: mark('sup'),
};

const schema = new Schema({nodes, marks});
const {line: LINE, code: CODE, picture: PICTURE_NODE} = schema.nodes;

const isPlain = ({type, attrs}) => type === LINE && !attrs.list && attrs.box === null;
const isBlank = doc =>
    doc.childCount === 1 && isPlain(doc.firstChild) && !doc.firstChild.content.size;

/**
 * Whether such an element takes over what is said around it: headings and code have letters of their own,
 * and each list its signs.
 */
function isInherited(tag, declaration) {
  if (tag === 'pre') return !declaration.startsWith('font-family');
  if (/^[uo]l$/.test(tag)) return !declaration.startsWith('list-style-type');
  return !/^h[1-6]$/.test(tag) || !/^font-(size|weight)/.test(declaration);
}
/** Of such a look. */
const declarationsOf = look => look ? look.split(/(?<=;) /) : [];

/** Their keys. */
function picturesIn(part) {
  const keys = [];
  part.descendants(({type, attrs}) => void (type === PICTURE_NODE && keys.push(attrs.src)));
  return keys;
}

module.exports = {
  schema, LINE, CODE, PICTURE: PICTURE_NODE, LETTERS, LINES, valuesOf, isPlain, isBlank, isInherited,
  declarationsOf, picturesIn,
  attributes: {picture: PICTURE, video: VIDEO, table: TABLE, row: ROW, cell: CELL, format: FORMAT},
};
