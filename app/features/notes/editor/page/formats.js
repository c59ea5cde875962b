// The buttons of the toolbar, and the links.
'use strict';

const {schema} = require('note');
const {partCode, splitLine} = require('edits');
const {linesIn, everyLine, hasMark, linkAt, isBelowPicture} = require('selection');
const {act, state} = require('text');

// --- Lines ---

/** `change` gives the new facts of a line for its old ones. */
const changeLines = change => act(tr => {
  const {empty, $from} = tr.selection;
  if (empty && isBelowPicture($from)) splitLine(tr);
  partCode(tr);
  for (const {node, pos} of linesIn(tr)) {
    tr.setNodeMarkup(pos, null, {...node.attrs, ...change(node.attrs)});
  }
  return tr;
});

const without = (style, name) => style.replace(new RegExp(`${name}:[^;]*;? ?`), '').trim();

const NO_LIST = {list: '', depth: 0, number: null};

function toggleList(list) {
  const isList = everyLine(state(), attrs => attrs.list === list);
  changeLines(({depth, style}) => ({
    ...isList ? NO_LIST : {list, depth: depth || 1, number: null, tag: 'div'},
    style: without(style, 'list-style-type'),
  }));
}
function toggleTag(tag) {
  const isTag = everyLine(state(), attrs => attrs.tag === tag);
  changeLines(() => ({...NO_LIST, tag: isTag ? 'div' : tag}));
}
/** Other lines become quotations, which stand further in, too. */
const moveItems = by => changeLines(({tag, list, depth}) => {
  if (!list) return {tag: (by > 0 ? {div: 'blockquote', p: 'blockquote'} : {blockquote: 'div'})[tag] || tag};
  return depth + by > 0 ? {depth: depth + by, number: null} : NO_LIST;
});
const align = side => changeLines(({style}) => ({
  style: `${without(style, 'text-align')} text-align: ${side};`.trim(),
}));

/** Where all lines have such a one, it goes. What is done stays so while others get their box. */
function insertCheckbox(isTicked) {
  const now = state();
  const isSame = everyLine(now, ({box}) => box === isTicked);
  const keepsTicks = !isTicked && !everyLine(now, ({box}) => box !== null);
  changeLines(({box}) => {
    if (isSame) return {box: null};
    return {box: keepsTicks && box !== null ? box : isTicked};
  });
}

// --- Letters ---

const toggleMark = name => act((tr, now) => {
  const type = schema.marks[name];
  const {from, to, empty} = tr.selection;
  const isOn = hasMark(now, type);
  if (empty) return isOn ? tr.removeStoredMark(type) : tr.addStoredMark(type.create());
  return isOn ? tr.removeMark(from, to, type) : tr.addMark(from, to, type.create());
});
const setFormat = attrs => act(tr => {
  const {from, to, empty} = tr.selection;
  const mark = schema.mark('format', attrs);
  return empty ? tr.addStoredMark(mark) : tr.addMark(from, to, mark);
});
/** A link is no format. */
const removeFormats = () => act(tr => {
  const {from, to} = tr.selection;
  const {link, ...formats} = schema.marks;
  Object.values(formats).forEach(type => tr.removeMark(from, to, type));
  return tr;
});

// --- Links ---

const linkTo = (href, text) => schema.text(text || href, [schema.mark('link', {href})]);
const insertLink = (href, text) => act(tr => tr.replaceSelectionWith(linkTo(href, text), false));
const updateLink = (href, text) => act((tr, now) => {
  const link = linkAt(now);
  return link && tr.replaceWith(link.from, link.to, linkTo(href, text));
});
const unlink = () => act((tr, now) => {
  const {from, to} = tr.selection.empty && linkAt(now) || tr.selection;
  return tr.removeMark(from, to, schema.marks.link);
});
/** The selected text is an address. */
const quickLink = () => act(tr => {
  const {from, to} = tr.selection;
  const text = tr.doc.textBetween(from, to).trim();
  const href = /^https?:\/\//i.test(text) ? text : `http://${text}`;
  return text && tr.addMark(from, to, schema.mark('link', {href}));
});

module.exports = {
  toggleList, toggleTag, moveItems, align, insertCheckbox, toggleMark, setFormat, removeFormats, insertLink,
  updateLink, unlink, quickLink,
};
